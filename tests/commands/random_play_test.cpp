#include "tests/commands/playing_test.h"

namespace commands {
namespace {

using base::Value;
using Trouble = localserver::Trouble;

// Somebody plays for a few minutes, and everything goes wrong that can.
struct RandomPlay : PlayingTest {
    explicit RandomPlay(std::uint64_t seed) : random(seed), special(seed % 3) {
        sheets = base::parseJson(R"({"InAppPurchase": {"iap_1": {"product_id": "gems", "reward": ["16*ps_hardCash"]}},
                                     "PlayerScalar": {"ps_hardCash": {}}})");
        sheets.set("Redeem", base::parseJson(R"({"offer": {"sender_rewards": ["20*ps_hardCash"], "receiver_rewards": []}})"));
        server.records.setNote("", "code CODE", Value::record({{"owner", context->playerId}, {"offer", "offer"}}));
        server.records.add("friend", "secret");
        server.hasTime = [this] { return upTo(9) > 0; };
        change("ps_hardCash", 1000);
    }
    void TestBody() override {}

    int upTo(int most) { return static_cast<int>(random.next() * (most + 1)); }
    void change(const char* key, int amount) {
        game->values.setPlayerScalar(key, game->values.getPlayerScalar(key) + amount, upTo(3) == 0);
        owned[key] += amount;
    }
    // What a desynchronised queue doesn't take hasn't happened.
    bool send(const PlayerCommandManager::Call& call) {
        game->loader.commands.sendPlayerCommand(call);
        return call->requestId >= 0;
    }
    Value ask(const std::string& player, const std::string& action, Value arguments, const Value& values = {}) {
        const Value command = Value::record({{"action", action}, {"args", std::move(arguments)}});
        const Value batch =
            Value::record({{"authKey", server.records.keyOf(player)}, {"commands", Value::list({command})}, {"values", values}});
        return base::parseJson(
            server
                .answer(
                    {.address = "http://game/", .method = platform::HttpRequest::Method::post, .form = {{"batch", base::writeJson(batch)}}},
                    platform->time->sinceEpoch() + clockError)
                .answer.body);
    }
    // Somebody sets the server's clock, or the device sleeps for some days.
    void disturbClocks() {
        if (upTo(1))
            clockError += (upTo(2) - 1) * upTo(7200) * 1000;
        else
            dynamic_cast<base::SteppedTime&>(*platform->time).step(upTo(10) * std::int64_t{24 * 3600 * 1000});
    }
    // The same player on a tablet, for a moment.
    void playElsewhere() {
        const Value tablet = Value::record({{"deviceId", "tablet"}}),
                    login = ask(context->playerId, "player.login", tablet.copy())["data"][0]["result"];
        const int found = upTo(9);
        owned["ps_hardCash"] += found;
        const Value gems = Value::list({login["scalars"]["ps_hardCash"].toInt64() + found, login["liveness"]["lastChange"].toInt64() + 1});
        ask(context->playerId, "player.startLevel", tablet.copy(), Value::record({{"ps_hardCash", gems}}));
    }
    // A friend uses the player's invite code, and the popup credits what the friend has brought.
    void invite() {
        pass(1);
        server.records.setNote("", "code CODE", Value::record({{"owner", context->playerId}, {"offer", "offer"}}));
        ask("friend", "player.redeem.claim", Value::record({{"redeemCode", "CODE"}}));
        owned["ps_hardCash"] += 20;
    }
    void act() {
        game->loader.game.showRedeemResults = [this](const Value::List& results) {
            for (const Value& result : results)
                if (result["timestamp"].toInt64() > session.lastLoginTimeSec)
                    game->values.setPlayerScalar("ps_hardCash", game->values.getPlayerScalar("ps_hardCash") + 20);
        };
        switch (upTo(13)) {
            case 0:
            case 1:
            case 2:
                return change("ps_softCash", 1 + upTo(50));
            case 3:
                return change("ps_softCash", -upTo(5));
            case 4:
                return change("ps_hardCash", -upTo(5));
            case 5:
                if (send(PlayerCommandManager::make<LEADERBOARD_ADD_SCORE>("board", 1))) ++score;
                return;
            case 6:
                if (send(PlayerCommandManager::make<PLAYER_VERIFY_RECEIPT>("mockStore", "validReceipt", R"({"productId": "gems"})")))
                    owned["ps_hardCash"] += 16;
                return;
            case 7:
                hold = upTo(1) ? game->server.commandQueue.hold() : nullptr;
                return;
            case 8: {
                constexpr Trouble::Kind kinds[] = {Trouble::Kind::none, Trouble::Kind::refuse, Trouble::Kind::silent,
                                                   Trouble::Kind::cutShort, Trouble::Kind::dieAfterCommit};
                server.trouble = {.kind = kinds[upTo(4)], .delay = upTo(2) ? 0 : upTo(40000), .requests = 1 + upTo(3)};
                if (upTo(3) == 0) server.trouble.httpStatus = upTo(1) ? 503 : 404;
                if (upTo(3) == 0) server.trouble.status = 914;
                return;
            }
            case 9:
                if (special == 0) return disturbClocks();
                if (server.trouble.requests == 0 && !full) special == 1 ? playElsewhere() : invite();
                return;
            case 10:
                makeRoom();
                if (upTo(1)) beginLogin();
                return startAgain();
            case 11:
                makeRoom();
                return logIn();
            case 12:
                return fillDisk(upTo(1) == 1);
            default:
                return pass(upTo(20));
        }
    }
    // A restart in place that doesn't get far.
    void beginLogin() {
        const auto login = std::make_shared<start::PreLogin>(*context);
        login->run({});
        pass(upTo(9) / 10.0);
    }
    // For a login: it needs some on the server's disk, and ends whatever held commands back.
    void makeRoom() {
        fillDisk(false);
        hold.reset();
    }
    void fillDisk(bool now) {
        full = now;
        server.records.database.run(full ? "PRAGMA max_page_count=1" : "PRAGMA max_page_count=1073741823");
    }
    std::string play() {
        for (int i = 0; i < 30; ++i) {
            act();
            if (upTo(1)) pass(upTo(7) / 10.0);
        }
        server.trouble.requests = 0;
        server.hasTime = [] { return true; };
        makeRoom();
        logIn();
        game->loader.activateLocation("land002");
        pass(1);
        std::string wrong;
        for (const auto& [key, amount] : owned)
            if (game->values.getPlayerScalar(key) != amount || known(key) != amount)
                wrong += key + ": " + std::to_string(amount) + ", the game has " + game->values.getPlayerString(key) + ", the server " +
                         base::Value(known(key)).text() + ". ";
        const auto scored = server.records.score("leaderboard board 0", context->playerId);
        if (scored != score) wrong += "score: " + std::to_string(score) + ", the server has " + std::to_string(scored);
        return wrong;
    }

    base::Random random;
    const std::uint64_t special;  // what happens in this run beside the usual
    std::map<std::string, int> owned;
    int score = 0;
    bool full = false;
    base::Hold hold;
};

TEST(RandomPlayTest, NothingIsLostNorCountedTwice) {
    for (std::uint64_t seed = 13; seed <= 30; ++seed) EXPECT_EQ(RandomPlay(seed).play(), "") << "seed " << seed;
}

}  // namespace
}  // namespace commands
