#include "localserver/server.h"

#include <gtest/gtest.h>

#include "base/encoding.h"
#include "base/log.h"
#include "base/numbers.h"
#include "base/random.h"
#include "base/text.h"
#include "localserver/network.h"
#include "platform/files.h"

namespace localserver {
namespace {

using base::Value;
using platform::HttpAnswer;
using platform::HttpRequest;

const std::int64_t start = 1893456000000;

struct ServerTest : testing::Test {
    explicit ServerTest(const std::string& siteKey = {}) : hasSite(!siteKey.empty()), server({}, content, siteKey) {
        base::Trace::to([this](base::LogLevel, std::string_view line) { lines.emplace_back(line); });
    }
    ~ServerTest() override { base::Trace::to({}); }

    // As the game sends its batches, and as it speaks before it has logged in.
    platform::Http::LocalAnswer post(const Value& batch) {
        return server.answer({.address = "https://game/", .method = HttpRequest::Method::post, .form = {{"batch", base::writeJson(batch)}}},
                             now);
    }
    Value ask(const Value& batch) { return base::parseJson(post(batch).answer.body); }
    Value preload(const std::string& action, const Value& arguments, const std::string& key = "") {
        const Value batch =
            Value::record({{"commands", Value::list({Value::record({{"args", arguments}, {"action", action}})})}, {"authKey", key}});
        const auto answer = server.answer(
            {.address = "https://game/?batch=" + base::uriEncodeWhole(base::writeJson(batch)), .method = HttpRequest::Method::post}, now);
        return base::parseJson(answer.answer.body)["data"][0];
    }

    std::string token(const std::string& player, const std::string& secret) const {
        const std::string claim = base::writeJson(Value::record({{"userId", player}, {"expires", start + 86400000}}));
        return base::base64Encode(base::hexEncode(base::hmacSha256(secret, claim)) + "." + claim);
    }
    Value enter(const std::string& player, const std::string& secret, const Value& proof) {
        return preload(
            "auth.preauth.registerPlayerAndGetAuthToken",
            Value::record({{"playerId", player}, {"secret", secret}, {"requestToken", token(player, secret)}, {"proof", proof}}));
    }
    Value enter(const std::string& player, const std::string& secret) {
        return enter(player, secret, signAccount(server.records, player, now));
    }
    // As somebody whom a network has let in.
    Value enterAccount(const std::string& account, const std::string& secret) {
        return enter(account, secret, preload("network.login", Value::record({{"account", account}}))["result"]["proof"]);
    }
    std::string join(const std::string& player) { return enter(player, "secret of " + player)["result"].text(); }
    // The own player of a device.
    static std::string guest(int number) { return "0d1e2f3a-4b9c-4d2e-9f31-" + std::to_string(100'000'000'000 + number); }
    Value login(const std::string& player, const std::string& key, const std::string& device = "") {
        return preload("player.login", Value::record({{"playerId", player}, {"deviceId", device}}), key)["result"];
    }
    Value command(const std::string& action, const Value& arguments = Value::record(), const std::string& token = "") {
        return Value::record({{"action", action}, {"args", arguments}, {"token", token}});
    }
    Value batch(const std::string& key, std::initializer_list<Value> commands, const Value& values = {}) {
        Value result = Value::record({{"commands", Value::list(commands)}, {"authKey", key}, {"pickupMessages", true}});
        if (!values.isNone()) result.set("values", values);
        return result;
    }

    // What somebody has played on a device, as its own player or as an account.
    void play(const std::string& key, const char* device, int level, int gems) {
        const Value values = Value::record({{"highest_level", Value::list({level, ++now})}, {"ps_hardCash", Value::list({gems, now})}});
        ask(batch(key, {}, values).set("deviceId", device));
    }
    // He goes on there as an account. True: first the server wants to know whether he is the one who has played there.
    bool connect(const std::string& account, const std::string& device, const Value& isOwn = {}) {
        const Value joining = Value::record(
            {{"playerId", device}, {"requestToken", token(device, "secret of " + device)}, {"bySite", hasSite}, {"isOwn", isOwn}});
        return preload("player.mobile.facebookInit", joining, account)["result"]["isAhead"].truthy();
    }
    std::string levelAndGems(const char* player) {
        return server.records.value(player, "highest_level").text() + ", " + server.records.value(player, "ps_hardCash").text();
    }

    const bool hasSite;
    std::vector<std::string> lines;
    std::int64_t now = start;
    Value sheets = base::parseJson(R"({
        "Redeem": {"offer": {"sender_rewards": ["20*ps_hardCash"], "receiver_rewards": ["40*ps_hardCash"], "uid_claim_limit": "1"}},
        "InAppPurchase": {"iap_1": {"product_id": "gems", "reward": ["16*ps_hardCash", "1*feast"], "premium_price": "4.99",
                                    "sale_currency_amount": "24"}},
        "MobileBundles": {"feast": {"reward": ["2*pu_glove", "7*ps_supplies"]}},
        "IncentiveAdPrizeTable": {"pt_energy": {"rewardTiers": ["0|never", "3|tier"]}, "pt_coins": {"rewardTiers": ["1|coins"]}},
        "IncentiveAdPrizeTableTier": {"tier": {"rewards": ["1|5*ps_supplies"]}, "coins": {"rewards": ["1|5*ps_softCash"]}},
        "GachaTurn": {"free": {"rewards": ["1|7*ps_softCash"]}, "paid": {"value": "10", "currency_type": "ps_hardCash", "rewards": ["1|7*ps_softCash"]}},
        "Collections": {"drawer": {"items": ["spoon", "bell", "duck"], "levels": ["level_2", "level_3"], "drop_rate": "1"}},
        "Constants": {"c_facebook_connect_bonus_max_claim": {"value": "1"}, "c_facebook_connect_bonus_amount": {"value": "10"},
                      "c_facebook_connect_bonus_reward": {"value": "ps_hardCash"},
                      "c_incentiveAdsWatchMax": {"value": "1"},
                      "c_web_sale_start_end_time": {"value": "2030/01/02 12:00-2030/01/03 12:00"},
                      "c_stranger_gifting_gift_request_sent_limit": {"value": "2"}},
        "Leaderboard": {"burns": {"start_date_time": "2029/12/31", "end_date_time": "2030/01/02 every 7 days",
                                  "reward": ["5*ps_hardCash|2*pu_glove", "3*ps_hardCash"]}},
        "Gifts": {"gift_ps_supplies": {"scalar": "ps_supplies", "quantity": "5"}},
        "StaffGates": {"gate": {"level_blocked": "level_3", "staff_count": "2"}},
        "Levels": {"level_1": {"level_seq": "1", "goal": "40|60|80"}, "level_2": {"level_seq": "2", "goal": "40|60|80"}},
        "PowerUps": {"espresso": {"duration": "3600", "bonus_amount": "60"}, "pu_glove": {}},
        "PlayerScalar": {"ps_hardCash": {}, "ps_softCash": {}, "ps_supplies": {}}
    })");
    const Value world = base::parseJson(R"({
        "friends": [{"id": "11", "first_name": "Aiko", "portrait": "img_friend_01", "plays": true, "level": 1, "climbs": 1, "helpsAfter": 20, "returnsGifts": true},
                    {"id": "12", "first_name": "Sven", "plays": false}],
        "strangers": [{"id": "21", "first_name": "Ines"}],
        "waiting": [{"from": "11", "gives": "ps_supplies"}]
    })");
    Content content{.sheet = [this](std::string_view sheet) { return sheets[sheet]; },
                    .world = [this] { return world; },
                    .testStoreReceipt = "validReceipt",
                    .picture = [](const std::string& name) { return name + " as a file"; }};
    Server server;
};

// With a site that has accounts, and a key for what it does.
struct SiteServerTest : ServerTest {
    SiteServerTest() : ServerTest("the key of the site") {}

    Value ofSite(const std::string& action, const Value& arguments) { return preload(action, arguments, "the key of the site"); }
    std::string joinFromSite(const std::string& account) {
        return enter(account, "secret of " + account,
                     ofSite("page.login", Value::record({{"account", account}}))["result"]["proof"])["result"]
            .text();
    }
    static Value sale(const char* player, const char* product, const char* order) {
        return Value::record({{"player", player}, {"productId", product}, {"order", order}});
    }
    static Value gift(const char* friendId, const char* item, const char* order = "") {
        return Value::record(
            {{"account", "mila-42"}, {"recipients", Value::list({friendId})}, {"requestType", 1}, {"item", item}, {"order", order}});
    }
    std::int64_t gemsOf(const char* player) { return server.records.value(player, "ps_hardCash").toInt64(); }
};

TEST_F(ServerTest, KnowsPlayersByTheirSecretsAndKeys) {
    EXPECT_EQ(preload("auth.preauth.getServerTime", Value::record())["result"].text(), "1893456000");
    const std::string key = join("ann"), other = join("bob");
    EXPECT_EQ(join("ann"), key);  // the first answer was lost
    EXPECT_NE(enter("ann", "another secret")["status"], 0);
    const auto tokenFor = [&](const std::string& player, const std::string& token) {
        return preload("auth.getAuthToken", Value::record({{"playerId", player}, {"requestToken", token}}))["result"].text();
    };
    EXPECT_EQ(tokenFor("ann", token("ann", "secret of ann")), key);
    for (const std::string& bad : {token("ann", "secret of bob"), token("bob", "secret of ann"), std::string(), std::string("rubbish")})
        EXPECT_EQ(tokenFor("ann", bad), "") << bad;
    EXPECT_EQ(tokenFor("nobody", token("nobody", "")), "");
    now += 2 * 86400000;
    EXPECT_EQ(tokenFor("ann", token("ann", "secret of ann")), "");  // too old

    EXPECT_EQ(login("ann", key, "ann")["scalars"]["ps_supplies"].text(), "70");
    EXPECT_EQ(preload("player.login", Value::record({{"playerId", "ann"}}), other)["status"], mismatchStatus);
    EXPECT_EQ(preload("player.login", Value::record({{"playerId", "ann"}}), "")["status"], mismatchStatus);
    now = start;
    const Value theft = Value::record({{"playerId", "ann"}, {"deviceId", "bob"}, {"requestToken", token("ann", "secret of bob")}});
    EXPECT_EQ(preload("auth.preauth.getPlayerSecret", theft)["status"], mismatchStatus);
}

TEST_F(ServerTest, TakesWhateverSomebodySends) {
    const std::string ann = join("ann"), bob = join("bob");
    const std::string before = base::writeJson(login("ann", ann)["scalars"]);
    const Value rubbish[] = {"'; DROP TABLE kept; --",
                             "ann' OR '1'='1",
                             1e300,
                             std::int64_t{-1} << 63,
                             -7,
                             "",
                             Value(),
                             Value::list({Value::record()}),
                             Value::record({{"a", Value::list()}})};
    for (const Value& any : rubbish) {
        Value arguments = Value::record();
        for (const char* name : {"scalar",     "value",       "kvPairs",   "locationName",  "accepted",   "vendorKey",
                                 "receipt",    "extraParams", "startDate", "endDate",       "powerupUID", "incentiveAdPrizeTableUID",
                                 "friendIds",  "giftUid",     "requestId", "leaderboardId", "amount",     "redeemUid",
                                 "redeemCode", "turnNumber"})
            arguments.set(name, any);
        for (const char* action :
             {"player.setString", "player.setStrings", "player.activateLocation", "player.tos.respond", "player.moneyReceipt.verify",
              "player.money.spent", "player.activateBoost", "player.incentiveAds.reward", "player.neighbors.getHighScores",
              "player.mobile.giftRequest", "player.mobile.awardPendingRequest", "player.mobile.acceptGiftOrRequest",
              "leaderboard.increment.user.score", "leaderboard.increment.user.score", "leaderboard.get.last.participated",
              "leaderboard.winners", "player.redeem.create", "player.redeem.claim", "player.gachaMachine.rewards.get"}) {
            const auto answer =
                post(batch(bob, {command(action, arguments, any.text())}, Value::record({{"ps_coin", any}, {any.text(), any}})));
            EXPECT_EQ(answer.answer.status, 200) << action << " " << any.text();
        }
        post(batch(bob, {any, command("player.startLevel", any)}, any));
        post(any);
    }
    const Value spy = ask(batch(bob, {command("player.getScalars", Value::record({{"playerId", "ann"}}))}));
    EXPECT_EQ(spy["data"][0]["status"], mismatchStatus);
    EXPECT_EQ(base::writeJson(login("ann", ann)["scalars"]), before);
    EXPECT_EQ(post(base::parseJson(std::string(900, '[') + std::string(900, ']'))).answer.status, 200);
}

TEST_F(ServerTest, KeepsValuesBeforeCommandsAndTheLatestChangeOnly) {
    const std::string key = join("ann");
    const auto coins = [&] { return login("ann", key)["scalars"]["ps_coin"]; };
    const Value answer =
        ask(batch(key, {command("player.setStrings", Value::record({{"kvPairs", "ps_coin='7' note='it's' a='b c' x='1'"}}))},
                  Value::record({{"ps_coin", Value::list({120, start - 50})}})));
    EXPECT_EQ(answer["protocolVersion"], 1);
    EXPECT_EQ(answer["serverTimestamp"], start / 1000);
    EXPECT_EQ(answer["data"][0]["status"], 0);
    EXPECT_EQ(coins(), 120);
    const Value scalars = login("ann", key)["scalars"];
    EXPECT_EQ(scalars["note"], "it's");
    EXPECT_EQ(scalars["a"], "b c");
    EXPECT_EQ(scalars["x"], "1");

    server.records.credit("ann", "ps_coin", 30);
    ask(batch(key, {}, Value::record({{"ps_coin", Value::list({120, start - 50})}})));  // the same change again
    EXPECT_EQ(coins(), 150);
    ask(batch(key, {}, Value::record({{"ps_coin", Value::list({90, now + 99999999})}})));  // a clock that runs ahead
    const std::int64_t latest = login("ann", key)["liveness"]["lastChange"].toInt64();
    ask(batch(key, {}, Value::record({{"ps_coin", Value::list({95, latest + 1})}})));
    EXPECT_EQ(coins(), 95);
    ask(batch("wrong key", {}, Value::record({{"ps_coin", Value::list({1, now + 5000})}})));
    EXPECT_EQ(coins(), 95);
}

TEST_F(ServerTest, CountsACommandOnceHoweverOftenItComes) {
    const std::string ann = join("ann"), bob = join("bob");
    const std::string code =
        ask(batch(ann, {command("player.redeem.create", Value::record({{"redeemUid", "offer"}}))}))["data"][0]["result"]["_id"].text();
    const Value claim = batch(bob, {command("player.redeem.claim", Value::record({{"redeemCode", base::lowerCase(code)}}), "token_1")});

    server.trouble = {.kind = Trouble::Kind::dieAfterCommit};
    const HttpAnswer lost = post(claim).answer;
    EXPECT_EQ(lost.failure, HttpAnswer::Failure::cutShort);
    EXPECT_EQ(lost.body, "");
    for (int i = 0; i < 2; ++i) EXPECT_EQ(ask(claim)["data"][0]["result"]["scalar"], "40*ps_hardCash");
    EXPECT_EQ(login("bob", bob)["scalars"]["ps_hardCash"], 40);
    EXPECT_EQ(ask(batch(bob, {command("player.redeem.claim", Value::record({{"redeemCode", code}}), "token_2")}))["data"][0]["status"],
              6006);

    // The owner hears of it, again and again until his game has counted it.
    const auto told = [&](const Value& entry) { return entry["messages"]["codeRedeemChannel"][0]["message"]["receiverId"].text(); };
    Value entry;
    for (int i = 0; i < 2; ++i) EXPECT_EQ(told(entry = preload("player.login", Value::record({{"playerId", "ann"}}), ann)), "bob");
    EXPECT_EQ(told(ask(batch(ann, {command("player.startLevel")}))["data"][0]), "");
    EXPECT_EQ(told(preload("player.login", Value::record({{"playerId", "ann"}}), ann)), "bob");
    const Value session = entry["result"]["liveness"]["sessionId"].toInt64() + 1;
    ask(batch(ann, {}, Value::record({{"messages_heard", Value::list({session, ++now})}})));
    EXPECT_EQ(told(preload("player.login", Value::record({{"playerId", "ann"}}), ann)), "");
    EXPECT_EQ(login("ann", ann)["scalars"]["ps_hardCash"], 20);
}

// The answer to a purchase is lost, and the device comes back with it after so many days, twice.
TEST_F(ServerTest, CountsACommandOnceHoweverLateItComesAgain) {
    for (const auto& [player, days, hasPhone] : {std::tuple("ann", 400, false), {"bob", 85, true}}) {
        now = start;
        const std::string key = join(player);
        const Value purchase =
            Value::record({{"vendorKey", "mockStore"}, {"receipt", "validReceipt"}, {"extraParams", R"({"productId": "gems"})"}});
        const Value brought = batch(key, {command("player.moneyReceipt.verify", purchase, "purchase")}).set("deviceId", "tablet");
        login(player, key, "tablet");
        post(brought);
        for (int day = 0; day < days; ++day) {
            now += 86400000;
            if (hasPhone) login(player, key, "phone");
        }
        for (int starts = 0; starts < 2; ++starts) {
            EXPECT_EQ(ask(brought)["data"][0]["status"], 0);
            login(player, key, "tablet");
            now += 5 * 86400000;
        }
        EXPECT_EQ(server.records.value(player, "ps_hardCash"), 16) << player;
    }
}

// Whoever starts the game reads all of it.
TEST_F(ServerTest, GrowsNoMoreThanItMust) {
    const std::string key = join("ann");
    int given = 0;
    const auto sizeAfter = [&](int days) {
        for (int day = 0; day < days; ++day) {
            now += 86400000;
            login("ann", key, "phone");
            for (int level = 0; level < 4; ++level) {
                const auto give = [&](const char* action, const Value& arguments = Value::record()) {
                    return command(action, arguments, "token_" + std::to_string(++given));
                };
                const Value coins = Value::record({{"ps_softCash", Value::list({given, ++now})}});
                const Value told = Value::record({{"kvPairs", "ps_softCash='" + std::to_string(given) + "'"}});
                ask(batch(key,
                          {give("player.startLevel", Value::record({{"level", "level_2"}})), give("player.makeProduct"),
                           give("player.makeProduct"), give("player.setStrings", told),
                           give("player.endLevel", Value::record({{"stars", 1}}))},
                          coins)
                        .set("deviceId", "phone"));
            }
        }
        return server.records.database.run("PRAGMA page_count").at(0).at(0).toInt64();
    };
    const std::int64_t before = sizeAfter(10);
    EXPECT_EQ(server.records.database.run("SELECT count(*) FROM answer").at(0).at(0), 7 * 4 * 2)
        << "the start of a level, and what was found in it";
    EXPECT_LE(sizeAfter(50), before + 2);
}

TEST_F(ServerTest, NobodyFillsTheDiskOrHoldsUpAllOthers) {
    const std::string ann = join("ann"), bob = join("bob");
    const auto tell = [&](const std::string& key, const std::string& name, const Value& value) {
        return post(batch(key, {}, Value::record({{name, Value::list({value, ++now})}}))).answer.status;
    };
    tell(ann, "long", std::string(5'000'000, 'x'));
    EXPECT_TRUE(server.records.value("ann", "long").isNone());
    for (int i = 0; i < 40; ++i) tell(ann, "note " + std::to_string(i), std::string(60'000, 'x'));
    EXPECT_LE(server.records.lengthOf("ann"), 1 << 20);
    EXPECT_FALSE(lines.empty());

    Value commands = Value::list();
    for (int i = 0; i < 100; ++i) commands.push(command("player.getScalars"));
    const std::string answer = post(batch(ann, {}).set("commands", commands)).answer.body;
    EXPECT_LT(answer.size(), 6'000'000u);
    EXPECT_EQ(base::parseJson(answer)["data"][0]["status"], 0);
    EXPECT_EQ(base::parseJson(answer)["data"][99]["status"], retryStatus);

    Value strangers = Value::list();
    for (int i = 0; i < 150; ++i) {
        const std::string name = "stranger " + std::to_string(i), secret(100'000, 'x');
        strangers.push(
            command("auth.preauth.registerPlayerAndGetAuthToken", Value::record({{"playerId", name},
                                                                                 {"secret", secret},
                                                                                 {"requestToken", token(name, secret)},
                                                                                 {"proof", signAccount(server.records, name, now)}})));
    }
    EXPECT_EQ(post(batch("", {}).set("commands", strangers)).answer.status, HttpAnswer::diskFull);
    EXPECT_EQ(tell(bob, "ps_coin", 7), 200);
    EXPECT_EQ(server.records.value("bob", "ps_coin"), 7) << "all others play on";
}

// Whoever fills the disk has to send nearly as much.
TEST_F(ServerTest, TheFileGrowsLittleFasterThanWhatIsSent) {
    int given = 0;
    const auto token = [&] { return std::to_string(++given); };
    const auto join = [this](int number) { return this->join(guest(number)); };
    const auto pages = [this] { return server.records.database.run("PRAGMA page_count").at(0).at(0).toInt64(); };
    const auto values = [&](int count) {
        Value all = Value::record();
        for (int i = 0; i < count; ++i) all.set("v" + std::to_string(i), Value::list({++given, ++now}));
        return all;
    };
    const std::string rich = join(0), poor = join(1);
    ask(batch(rich, {}, values(3000)).set("deviceId", guest(0)));
    const std::pair<const char*, std::function<Value(int)>> requests[] = {
        {"new guests",
         [&](int i) {
             const std::string name = guest(100 + i);
             return batch("", {command("auth.preauth.registerPlayerAndGetAuthToken",
                                       Value::record({{"playerId", name}, {"secret", "x"}, {"requestToken", this->token(name, "x")}}))});
         }},
        {"a device each time",
         [&](int i) {
             return batch(poor, {command("player.login", Value::record({{"deviceId", token()}}))}, values(100 * i))
                 .set("deviceId", token());
         }},
        {"questions", [&](int) { return batch(rich, {command("player.getScalars", {}, token())}); }},
        {"logins", [&](int) { return batch(rich, {command("player.login", {}, token())}); }},
        {"nonsense",
         [&](int) {
             return batch(poor, {command("player.dance", {}, token()), command("player.redeem.claim", {}, token())});
         }},
        {"guests who take over another one",
         [&](int i) {
             const Value taking = Value::record({{"playerId", guest(0)}, {"requestToken", this->token(guest(0), "secret of " + guest(0))}});
             return batch(join(1000 + i), {command("player.mobile.facebookInit", taking)});
         }},
    };
    for (const auto& [what, make] : requests) {
        const std::int64_t before = pages();
        std::size_t sent = 0;
        for (int i = 0; i < 50; ++i) {
            const Value request = make(i);
            sent += base::writeJson(request).size();
            ask(request);
        }
        constexpr std::int64_t page = 4096;
        EXPECT_LT((pages() - before - 2) * page, 8 * static_cast<std::int64_t>(sent)) << what;
    }
}

TEST_F(ServerTest, MessagesOfALostAnswerComeOnceWithTheNextOne) {
    const std::string ann = join("ann");
    login("ann", ann, "tablet");
    const auto tell = [&](int gems, const std::string& token) {
        const Value told = Value::record({{"ps_hardCash", Value::list({gems, ++now})}});
        return ask(batch(ann, {command("player.getScalars", {}, token)}, told).set("deviceId", "tablet"))["data"][0];
    };
    tell(10, "before");
    server.records.post("ann", "transactions", Value::record({{"ps_hardCash", 5}}), Value::record({{"ps_hardCash", 5}}));
    tell(10, "lost");
    const Value answer = tell(12, "lost");
    EXPECT_EQ(answer["messages"]["transactions"].size(), 1u);
    EXPECT_EQ(answer["result"]["ps_hardCash"], 17) << "he has found two more meanwhile";
    tell(18, "after");
    EXPECT_EQ(server.records.value("ann", "ps_hardCash"), 18);
}

TEST_F(ServerTest, GuestsWhoHaveDoneNothingGoAfterADay) {
    join("ann");
    for (int i = 0; i < 300; ++i) login(guest(i), join(guest(i)), guest(i));
    const std::string played = server.records.keyOf(guest(7)), bought = server.records.keyOf(guest(8));
    ask(batch(played, {}, Value::record({{"ps_coin", Value::list({1, now})}})));
    preload("page.sell", Value::record({{"player", guest(8)}, {"productId", "gems"}, {"order", "A1"}}));
    now += 12 * 3600'000;
    const std::string late = join(guest(300));
    const auto left = [&] {
        for (int calls = 0; calls < 3; ++calls) server.records.forgetIdleGuests(now);
        return server.records.database.run("SELECT count(*) FROM player").at(0).at(0);
    };
    EXPECT_EQ(left(), 302);
    now += 12 * 3600'000;
    EXPECT_EQ(left(), 4);
    EXPECT_EQ(server.records.playerOf(played), guest(7));
    EXPECT_EQ(server.records.playerOf(bought), guest(8));
    EXPECT_EQ(server.records.playerOf(late), guest(300));
    EXPECT_EQ(server.records.database.run("SELECT count(DISTINCT player) FROM note WHERE player <> ''").at(0).at(0), 4);
    now += 12 * 3600'000;
    EXPECT_EQ(left(), 3);
}

TEST_F(ServerTest, WhereTheDiskIsNearlyFullOnlyNewGuestsWait) {
    const std::string ann = join("ann"), old = join(guest(1));
    now += 20 * 3600'000;
    const std::string fresh = join(guest(2)), bob = join("bob");
    server.records.latestGuest = start / 1000 + 3600;
    const auto play = [&](const std::string& key) {
        return post(batch(key, {}, Value::record({{"ps_coin", Value::list({1, now})}}))).answer.status;
    };
    for (const std::string& known : {ann, old, bob}) EXPECT_EQ(play(known), 200);
    EXPECT_EQ(play(fresh), 503);
    EXPECT_EQ(enter(guest(3), "secret")["status"], refusedStatus);
    EXPECT_EQ(enter("cem", "secret")["status"], 0) << "an account";
    server.records.latestGuest.reset();
    EXPECT_EQ(play(fresh), 200);
    EXPECT_EQ(enter(guest(3), "secret")["status"], 0);
}

// What is sensible in the same request counts, and a game brings all that it may once more.
TEST_F(ServerTest, WhatNoGameSendsIsLeftOut) {
    const std::string ann = join("ann"), long_(101, 'x');
    const Value won = Value::record({{"leaderboardId", "burns"}, {"amount", 20}});
    const auto with = [](const Value& arguments, const char* name, const Value& value) { return arguments.copy().set(name, value); };
    const Value commands = Value::list({
        command("leaderboard.increment.user.score", won, "1"),
        command("leaderboard.increment.user.score", with(won, "amount", 1e12), "2"),
        command("leaderboard.increment.user.score", with(won, "leaderboardId", "invented"), "3"),
        command("leaderboard.increment.user.score", won, long_),
        command("player.neighbors.getHighScores", Value::record({{"friendIds", std::string(200'000, ',')}}), "5"),
        command("player.staffing.sendRequests", Value::record({{"staffingUid", "invented"}, {"staff", "ann"}}), "6"),
        command("player.login", Value::record({{"deviceId", long_}}), "7"),
        command("leaderboard.increment.user.score", won, "8"),
    });
    std::string statuses;
    for (const Value& answer : ask(batch(ann, {}).set("commands", commands))["data"].items()) statuses += answer["status"].text() + " ";
    EXPECT_EQ(statuses, "0 922 922 922 922 922 922 0 ");
    EXPECT_EQ(ask(batch(ann, {command("leaderboard.score", won)}))["data"][0]["result"], 40);

    Value values = Value::record();
    for (int i = 0; i <= 5000; ++i) values.set("value " + std::to_string(i), Value::list({1, now}));
    EXPECT_EQ(post(batch(ann, {}, values)).answer.status, 400);
    EXPECT_EQ(post(batch(ann, {}).set("deviceId", long_)).answer.status, 400);
}

TEST_F(ServerTest, ARequestThatTakesTooLongIsAnsweredInParts) {
    const std::string ann = join("ann");
    const Value board = Value::record({{"leaderboardId", "burns"}, {"amount", 1}});
    int time = 0, requests = 0;
    server.hasTime = [&time] { return --time > 0; };
    Value::List waiting;
    for (int i = 0; i < 7; ++i) waiting.push_back(command("leaderboard.increment.user.score", board, std::to_string(i)));
    for (; !waiting.empty() && requests < 10; ++requests) {
        time = requests % 2 * 3;  // for three of them, or for none
        const Value answers = ask(batch(ann, {}).set("commands", Value(waiting)))["data"];
        ASSERT_EQ(answers.size(), waiting.size());
        for (std::size_t i = answers.size(); i-- > 0;)
            if (answers[i]["status"] == 0) waiting.erase(waiting.begin() + static_cast<std::ptrdiff_t>(i));
    }
    EXPECT_EQ(requests, 4);
    server.hasTime = [] { return true; };
    EXPECT_EQ(ask(batch(ann, {command("leaderboard.score", board)}))["data"][0]["result"], 7);
}

TEST_F(ServerTest, OthersHaveTheirTurnWithinALongRequest) {
    const std::string ann = join("ann"), bob = join("bob");
    int turns = 0;
    server.hasTime = [] { return false; };
    server.letOthersGo = [&] {
        const Value coins = Value::record({{"ps_coin", Value::list({++turns, ++now})}});
        ask(batch(bob, {}, coins));
        return turns < 4;
    };
    Value commands = Value::list();
    for (int i = 0; i < 7; ++i) commands.push(command("player.setString", Value::record({{"scalar", "ps_coin"}, {"value", i}})));
    std::string statuses;
    for (const Value& answer : ask(batch(ann, {}).set("commands", commands))["data"].items()) statuses += answer["status"].text() + " ";
    EXPECT_EQ(statuses, "0 0 0 0 914 914 914 ");
    EXPECT_EQ(server.records.value("ann", "ps_coin"), 3);
    EXPECT_EQ(server.records.value("bob", "ps_coin"), 4);
}

TEST_F(ServerTest, TakesAllThatWasPlayedWithoutALineForTwoWeeks) {
    const std::string key = join("ann");
    Value commands = Value::list();
    const auto give = [&](const char* action, const Value& arguments = Value::record()) {
        commands.push(command(action, arguments, "1893456000_" + std::to_string(commands.size())));
    };
    for (int level = 0; level < 14 * 40; ++level) {
        give("player.startLevel", Value::record({{"level", "level_2"}}));
        for (int dish = 0; dish < 20; ++dish) give("player.makeProduct");
        give("player.setStrings", Value::record({{"kvPairs", "ps_highs='" + std::to_string(level) + "|900|800' level_2='2'"}}));
        give("player.endLevel", Value::record({{"stars", 1}}));
    }
    const Value answers = ask(batch(key, {}).set("commands", commands))["data"];
    ASSERT_EQ(answers.size(), commands.size());
    for (const Value& answer : answers.items()) ASSERT_EQ(answer["status"], 0);
    EXPECT_TRUE(lines.empty());
}

// The game was killed before it had the answer. Its next start brings the command once more, and can do nothing with messages yet.
TEST_F(ServerTest, MessagesOfALostAnswerComeWithTheLogin) {
    const std::string key = join("ann");
    ask(batch(key, {command("player.startLevel", Value::record({{"level", "level_2"}}))}));
    Value win = batch(key, {command("player.endLevel", Value::record({{"stars", 1}}), "win")});
    EXPECT_EQ(ask(win)["data"][0]["messages"]["finds"].size(), 1u);
    for (int i = 0; i < 2; ++i) ask(win.set("pickupMessages", Value()));
    EXPECT_EQ(preload("player.login", Value::record({{"playerId", "ann"}}), key)["messages"]["finds"].size(), 1u);
}

// The game reads nothing beside a refusal.
TEST_F(ServerTest, MessagesWaitForACommandThatSucceeds) {
    const std::string key = join("ann");
    server.records.post("ann", "transactions", Value::record({{"ps_hardCash", 16}}));
    const Value data = ask(batch(key, {command("player.redeem.claim", Value::record({{"redeemCode", "wrong"}}), "claim"),
                                       command("player.startLevel", {}, "start")}))["data"];
    EXPECT_NE(data[0]["status"], 0);
    EXPECT_EQ(data[0]["messages"].size(), 0u);
    EXPECT_EQ(data[1]["messages"]["transactions"].size(), 1u);
}

TEST_F(ServerTest, DrawsAndSellsWhatTheContentHas) {
    const std::string key = join("ann");
    const auto answer = [&](const std::string& action, const Value& arguments) {
        return ask(batch(key, {command(action, arguments)}))["data"][0];
    };
    const auto buy = [&](const std::string& receipt) {
        return answer("player.moneyReceipt.verify",
                      Value::record({{"vendorKey", "mockStore"}, {"receipt", receipt}, {"extraParams", R"({"productId": "gems"})"}}));
    };
    const Value bought = buy("validReceipt");
    EXPECT_EQ(base::writeJson(bought["messages"]["transactions"]), R"([{"message":{"ps_hardCash":16}},{"message":{"feast":1}}])");
    EXPECT_EQ(base::writeJson(bought["messages"]["purchaseChannel"]), R"([{"message":1893456000}])");
    EXPECT_EQ(buy("invalidReceiptId")["status"], refusedStatus);
    const Value days = Value::record({{"startDate", "2029-12-01"}, {"endDate", "2030-01-01"}});
    EXPECT_EQ(answer("player.money.spent", days)["result"]["spent"], 4.99);

    const auto watchAd = [&] { return answer("player.incentiveAds.reward", Value::record({{"incentiveAdPrizeTableUID", "pt_energy"}})); };
    for (int i = 0; i < 2; ++i) EXPECT_EQ(watchAd()["result"]["incentiveAdReward"], "5*ps_supplies");
    EXPECT_EQ(watchAd()["status"], refusedStatus);  // enough for a day
    const Value scalars = login("ann", key)["scalars"];
    EXPECT_EQ(scalars["ps_hardCash"], 16);
    EXPECT_EQ(scalars["pu_glove"], 2);
    EXPECT_EQ(scalars["ps_supplies"], 70 + 7 + 2 * 5);

    EXPECT_EQ(answer("player.gachaMachine.turn.get", {})["result"]["gachaTurn"]["turnUID"], "free");
    const auto turn = [&](int number) { return answer("player.gachaMachine.rewards.get", Value::record({{"turnNumber", number}})); };
    EXPECT_EQ(turn(0)["result"]["gachaRewards"]["turnUID"], "paid");
    EXPECT_EQ(turn(0)["status"], refusedStatus);  // it has been played
    const auto owned = [&](const char* value) { return server.records.value("ann", value).toInt64(); };
    const std::int64_t gems = owned("ps_hardCash"), coins = owned("ps_softCash");
    EXPECT_TRUE(turn(1)["result"]["gachaRewards"]["turnUID"].isNone());
    EXPECT_EQ(owned("ps_hardCash"), gems - 10);
    EXPECT_EQ(owned("ps_softCash"), coins + 7);
    EXPECT_EQ(turn(2)["status"], refusedStatus);
    now += 86400000;
    EXPECT_EQ(answer("player.gachaMachine.turn.get", {})["result"]["gachaTurn"]["turnUID"], "free");
    ask(batch(key, {}, Value::record({{"ps_hardCash", Value::list({9, now})}})));
    turn(0);
    EXPECT_EQ(turn(1)["status"], refusedStatus);  // too dear
}

TEST_F(ServerTest, AnOrderOfThePhonesStoreCountsOnceWithTheAmountThatWasShown) {
    const std::string ann = join("ann"), bob = join("bob");
    const auto sell = [&] { return preload("store.sell", Value::record({{"productId", "gems"}, {"packageName", "zestoria"}}))["result"]; };
    const auto bring = [&](const std::string& key, const Value& order) {
        const Value receipt = Value::record({{"signature", order["signature"]}, {"signedData", order["signedData"]}});
        const Value arguments = Value::record({{"vendorKey", "googleV3"}, {"receipt", base::writeJson(receipt)}});
        return ask(batch(key, {command("player.moneyReceipt.verify", arguments)}))["data"][0]["status"];
    };
    const auto gems = [&] { return server.records.value("ann", "ps_hardCash").toInt64(); };
    const Value order = sell();
    for (int i = 0; i < 2; ++i) EXPECT_EQ(bring(ann, order), 0);
    EXPECT_EQ(gems(), 16);
    EXPECT_EQ(bring(bob, order), refusedStatus);
    ask(batch(ann, {}, Value::record({{"on_sale_gems", Value::list({1, now})}})));
    EXPECT_EQ(bring(ann, sell()), 0);
    EXPECT_EQ(gems(), 16 + 24);
    Value forged = sell().copy();
    forged.set("signedData", base::replaceAll(forged["signedData"].text(), "GPA", "GPB"));
    EXPECT_EQ(bring(ann, forged), refusedStatus);
    EXPECT_EQ(gems(), 40);
}

TEST_F(ServerTest, ABoostOutlastsTheSession) {
    const std::string key = join("ann");
    const Value boost = Value::record({{"powerupUID", "espresso"}});
    const auto left = [&] { return login("ann", key)["scalars"]["pu_energy_regen_remainingTime"].toInt64(); };
    ask(batch(key, {command("player.activateBoost", boost), command("player.activateBoost", boost)}));
    now += 3600000;
    EXPECT_EQ(left(), 3600000);
    EXPECT_EQ(login("ann", key)["scalars"]["pu_energy_regen_duration"].toInt64(), 60);
    ask(batch(key, {command("player.endTimeEnergyRegenBoost", boost)}));
    EXPECT_EQ(left(), 0);
    ask(batch(key, {command("player.activateBoost", boost)}));
    now += 3600000;
    EXPECT_EQ(left(), 0);
}

TEST_F(ServerTest, BringsGiftsFromStrangersWhenTheyAreDue) {
    const std::string key = join("ann");
    login("ann", key);
    const auto delta = [&](const std::string& action, const Value& arguments) {
        return ask(batch(key, {command(action, arguments)}))["data"][0]["messages"]["strangerGiftingMessagesDelta"][0]["message"];
    };
    const auto askForGift = [&] { return delta("player.mobile.giftRequest", Value::record({{"giftUid", "ps_supplies"}})); };
    const Value gift = askForGift()["pendingRequests"]["add"];
    EXPECT_EQ(gift["requestTypeSpecificID"], "ps_supplies");
    EXPECT_EQ(gift["sender"]["mSNJsonMap"]["SN_FACEBOOK"]["name"], "Ines");
    const Value id = Value::record({{"requestId", gift["requestID"]}});
    EXPECT_TRUE(delta("player.mobile.awardPendingRequest", id).isNone());
    now += 600000;
    const Value arrived = delta("player.mobile.awardPendingRequest", id);
    EXPECT_EQ(arrived["pendingRequests"]["remove"], id);
    EXPECT_EQ(arrived["currentRequests"]["add"], gift);
    const auto waiting = [&] { return login("ann", key)["strangerGiftingMessages"]["currentRequests"].size(); };
    EXPECT_EQ(waiting(), 1u);
    delta("player.mobile.acceptGiftOrRequest", id);
    EXPECT_EQ(waiting(), 0u);

    EXPECT_FALSE(askForGift().isNone());
    EXPECT_TRUE(askForGift().isNone());  // two a day
    EXPECT_EQ(login("ann", key)["strangerRequestCount"], 2);
    now += 86400000;
    ask(batch(key, {}, Value::record({{"strangerRequestCount", Value::list({2, now})}})));  // the game repeats what it was told
    EXPECT_EQ(login("ann", key)["strangerRequestCount"], 0);
    EXPECT_FALSE(askForGift().isNone());
}

TEST_F(ServerTest, TellsHowABoardHasEndedUntilThePrizeIsTaken) {
    const std::string ann = join("ann"), bob = join("bob");
    const Value board = Value::record({{"leaderboardId", "burns"}, {"amount", 300}});
    now += 3600000;
    ask(batch(bob, {command("leaderboard.increment.user.score", board)}));
    ask(batch(ann, {command("leaderboard.increment.user.score", board), command("leaderboard.increment.user.score", board)}));
    const auto answer = [&](const std::string& action) { return ask(batch(bob, {command(action, board)}))["data"][0]["result"]; };
    EXPECT_EQ(answer("leaderboard.get.last.participated").text(), "");
    now += 7 * 86400000;  // the next round has begun
    EXPECT_EQ(answer("leaderboard.score"), 0);
    ask(batch(bob, {command("leaderboard.increment.user.score", board)}));  // before he has heard of the last one
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(answer("leaderboard.get.last.participated").text(), "burns");
        const Value winners = answer("leaderboard.winners");
        EXPECT_EQ(base::writeJson(winners[0]), R"({"_id":"ann","rank":1,"value":600})");
        EXPECT_EQ(base::writeJson(winners[1]), R"({"_id":"bob","rank":2,"value":300})");
        EXPECT_EQ(winners[2]["_id"], "11") << "friends play, too";
    }
    answer("leaderboard.rewards");
    EXPECT_EQ(answer("leaderboard.get.last.participated").text(), "");
    now += 7 * 86400000;
    EXPECT_EQ(answer("leaderboard.get.last.participated").text(), "burns") << "the next one";
}

// Anybody can invent guests, and say what they have won.
TEST_F(ServerTest, PointsComeNoFasterThanLevelsCanBeWon) {
    const auto score = [&](const std::string& key, int points) {
        const Value won = Value::record({{"leaderboardId", "burns"}, {"amount", points}});
        return ask(batch(key, {command("leaderboard.increment.user.score", won), command("leaderboard.score", won)}))["data"][1]["result"]
            .toInt64();
    };
    const std::string ann = join("ann");
    EXPECT_EQ(score(ann, 20), 20) << "the first level";
    EXPECT_LT(score(ann, 9000), 100);
    now += 3600'000;
    EXPECT_EQ(score(ann, 900), score(ann, 0) + 900) << "played without a line";

    const std::string bob = join("bob");
    server.records.setNote("bob", Records::arrival, now / 1000 + 365 * 86400);
    EXPECT_EQ(score(bob, 900), 900) << "the clock was a year ahead when he came";
}

TEST_F(ServerTest, OfTwoWithAsManyPointsTheFirstOneStandsFirst) {
    for (const char* const player : {"late", "ann", "bob"}) server.records.addScore("board", player, 3);
    server.records.addScore("board", "early", 5);
    server.records.addScore("board", "late", 2);
    std::string order;
    for (const auto& place : server.records.best("board", 3)) order += place.player + " ";
    EXPECT_EQ(order, "early late ann ");
}

// It kept each one in a note, and somebody may have gone back to it for a while.
TEST_F(ServerTest, ABoardOfAnOlderVersionGoesOn) {
    const auto files = platform::Files::forThisRun({});
    files->write(platform::Folder::storage, "players.db", "");
    const std::filesystem::path file = *files->path(platform::Folder::storage, "players.db");
    const std::string board = "leaderboard burns 1893369600000";
    Records(file).setNote("", board, Value::record({{"ann", 300}, {"bob", 7}}));
    EXPECT_EQ(Records(file).score(board, "ann"), 300);
    Records(file).setNote("", board, Value::record({{"ann", 40}}));
    for (int starts = 0; starts < 2; ++starts) {
        Records records(file);
        EXPECT_EQ(records.score(board, "ann"), 340);
        EXPECT_EQ(records.score(board, "bob"), 7);
    }
}

TEST_F(ServerTest, FriendsHelpAtAGateAndGiveInTheirTime) {
    const std::string ann = enterAccount("10", "secret")["result"].text();
    join("cem");
    const auto network = [&](const std::string& action, Value arguments) {
        return preload("network." + action, arguments.set("account", "10"))["result"];
    };
    const auto boxed = [&] { return network("requests", Value::record()); };
    EXPECT_EQ(boxed()[0]["sender"], "11");  // a gift has waited for the first login

    const auto staff = [&] { return ask(batch(ann, {command("player.getStaffing")}))["data"][0]["result"]["pending"][0]["staff"]; };
    const Value friends = Value::list({"11", "12"});
    network("send", Value::record({{"requestType", 2}, {"recipients", friends}, {"item", "gate"}}));
    const Value gift = Value::record({{"requestType", 1}, {"recipients", friends}, {"item", "ps_supplies"}});
    EXPECT_EQ(network("send", gift.copy())["complete"].size(), 2u);
    network("reply", Value::record({{"requests", Value::list({boxed()[0]["requestID"]})}, {"accept", true}}));
    EXPECT_EQ(boxed().size(), 0u);
    EXPECT_EQ(network("send", gift.copy())["complete"].size(), 2u);  // in answer
    EXPECT_EQ(network("send", gift.copy())["complete"].size(), 0u);  // two a day for each
    EXPECT_TRUE(staff().isNone());
    now += 20000;
    EXPECT_EQ(base::writeJson(staff()), R"(["11"])");
    ASSERT_EQ(boxed().size(), 1u) << "friends give once a day";
    EXPECT_EQ(boxed()[0]["requestTypeSpecificID"], "ps_supplies");
    now += 86400000;
    for (int logins = 0; logins < 2; ++logins) network("login", Value::record());
    EXPECT_EQ(boxed().size(), 2u) << "one more each day";

    // One request names the same friend again and again.
    const Value flood = Value::record({{"requestType", 2}, {"recipients", Value(Value::List(2000, "cem"))}, {"item", "gate"}});
    EXPECT_EQ(network("send", flood)["complete"].size(), 1u);

    const auto scoresOf = [&](const char* player) {
        const Value arguments = Value::record({{"friendIds", player}});
        return ask(batch(ann, {command("player.neighbors.getHighScores", arguments)}))["data"][0]["result"]["highscores"][0]["value"]
            .text();
    };
    EXPECT_EQ(base::split(scoresOf("11"), "|").size(), 2u) << "one level a day, and there are two";
    const auto portrait = [&](const char* name) {
        return server.answer({.address = "https://game/portraits/" + std::string(name)}, now).answer;
    };
    EXPECT_EQ(portrait("11.png").body, "img_friend_01 as a file");
    EXPECT_EQ(portrait("../secrets.png").status, 404);
    server.playsWorld = false;
    EXPECT_EQ(preload("network.login", Value::record({{"account", "10"}}))["status"], mismatchStatus);
}

TEST_F(ServerTest, WhoPlaysInAPageMeetsTheOthersThere) {
    const std::string ann = join("ann"), bob = join("bob");
    const auto network = [&](const std::string& action, Value arguments) {
        return preload("network." + action, std::move(arguments))["result"];
    };
    const auto guests = [&](const char* player) { return network("guests", Value::record({{"account", player}})); };
    guests("ann");
    const Value known = guests("bob");
    ASSERT_EQ(known.size(), 2u);
    EXPECT_NE(known[0]["first_name"], known[1]["first_name"]);
    EXPECT_EQ(base::writeJson(guests("ann")), base::writeJson(known));
    EXPECT_EQ(guests("nobody").size(), 2u);

    const auto send = [&](int type, const char* item) {
        network("send", Value::record({{"account", "ann"}, {"requestType", type}, {"recipients", Value::list({"bob"})}, {"item", item}}));
    };
    const auto messages = [&](const std::string& key) { return ask(batch(key, {command("player.getScalars")}))["data"][0]["messages"]; };
    send(1, "ps_supplies");
    EXPECT_EQ(messages(bob)["acceptedGifts"][0]["message"]["data"]["id"], "ps_supplies");
    send(2, "gate");
    EXPECT_EQ(messages(ann)["acceptedInvites"][0]["message"]["data"]["staffMemberIdToAppend"], "bob");
}

TEST_F(ServerTest, FriendsAreThereAgainAfterAClockWasAheadByAYear) {
    constexpr std::int64_t day = 86400000;
    const auto give = [this] {
        const Value gift =
            Value::record({{"account", "10"}, {"requestType", 1}, {"recipients", Value::list({"11"})}, {"item", "ps_supplies"}});
        return preload("network.send", gift)["result"]["complete"].size();
    };
    now += 365 * day;
    EXPECT_EQ(give() + give() + give(), 2u);
    now = start;
    EXPECT_EQ(give(), 0u) << "two a day, also for those who turn the clock";
    const Value scores = command("player.neighbors.getHighScores", Value::record({{"friendIds", "11"}}));
    EXPECT_EQ(ask(batch(join("ann"), {scores}))["data"][0]["result"]["highscores"].size(), 1u);
    now += day;
    EXPECT_EQ(give(), 1u);
}

TEST_F(ServerTest, WarnsOfWhatLooksWrongAndGoesOn) {
    const std::string key = join("ann");
    const Value data =
        ask(batch(key, {command("player.purchaseScalar", Value::record({{"addAmount", 1}, {"subAmount", -5}})),
                        command("player.endLevel", Value::record({{"stars", 3}, {"softCashEarned", "lots"}})), command("player.dance"),
                        command("player.setStrings", Value::record({{"kvPairs", "no pairs"}})), command("player.startLevel")}))["data"];
    EXPECT_EQ(lines.size(), 4u);
    for (int i = 0; i < 4; ++i) EXPECT_EQ(data[i]["status"], warningStatus) << i;
    EXPECT_EQ(data[4]["status"], 0);
}

TEST_F(ServerTest, TellsADeviceThatAnotherOneHasLoggedIn) {
    const std::string key = join("ann");
    login("ann", key, "phone");
    const auto play = [&](const std::string& device, const std::string& value, int amount) {
        Value post = batch(key, {command("player.startLevel", Value::record({{"deviceId", device}}))},
                           Value::record({{value, Value::list({amount, ++now})}}));
        return ask(post.set("lastLoginTime", start / 1000))["data"][0]["status"];
    };
    EXPECT_EQ(play("phone", "ps_coin", 5), 0);
    login("ann", key, "tablet");
    EXPECT_EQ(play("tablet", "ps_coin", 50), 0);
    for (const int amount : {6, 7}) {
        EXPECT_EQ(play("phone", "ps_coin", amount), mismatchStatus);
        EXPECT_EQ(play("phone", "ps_tips", amount), mismatchStatus);
    }
    const Value scalars = login("ann", key, "phone")["scalars"];
    EXPECT_EQ(scalars["ps_coin"], 50);
    EXPECT_EQ(scalars["ps_tips"], 7);  // nobody else has changed them
}

// The phone buys gems. The tablet, on which the same account still plays, knows nothing of them.
TEST_F(ServerTest, AnOvertakenDeviceTakesNothingBack) {
    const std::string key = join("ann");
    const auto play = [&](const std::string& device, int gems, std::initializer_list<Value> commands) {
        const Value values = gems < 0 ? Value() : Value::record({{"ps_hardCash", Value::list({gems, ++now})}});
        return ask(batch(key, commands, values).set("deviceId", device).set("lastLoginTime", start / 1000));
    };
    const Value buy =
        command("player.moneyReceipt.verify",
                Value::record({{"vendorKey", "mockStore"}, {"receipt", "validReceipt"}, {"extraParams", R"({"productId": "gems"})"}}));
    const auto gems = [&] { return server.records.value("ann", "ps_hardCash"); };
    const auto bringFriend = [&] {
        const std::string code =
            ask(batch(key, {command("player.redeem.create", Value::record({{"redeemUid", "offer"}}))}))["data"][0]["result"]["_id"].text();
        ask(batch(join("friend" + std::to_string(now)), {command("player.redeem.claim", Value::record({{"redeemCode", code}}))}));
    };
    login("ann", key, "tablet");
    play("tablet", 10, {});
    login("ann", key, "phone");
    play("phone", -1, {buy});
    play("tablet", 7, {});
    EXPECT_EQ(gems(), 23) << "also before the phone has told its own sum";
    play("phone", 26, {});
    login("ann", key, "phone");
    play("tablet", 6, {});
    EXPECT_EQ(gems(), 22) << "also when the phone has begun anew";

    bringFriend();
    play("phone", 22, {});
    EXPECT_EQ(gems(), 41) << "what nobody has heard of comes on top";
    login("ann", key, "phone");
    play("tablet", 5, {});
    EXPECT_EQ(gems(), 40);

    // The tablet has bought something, too, and brings it before it logs in again. Meanwhile the phone plays on.
    ask(Value::record({{"authKey", key}, {"deviceId", "tablet"}, {"commands", Value::list({buy})}}));
    play("phone", 40, {});
    EXPECT_EQ(gems(), 55);
    EXPECT_EQ(play("phone", -1, {command("player.startLevel")})["data"][0]["messages"]["transactions"][0]["message"]["ps_hardCash"], 16);
    play("phone", 55, {});
    EXPECT_EQ(gems(), 54);
}

// The phone plays on after the tablet has logged in, and begins anew. The tablet knows nothing of what it has earned.
TEST_F(ServerTest, AnOvertakenDeviceKeepsWhatOthersHaveEarnedSinceItsLogin) {
    const std::string key = join("ann");
    const auto play = [&](const std::string& device, int coins) {
        ask(batch(key, {}, Value::record({{"ps_softCash", Value::list({coins, ++now})}})).set("deviceId", device));
        return server.records.value("ann", "ps_softCash");
    };
    login("ann", key, "phone");
    play("phone", 1000);
    login("ann", key, "tablet");
    EXPECT_EQ(play("phone", 1450), 1450);
    EXPECT_EQ(play("phone", 1500), 1500);
    login("ann", key, "phone");
    EXPECT_EQ(play("tablet", 1100), 1600);
    EXPECT_EQ(play("phone", 1600), 1700);
    login("ann", key, "tablet");
    EXPECT_EQ(play("tablet", 1700), 1700);

    // The same with what it sets by command, before it logs in again.
    const Value purchase =
        Value::record({{"vendorKey", "mockStore"}, {"receipt", "validReceipt"}, {"extraParams", R"({"productId": "gems"})"}});
    ask(batch(key, {command("player.moneyReceipt.verify", purchase)}).set("deviceId", "tablet"));
    for (const auto& [action, arguments] : {std::pair("player.setString", R"({"scalar": "ps_hardCash", "value": 2})"),
                                            std::pair("player.setStrings", R"({"kvPairs": "ps_hardCash='2'"})")}) {
        ask(batch(key, {command(action, base::parseJson(arguments))}).set("deviceId", "phone"));
        EXPECT_EQ(server.records.value("ann", "ps_hardCash"), 18) << action;
    }
}

// One of several devices on which the same player is open. As in the game, what the server hasn't answered yet lies in a journal.
struct OpenDevice {
    ServerTest& test;
    const std::string player, key, id;
    Value shown = Value::record(), changed = Value::record(), commands = Value::list();
    std::int64_t latest = 0;
    int given = 0;
    bool isOpen = false;

    void add(const std::string& name, std::int64_t amount) {
        latest = std::max(latest + 1, test.now);
        shown.set(name, shown[name].toInt64() + amount);
        changed.set(name, Value::list({shown[name], latest}));
    }
    void give(const std::string& action, const Value& arguments) {
        commands.push(test.command(action, arguments, id + std::to_string(++given)));
    }
    // False when the answer is lost, or tells to log in again.
    bool post(bool loses, bool hasLoggedIn = true) {
        Value batch = Value::record({{"authKey", key}, {"deviceId", id}, {"commands", commands.copy()}, {"values", changed}});
        if (hasLoggedIn) batch.set("pickupMessages", true).set("lastLoginTime", start / 1000);
        test.server.trouble = {.kind = loses ? Trouble::Kind::dieAfterCommit : Trouble::Kind::none};
        const std::string reply = test.post(batch).answer.body;
        if (loses) return false;
        const Value entries = base::parseJson(reply)["data"], sent = std::exchange(commands, Value::list());
        bool isRefused = false;
        for (std::size_t i = 0; i < sent.size(); ++i) {
            if (entries[i]["status"] == mismatchStatus)
                commands.push(sent[i]), isRefused = true;
            else if (hasLoggedIn)
                hear(entries[i]);
        }
        if (!isRefused) changed = Value::record();
        return !isRefused;
    }
    void hear(const Value& entry) {
        const Value& messages = entry["messages"];
        for (const Value& sold : messages["transactions"].items())
            sold["message"].has("feast") ? add("pu_glove", 2) : add("ps_hardCash", 16);
        for (std::size_t friends = 0; friends < messages["codeRedeemChannel"].size(); ++friends) add("ps_hardCash", 20);
        if (entry["result"].has("incentiveAdReward")) add("ps_softCash", 5);
    }
    // When that gets stuck, nobody plays here before the next try.
    void login(bool loses = false) {
        isOpen = post(loses, false);
        if (!isOpen) return;
        const Value answer = test.login(player, key, id);
        latest = answer["liveness"]["lastChange"].toInt64();
        shown = answer["scalars"].copy();
    }
};

TEST_F(ServerTest, WhatSeveralDevicesEarnAndSpendAddsUp) {
    sheets.mutableEntries()["Constants"].set("c_incentiveAdsWatchMax", Value::record({{"value", 1000}}));
    int friends = 0;
    for (std::uint64_t game = 1; game <= 40; ++game) {
        const std::string player = "ann" + std::to_string(game), key = join(player);
        const Value code = ask(batch(key, {command("player.redeem.create", Value::record({{"redeemUid", "offer"}}))}))["data"][0]["result"];
        base::Random random(game);
        const auto upTo = [&](std::size_t most) { return static_cast<std::size_t>(random.next() * static_cast<double>(most + 1)); };
        std::vector<OpenDevice> devices;
        for (const char* const id : {"phone", "tablet", "laptop"})
            if (devices.size() < 2 + game % 2) devices.push_back({*this, player, key, id});
        std::map<std::string, std::int64_t> owned{{"ps_hardCash", 1000}, {"ps_softCash", 1000}, {"pu_glove", 1000}};
        devices[0].login();
        for (const auto& [name, amount] : owned) devices[0].add(name, amount);
        for (OpenDevice& device : devices) device.login();
        for (int deed = 0; deed < 60; ++deed) {
            now += static_cast<std::int64_t>(upTo(2000));
            OpenDevice& device = devices[upTo(devices.size() - 1)];
            if (!device.isOpen) device.login();
            const auto chance = upTo(9);
            if (chance < 4) {
                const auto what = std::next(owned.begin(), static_cast<int>(upTo(2)));
                const std::int64_t amount = static_cast<std::int64_t>(upTo(12)) - 6;
                what->second += amount;
                device.add(what->first, amount);
            } else if (chance == 4) {
                device.give(
                    "player.moneyReceipt.verify",
                    Value::record({{"vendorKey", "mockStore"}, {"receipt", "validReceipt"}, {"extraParams", R"({"productId": "gems"})"}}));
                owned["ps_hardCash"] += 16, owned["pu_glove"] += 2;
            } else if (chance == 5) {
                device.give("player.incentiveAds.reward", Value::record({{"incentiveAdPrizeTableUID", "pt_coins"}}));
                owned["ps_softCash"] += 5;
            } else if (chance == 6) {
                ask(batch(join("friend" + std::to_string(++friends)),
                          {command("player.redeem.claim", Value::record({{"redeemCode", code["_id"]}}))}));
                owned["ps_hardCash"] += 20;
            } else if (chance == 7) {
                device.login(upTo(3) == 0);
            } else {
                device.post(upTo(2) == 0);
            }
        }
        for (OpenDevice& device : devices) device.login();
        for (const auto& [name, amount] : owned) EXPECT_EQ(server.records.value(player, name), amount) << name << " in game " << game;
    }
}

// A value as both devices know it, what each makes of it, and what counts in the end.
TEST_F(ServerTest, WhatSeveralDevicesChangeMeets) {
    const std::string key = join("ann");
    const struct {
        const char *value, *before, *onPhone, *onTablet, *after;
    } cases[] = {
        {"ps_hardCash", "10", "4", "2", "0"},     // both have spent the same gems
        {"ps_supplies", "20", "25", "26", "26"},  // both have waited
        {"ps_supplies", "20", "70", "10", "60"},  // one has bought some
        {"highest_level", "5", "9", "6", "9"},
        {"highest_level", "5", "9", "1", "1"},
        {"max_lev", "lvl0005", "lvl0009", "lvl0006", "lvl0009"},
        {"FBBUNDLE", "x", "y", "", ""},
        {"ps_highs", "10|20", "10|20|90", "30|20", "30|20|90"},
        {"drawer", "0|1|1|1", "0|1|3|1", "2|0|0|0", "2|0|2|0"},
    };
    for (const auto& each : cases) {
        const auto tell = [&](const char* device, const char* value) {
            ask(batch(key, {}, Value::record({{each.value, Value::list({value, ++now})}})).set("deviceId", device));
            return server.records.value("ann", each.value).text();
        };
        for (const char* const device : {"phone", "tablet"}) login("ann", key, device);
        tell("phone", each.before);
        login("ann", key, "tablet");
        EXPECT_EQ(tell("phone", each.onPhone), each.onPhone);
        EXPECT_EQ(tell("tablet", each.onTablet), each.after) << each.value;
        EXPECT_EQ(tell("tablet", each.onTablet), each.after) << each.value << ", told again";
    }
}

// Such as private windows, each of which is a device of its own.
TEST_F(ServerTest, WhoComesBackAfterManyOtherDevicesTakesNothingBack) {
    const std::string key = join("ann");
    const auto tell = [&](const std::string& device, int coins, std::int64_t time) {
        ask(batch(key, {}, Value::record({{"ps_softCash", Value::list({coins, time})}})).set("deviceId", device));
        return server.records.value("ann", "ps_softCash").toInt64();
    };
    login("ann", key, "computer");
    EXPECT_EQ(tell("computer", 100, ++now), 100);
    for (int window = 0; window < 25; ++window) {
        login("ann", key, "window " + std::to_string(window));
        EXPECT_EQ(tell("window " + std::to_string(window), 110 + 10 * window, ++now), 110 + 10 * window);
    }
    EXPECT_EQ(tell("computer", 105, ++now), 350) << "earned before the line broke";
    EXPECT_EQ(tell("invented", 90, ++now), 350);
    login("ann", key, "computer");
    EXPECT_EQ(tell("computer", 330, ++now), 330) << "it knows all again";
    EXPECT_EQ(server.records.note("ann", "devices").size(), 20u);
    EXPECT_EQ(server.records.database.run("SELECT count(DISTINCT device) FROM belief").at(0).at(0), 19);
}

TEST_F(ServerTest, CountsOnAfterADamagedFileHasLostItsNotes) {
    const std::string key = join("ann");
    const auto play = [&](int coins) {
        ask(batch(key, {}, Value::record({{"ps_softCash", Value::list({coins, ++now})}})).set("deviceId", "phone"));
        return server.records.value("ann", "ps_softCash");
    };
    for (int start = 0; start < 3; ++start) login("ann", key, "phone");
    EXPECT_EQ(play(10), 10);
    ask(batch(key, {}, Value::record({{"messages_heard", Value::list({3, ++now})}})).set("deviceId", "phone"));
    server.records.database.run("DELETE FROM note");
    EXPECT_EQ(play(20), 20);
    const Value command = batch(key, {this->command("player.startLevel", {}, "start")});
    ask(command);
    server.records.database.run("UPDATE answer SET answer = '!' || answer");
    EXPECT_EQ(ask(command)["data"][0]["status"], 0);
    EXPECT_EQ(login("ann", key, "phone")["liveness"]["sessionId"], 4);
    EXPECT_EQ(play(30), 30);
}

TEST_F(ServerTest, GivesAnAccountOnlyToItsOwner) {
    const std::string device = enter("device", "secret")["result"].text();
    ask(batch(device, {}, Value::record({{"ps_coin", Value::list({500, now})}})));
    const std::string proof = signAccount(server.records, "77", now);
    const auto secretOf = [&](const std::string& by, const std::string& signedText) {
        return preload(
            "auth.preauth.getPlayerSecret",
            Value::record({{"playerId", "77"}, {"deviceId", "device"}, {"requestToken", token("77", by)}, {"proof", signedText}}));
    };
    EXPECT_EQ(secretOf("secret", "")["status"], mismatchStatus);
    EXPECT_EQ(enter("77", "secret", "")["status"], mismatchStatus);  // nobody takes it before its owner comes
    EXPECT_EQ(secretOf("secret", proof)["status"], 0);
    const std::string social = enterAccount("77", "secret")["result"].text();
    EXPECT_EQ(secretOf("secret", "")["result"], "secret");            // from now on it proves itself
    EXPECT_EQ(secretOf("another phone", proof)["result"], "secret");  // where the same person has signed in
    for (const std::string& guess : {std::string(), signAccount(server.records, "78", now), proof + "0", std::string("1.x")})
        EXPECT_EQ(secretOf("another phone", guess)["status"], mismatchStatus) << guess;
    for (const char* const guess : {"", "secret of stranger"}) {
        const Value theft = Value::record({{"playerId", "device"}, {"requestToken", token("device", guess)}});
        EXPECT_EQ(preload("player.mobile.facebookInit", theft, join("stranger"))["status"], mismatchStatus);
    }
    const Value joining = Value::record({{"playerId", "device"}, {"requestToken", token("device", "secret")}});
    for (int starts = 0; starts < 2; ++starts) preload("player.mobile.facebookInit", joining, social);
    EXPECT_EQ(login("77", social)["scalars"]["ps_hardCash"], 10);  // for connecting, once
    EXPECT_EQ(login("77", social)["scalars"]["ps_coin"], 500);
    now += 2 * 86400000;
    EXPECT_EQ(secretOf("another phone", proof)["status"], mismatchStatus);  // it has run out
}

TEST_F(SiteServerTest, SellsAndGivesOnceHoweverOftenTheSiteAsks) {
    const std::string mila = joinFromSite("mila-42"), noor = joinFromSite("7");
    for (int answers = 0; answers < 2; ++answers)
        EXPECT_EQ(ofSite("page.sell", sale("mila-42", "gems", "A1"))["result"]["payment_id"], "A1");
    EXPECT_EQ(gemsOf("mila-42"), 16);
    constexpr std::int64_t hour = 3600000, saleBegins = start + 36 * hour, saleEnds = saleBegins + 24 * hour;
    const struct {
        std::int64_t time, gems;
    } purchases[] = {{saleBegins - 1, 16}, {saleBegins, 24}, {saleEnds + hour, 24}, {saleEnds + hour + 1, 16}};
    for (const auto& [time, gems] : purchases) {
        const std::int64_t before = gemsOf("mila-42");
        now = time;
        ofSite("page.sell", sale("mila-42", "gems", base::numberToText(time).c_str()).set("onSale", true));  // whatever a site says
        EXPECT_EQ(gemsOf("mila-42") - before, gems) << time - saleBegins;
    }
    now = start;

    for (int answers = 0; answers < 2; ++answers)
        EXPECT_EQ(base::writeJson(ofSite("network.send", gift("7", "ps_supplies", "B1"))["result"]["complete"]), R"(["7"])");
    const auto gifts = [&](const std::string& key) {
        return ask(batch(key, {command("player.getScalars")}))["data"][0]["messages"]["acceptedGifts"];
    };
    EXPECT_EQ(gifts(noor).size(), 1u);
    EXPECT_EQ(gifts(mila).size(), 0u);
    for (const char* const none : {"nobody", "mila-42"})
        EXPECT_EQ(ofSite("network.send", gift(none, "ps_supplies"))["result"]["complete"].size(), 0u) << none;
    const Value wish = gift("7", "ps_supplies").set("requestType", 3), trial = wish.copy().set("isTrial", true);
    for (const std::size_t reached : {1u, 1u, 0u}) {
        for (int trials = 0; trials < 3; ++trials) EXPECT_EQ(ofSite("network.send", trial)["result"]["complete"].size(), reached);
        ofSite("network.send", wish);
    }
    EXPECT_EQ(gifts(mila).size(), 2u) << "nobody lives on his friends";
}

TEST_F(SiteServerTest, TellsTheSiteHowMuchAGiftBrings) {
    sheets.set("Gifts", base::parseJson(R"({"gift_ps_supplies": {"scalar": "ps_supplies", "quantity": "8"}})"));
    const std::string noor = joinFromSite("7");
    EXPECT_EQ(ofSite("page.login", Value::record({{"account", "7"}}))["result"]["energy"], 8);
    ofSite("network.send", gift("7", "ps_supplies"));
    const Value answer = ask(batch(noor, {command("player.getScalars")}))["data"][0];
    EXPECT_EQ(answer["messages"]["acceptedGifts"][0]["message"]["data"]["diff"].toInt(), 8);
}

TEST_F(SiteServerTest, RefusesWhatOnlyTheSiteMayDoAndWhatMakesNoSense) {
    const std::string mila = joinFromSite("mila-42"), site = "the key of the site";
    joinFromSite("7");
    ofSite("page.sell", sale("7", "gems", "A1"));
    const auto account = [](const std::string& name) { return Value::record({{"account", name}}); };
    const struct {
        const char* why;
        std::string key, action;
        Value arguments;
    } requests[] = {
        {"nobody sells", "", "page.sell", sale("mila-42", "gems", "A2")},
        {"a player sells to himself", mila, "page.sell", sale("mila-42", "gems", "A2")},
        {"a key that only begins well", "the key of the sitE", "page.sell", sale("mila-42", "gems", "A2")},
        {"part of the key", "the key", "page.sell", sale("mila-42", "gems", "A2")},
        {"a player gives in somebody's name", mila, "network.send", gift("7", "ps_supplies")},
        {"a player wants to be another one", mila, "page.login", account("7")},
        {"nobody wants to be somebody", "", "page.login", account("7")},
        {"a player forgets how much he has given today", mila, "test.player.init", Value::record({{"createPlayer", true}})},
        {"the site's key plays for nobody", site, "player.login", Value::record({{"playerId", "mila-42"}})},
        {"the world isn't played here", site, "network.login", account("7")},
        {"nor is the store of its phones", site, "store.sell", Value::record({{"productId", "gems"}})},
        {"an order of somebody else", site, "page.sell", sale("mila-42", "gems", "A1")},
        {"an order of something else", site, "page.sell", sale("7", "pearls", "A1")},
        {"no order", site, "page.sell", sale("mila-42", "gems", "")},
        {"nothing that is sold", site, "page.sell", sale("mila-42", "pearls", "A3")},
        {"nobody who plays", site, "page.sell", sale("8", "gems", "A4")},
        {"nothing that can be given", site, "network.send", gift("7", "ps_hardCash")},
        {"nothing that can be wished for", site, "network.send", gift("7", "ps_hardCash").set("requestType", 3)},
        {"no gate", site, "network.send", gift("7", "ps_supplies").set("requestType", 2)},
        {"no kind of gift", site, "network.send", gift("7", "ps_supplies").set("requestType", 7)},
        {"no account", site, "page.login", account("")},
        {"two accounts", site, "page.login", account("7,8")},
        {"a long account", site, "page.login", account(std::string(65, '7'))},
        {"a device's own player", site, "page.login", account("0D1E2F3A-4b9c-4d2e-9f31-a2b3c4d6e8f0")},
        {"a receipt of the test store", mila, "player.moneyReceipt.verify",
         Value::record({{"vendorKey", "mockStore"}, {"receipt", "validReceipt"}, {"extraParams", R"({"productId": "gems"})"}})},
    };
    for (const auto& request : requests) EXPECT_NE(preload(request.action, request.arguments, request.key)["status"], 0) << request.why;
    EXPECT_EQ(preload("page.login", account("7"), site + "\n")["status"], 0) << "so it stands in its file";
    EXPECT_EQ(gemsOf("mila-42"), 0);
    EXPECT_EQ(gemsOf("7"), 16);
    for (const std::string& line : lines) EXPECT_EQ(line.find(site), std::string::npos) << "it is a secret";
}

TEST_F(SiteServerTest, ANameThatIsFreeWaitsForItsOwner) {
    const Value proof = ofSite("page.login", Value::record({{"account", "mila-42"}}))["result"]["proof"];
    for (const char* const name : {"mila-43", "42", "Mila", " mila-42", "0d1e2f3a-4b9c-4d2e-9f31"}) {
        EXPECT_EQ(enter(name, "secret", "")["status"], mismatchStatus) << name;
        EXPECT_EQ(enter(name, "secret", proof)["status"], mismatchStatus) << name;
    }
    EXPECT_EQ(enter("0d1e2f3a-4b9c-4d2e-9f31-a2b3c4d6e8f0", "secret", "")["status"], 0) << "a device's own player needs nobody";
    now += 2 * 86400000;
    EXPECT_EQ(enter("mila-42", "secret", proof)["status"], mismatchStatus) << "a proof holds for a day";
    now = start;
    EXPECT_EQ(enter("mila-42", "secret", proof)["status"], 0);
    EXPECT_EQ(enter("mila-42", "secret", "")["status"], 0) << "the first answer was lost, and who has the secret needs no proof";
    EXPECT_EQ(enter("mila-42", "another", proof)["status"], mismatchStatus);
}

// A site that had no accounts before: everybody has played in each browser as somebody else.
TEST_F(SiteServerTest, WhatWasPlayedFurtherElsewhereIsHisWhoSaysSo) {
    play(join("phone"), "phone", 3, 9);
    play(join("computer"), "computer", 40, 5);
    const std::string mila = joinFromSite("mila-42"), noor = joinFromSite("7");
    login("7", noor, "tablet");
    play(noor, "tablet", 5, 0);
    EXPECT_FALSE(connect(mila, "phone"));
    login("mila-42", mila, "phone");
    EXPECT_EQ(levelAndGems("mila-42"), "3, 9");

    EXPECT_TRUE(connect(noor, "computer"));
    EXPECT_FALSE(connect(noor, "computer", false));
    EXPECT_FALSE(connect(noor, "computer")) << "a friend who visits is asked once";
    EXPECT_TRUE(connect(mila, "computer"));
    EXPECT_EQ(levelAndGems("mila-42"), "3, 9") << "nobody has said anything yet";
    for (int answers = 0; answers < 2; ++answers) EXPECT_FALSE(connect(mila, "computer", true));
    EXPECT_EQ(levelAndGems("mila-42"), "40, 9") << "neither lost nor added up";
    play(mila, "phone", 3, 9);
    EXPECT_EQ(levelAndGems("mila-42"), "40, 9") << "the phone knows nothing of it yet";
    play(server.records.keyOf("computer"), "computer", 50, 500);
    for (const std::string& account : {mila, noor}) EXPECT_FALSE(connect(account, "computer", true)) << "a guest, from now on";
    EXPECT_EQ(levelAndGems("mila-42"), "40, 9");
    EXPECT_EQ(levelAndGems("7"), "5, 0");

    play(join("laptop"), "laptop", 30, 5);
    EXPECT_FALSE(connect(mila, "laptop"));
    connect(joinFromSite("kim"), "laptop");
    EXPECT_EQ(levelAndGems("kim"), "30, 5") << "a visitor who is further along has taken nothing";
}

// A second phone, where the player has gone further than on the first one, and a friend who signs in on it.
TEST_F(ServerTest, ConnectingHidesNothingThatWasPlayedOnASecondPhone) {
    const std::string tablet = join("tablet");
    play(join("phone"), "phone", 3, 20);
    play(tablet, "tablet", 8, 300);
    const std::string mila = enterAccount("77", "secret")["result"].text(), noor = enterAccount("78", "secret")["result"].text();
    EXPECT_FALSE(connect(mila, "phone"));
    EXPECT_EQ(levelAndGems("77"), "3, 30") << "with the present for connecting";
    login("78", noor, "another phone");
    play(noor, "another phone", 5, 0);

    EXPECT_TRUE(connect(noor, "tablet"));
    EXPECT_FALSE(connect(noor, "tablet", false));
    EXPECT_FALSE(connect(noor, "tablet")) << "a friend is asked once";
    EXPECT_EQ(levelAndGems("78"), "5, 0");
    EXPECT_EQ(levelAndGems("tablet"), "8, 300") << "it is still there for whoever signs out";

    EXPECT_FALSE(connect(mila, "tablet", false));
    login("tablet", tablet, "tablet");
    for (int starts = 0; starts < 2; ++starts) EXPECT_TRUE(connect(mila, "tablet")) << "he has signed out: it was the wrong button";
    EXPECT_EQ(levelAndGems("77"), "3, 30") << "nobody has said anything yet";
    for (int answers = 0; answers < 2; ++answers) EXPECT_FALSE(connect(mila, "tablet", true));
    EXPECT_EQ(levelAndGems("77"), "8, 310") << "it was promised there, too, and comes once";

    ask(batch(mila, {command("player.mobile.facebookDesync")}));
    EXPECT_FALSE(connect(mila, "tablet"));
    EXPECT_EQ(levelAndGems("77"), "8, 310") << "nor does it when he connects again";
}

TEST_F(ServerTest, AFirstLoginTakesEverythingAlongOnce) {
    const std::string device = join("device");
    login("device", device);
    now += 300'000;
    const Value board = Value::record({{"leaderboardId", "burns"}, {"amount", 300}});
    ask(batch(device,
              {command("player.activateBoost", Value::record({{"powerupUID", "espresso"}})),
               command("player.mobile.giftRequest", Value::record({{"giftUid", "ps_supplies"}})),
               command("leaderboard.increment.user.score", board)},
              Value::record({{"ps_hardCash", Value::list({5, now})}})));
    const std::string account = enterAccount("77", "a secret of its own")["result"].text();
    const Value joining = Value::record({{"playerId", "device"}, {"requestToken", token("device", "secret of device")}});
    for (int answers = 0; answers < 2; ++answers)  // the first one was lost
        EXPECT_EQ(preload("player.mobile.facebookInit", joining, account)["status"], 0);
    const Value first = login("77", account);
    EXPECT_EQ(first["scalars"]["ps_hardCash"], 5 + 10);
    EXPECT_EQ(first["scalars"]["ps_facebook_connect_bonus_claim"], 1);
    EXPECT_EQ(first["scalars"]["pu_energy_regen_remainingTime"], 3600000);
    EXPECT_EQ(first["strangerGiftingMessages"]["pendingRequests"].size(), 1u);
    EXPECT_EQ(ask(batch(account, {command("leaderboard.score", board)}))["data"][0]["result"], 300);
}

TEST_F(ServerTest, ACodeFromBeforeTheFirstLoginPaysTheAccount) {
    const std::string device = enter("device", "secret")["result"].text(), bob = join("bob");
    const auto makeCode = [&](const std::string& key) {
        return ask(batch(key, {command("player.redeem.create", Value::record({{"redeemUid", "offer"}}))}))["data"][0]["result"]["_id"]
            .text();
    };
    const std::string code = makeCode(device), account = enterAccount("77", "secret")["result"].text();
    preload("player.mobile.facebookInit", Value::record({{"playerId", "device"}, {"requestToken", token("device", "secret")}}), account);
    login("77", account);
    const std::int64_t before = server.records.value("77", "ps_hardCash").toInt64();
    ask(batch(bob, {command("player.redeem.claim", Value::record({{"redeemCode", code}}))}));
    EXPECT_EQ(server.records.value("77", "ps_hardCash").toInt64(), before + 20);
    EXPECT_EQ(server.records.value("device", "ps_hardCash").toInt64(), 0);
    EXPECT_EQ(makeCode(account), code);
    EXPECT_NE(makeCode(device), code);
}

TEST_F(ServerTest, ACodeCountsOnceAlsoAfterTheFirstLogin) {
    const std::string device = enter("device", "secret")["result"].text(), bob = join("bob");
    const Value code = ask(batch(bob, {command("player.redeem.create", Value::record({{"redeemUid", "offer"}}))}))["data"][0]["result"];
    const auto claim = [&](const std::string& key) {
        return ask(batch(key, {command("player.redeem.claim", Value::record({{"redeemCode", code["_id"]}}))}))["data"][0]["status"];
    };
    EXPECT_EQ(claim(device), 0);
    const std::string account = enterAccount("77", "secret")["result"].text();
    preload("player.mobile.facebookInit", Value::record({{"playerId", "device"}, {"requestToken", token("device", "secret")}}), account);
    EXPECT_EQ(claim(account), 6005);
    EXPECT_EQ(server.records.value("77", "ps_hardCash"), 40 + 10);
}

TEST_F(ServerTest, WonLevelsBringWhatIsMissingInACollection) {
    const std::string key = join("ann");
    const auto play = [&](const char* level, int stars) {
        return ask(batch(key,
                         {command("player.startLevel", Value::record({{"level", level}})),
                          command("player.endLevel", Value::record({{"stars", stars}}))},
                         Value::record({{"drawer", Value::list({"0|2|0|1", ++now})}})))["data"][1]["messages"]["finds"];
    };
    EXPECT_TRUE(play("level_1", 3).isNone());
    EXPECT_TRUE(play("level_2", 0).isNone());
    EXPECT_EQ(base::writeJson(play("level_2", 1)), R"([{"message":{"collection":"drawer","item":1}}])");
}

TEST_F(ServerTest, SuffersWhatItIsTold) {
    const std::string key = join("ann");
    const Value any = batch(key, {command("player.startLevel"), command("player.endLevel")});
    server.trouble = {.kind = Trouble::Kind::refuse, .requests = 2};
    for (int i = 0; i < 2; ++i) EXPECT_EQ(post(any).answer.failure, HttpAnswer::Failure::unreachable);
    EXPECT_EQ(post(any).answer.status, 200);
    server.trouble = {.kind = Trouble::Kind::silent};
    EXPECT_TRUE(post(any).silent);
    server.trouble = {.kind = Trouble::Kind::cutShort};
    EXPECT_EQ(post(any).answer.failure, HttpAnswer::Failure::cutShort);
    server.trouble = {.delay = 700, .httpStatus = 500};
    const auto late = post(any);
    EXPECT_EQ(late.delay, 700);
    EXPECT_EQ(late.answer.status, 500);
    server.trouble = {.status = retryStatus, .action = "player.endLevel"};
    const Value data = ask(any)["data"];
    EXPECT_EQ(data[0]["status"], 0);
    EXPECT_EQ(data[1]["status"], retryStatus);
    EXPECT_EQ(server.answer({.address = "https://game/", .method = HttpRequest::Method::post}, now).answer.status, 400);
}

}  // namespace
}  // namespace localserver
