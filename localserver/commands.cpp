#include "localserver/commands.h"

#include <algorithm>

#include "base/encoding.h"
#include "base/has.h"
#include "base/numbers.h"
#include "base/text.h"
#include "base/time_source.h"

namespace localserver {
namespace {

using base::Value;
using From = Command::From;

// The game has done it already, and the values that come with the commands say how it went.
Value done(Asked&) { return Value::record(); }
Value none(Asked&) { return {}; }

// "5*ps_hardCash"
struct Reward {
    explicit Reward(std::string_view item) {
        const std::vector<std::string> parts = base::split(item, "*");
        if (parts.size() != 2 || base::parseInt(parts[0]) <= 0) throw std::runtime_error("This is no reward: " + std::string(item));
        amount = base::parseInt(parts[0]);
        key = parts[1];
    }
    std::int64_t amount;
    std::string key;
};

void credit(Asked& asked, const std::string& player, const Value& rewards) {
    for (const Value& item : rewards.items()) {
        const Reward reward(item.text());
        asked.credit(player, reward.key, reward.amount);
    }
}

// What follows the weight of one entry of a list such as ["3|tier_a", "1|tier_b"], drawn by weight.
std::string draw(Asked& asked, const Value& entries) {
    double sum = 0;
    for (const Value& entry : entries.items()) sum += base::parseInt(entry.text());
    double left = asked.random.next() * sum;
    for (const Value& entry : entries.items()) {
        left -= base::parseInt(entry.text());
        if (left < 0) return entry.text().substr(entry.text().find('|') + 1);
    }
    throw std::runtime_error("There is nothing to draw from.");
}

Value content(Asked& asked) {
    Value patches = Value::list();
    for (const std::string& file : asked.content.patches) patches.push(file);
    return Value::record(
        {{"appCode", "zestoria"}, {"environment", "dev"}, {"manifestVersion", 0}, {"patches", patches}, {"cdnRoots", Value::record()}});
}

// One value as an argument pair, and many as a text: a='1' b='x y'. Nothing in it is escaped, so a value ends where the next
// pair or the text's end follows its quote.
Value setString(Asked& asked) {
    const Value& value = asked.arguments["value"];
    if (!value.isNumber() && !value.isText()) throw std::runtime_error("This is neither a number nor a text.");
    asked.records.keep(asked.player, asked.text("scalar"), value);
    return Value::record();
}

Value answerTerms(Asked& asked) {
    asked.records.keep(asked.player, "TOSAccepted", asked.arguments["accepted"].truthy() ? 1 : 0);
    return Value::record();
}

Value activateLocation(Asked& asked) {  // the game only reads this value
    asked.records.keep(asked.player, "current_special_location", asked.text("locationName"));
    return Value::record();
}

Value setStrings(Asked& asked) {
    const std::string text = asked.text("kvPairs");
    for (std::size_t from = 0; from < text.size();) {
        const std::size_t value = text.find("='", from) + 2;
        std::size_t end = text.size() - 1;
        for (std::size_t quote = text.find("' ", value); quote != std::string::npos; quote = text.find("' ", quote + 1)) {
            const std::size_t keyEnd = text.find_first_of(" ='", quote + 2);
            if (keyEnd == quote + 2 || keyEnd == std::string::npos || text.compare(keyEnd, 2, "='") != 0) continue;
            end = quote;
            break;
        }
        if (value < from + 2 || end < value || text[end] != '\'') throw std::runtime_error("These are no pairs.");
        asked.records.keep(asked.player, text.substr(from, value - 2 - from), text.substr(value, end - value));
        from = end + 2;
    }
    return Value::record();
}

Value scalars(Asked& asked) { return asked.records.values(asked.player); }

// Purchases with real money. Only the mock store's can be checked here; it is always open.
Value verifyReceipt(Asked& asked) {
    if (asked.text("vendorKey") != "mockStore" || asked.text("receipt") != "validReceipt")
        throw Refusal(refusedStatus, "The store doesn't know this receipt.");
    const std::string product = base::parseJson(asked.text("extraParams"))["productId"].text();
    const Value rows = asked.content.sheet("InAppPurchase"), bundles = asked.content.sheet("MobileBundles");
    for (const auto& [uid, row] : rows.entries()) {
        if (row["product_id"].text() != product) continue;
        for (const Value& item : row["reward"].items()) {
            const Reward reward(item.text());
            const Value& bundle = bundles[reward.key];
            credit(asked, asked.player, bundle.isNone() ? Value::list({item}) : bundle["reward"]);
            const std::string name = reward.key == "ps_special_tokens" ? "specialTokens" : reward.key;
            asked.records.post(asked.player, "transactions", Value::record({{name, reward.amount}}));
        }
        Value spent = asked.records.note(asked.player, "purchases");
        spent.push(Value::list({asked.seconds(), row["premium_price"].number()}));
        asked.records.setNote(asked.player, "purchases", spent);
        asked.records.post(asked.player, "purchaseChannel", asked.seconds());
        return Value::record();
    }
    throw Refusal(refusedStatus, "There is no product " + product + ".");
}

// Dates are written 2030-01-31; both days count.
Value moneySpent(Asked& asked) {
    const auto day = [&](std::string_view name) {
        return base::getUTCTime(base::replaceAll(asked.text(name), "-", "/")).value_or(0) / 1000;
    };
    double sum = 0;
    for (const Value& purchase : asked.records.note(asked.player, "purchases").items())
        if (purchase[0].toInt64() >= day("startDate") && purchase[0].toInt64() < day("endDate") + 86400) sum += purchase[1].number();
    return Value::record({{"spent", sum}});
}

// A boost of the energy outlasts the session: the next login tells how much of it is left. One more prolongs it.
Value startBoost(Asked& asked) {
    const std::string uid = asked.text("powerupUID");
    const Value row = asked.content.sheet("PowerUps")[uid];
    const std::int64_t from = std::max(asked.records.note(asked.player, "boost")["ends"].toInt64(), asked.now);
    asked.records.setNote(asked.player, "boost",
                          Value::record({{"uid", uid}, {"ends", from + row["duration"].toInt64() * 1000}, {"unit", row["bonus_amount"]}}));
    return Value::record();
}

Value endBoost(Asked& asked) {
    asked.records.setNote(asked.player, "boost", {});
    return Value::record();
}

Value adReward(Asked& asked) {
    const Value table = asked.content.sheet("IncentiveAdPrizeTable")[asked.text("incentiveAdPrizeTableUID")];
    const Value tier = asked.content.sheet("IncentiveAdPrizeTableTier")[draw(asked, table["rewardTiers"])];
    const std::string reward = draw(asked, tier["rewards"]);
    credit(asked, asked.player, Value::list({reward}));
    return Value::record({{"incentiveAdReward", reward}});
}

Value highScores(Asked& asked) {
    Value scores = Value::list();
    for (const std::string& friendId : base::split(asked.text("friendIds"), ","))
        if (const Value score = asked.records.value(friendId, "ps_highs"); !score.isNone())
            scores.push(Value::record({{"key", friendId}, {"value", score}}));
    return Value::record({{"highscores", scores}});
}

// Bought staff and accepted requests are values of the player; nobody else fills a gate here.
Value staffing(Asked&) { return Value::record({{"full", Value::list()}, {"pending", Value::list()}}); }

// Gifts from people who don't know each other. One comes for each that the player asks for: it is pending until its time, and then
// waits for an answer. The note has the shape in which logins tell of them.
constexpr const char* strangerGifts = "strangerGiftingMessages";

Value askStrangers(Asked& asked) {
    constexpr int gift = 1, wait = 600;
    static const Value names = Value::list({"Mia", "Leo", "Noor", "Sam", "Ida"});
    const std::string name = names[static_cast<std::size_t>(asked.random.next() * static_cast<double>(names.size()))].text();
    const std::string id = base::hexEncode(base::secureRandomBytes(8));
    const Value person = Value::record({{"first_name", name}, {"name", name}, {"user_id", id}});
    const Value request = Value::record({{"requestID", id},
                                         {"requestTypeSpecificID", asked.arguments["giftUid"]},
                                         {"type", gift},
                                         {"timestamp", asked.seconds() + wait},
                                         {"sender", Value::record({{"mSNJsonMap", Value::record({{"SN_FACEBOOK", person}})}})}});
    Value gifts = asked.records.note(asked.player, strangerGifts);
    if (gifts.isNone()) gifts = Value::record({{"currentRequests", Value::record()}, {"pendingRequests", Value::record()}});
    gifts.mutableEntries()["pendingRequests"].set(id, request);
    asked.records.setNote(asked.player, strangerGifts, gifts);
    asked.records.credit(asked.player, "strangerRequestCount", 1);
    asked.records.post(asked.player, "strangerGiftingMessagesDelta",
                       Value::record({{"pendingRequests", Value::record({{"add", request}})}}));
    return Value::record();
}

Value awardGift(Asked& asked) {
    const std::string id = asked.text("requestId");
    Value gifts = asked.records.note(asked.player, strangerGifts);
    const Value request = gifts["pendingRequests"][id];
    if (request.isNone()) return Value::record();
    gifts.mutableEntries()["pendingRequests"].erase(id);
    gifts.mutableEntries()["currentRequests"].set(id, request);
    asked.records.setNote(asked.player, strangerGifts, gifts);
    asked.records.post(asked.player, "strangerGiftingMessagesDelta",
                       Value::record({{"pendingRequests", Value::record({{"remove", Value::record({{"requestId", id}})}})},
                                      {"currentRequests", Value::record({{"add", request}})}}));
    return Value::record();
}

// The game has credited what was accepted. Without an id it is about all of them.
Value answerGift(Asked& asked) {
    Value gifts = asked.records.note(asked.player, strangerGifts);
    if (gifts.isNone()) return Value::record();
    Value& current = gifts.mutableEntries()["currentRequests"];
    if (asked.arguments.has("requestId"))
        current.erase(asked.text("requestId"));
    else
        current = Value::record();
    asked.records.setNote(asked.player, strangerGifts, gifts);
    return Value::record();
}

// Leaderboards: a note for each board, from player to score.
Value addScore(Asked& asked) {
    const std::string board = "leaderboard " + asked.text("leaderboardId");
    Value scores = asked.records.note("", board);
    scores.set(asked.player, base::toInt64(scores[asked.player].number() + std::max(asked.arguments["amount"].number(), 0.0)));
    asked.records.setNote("", board, scores);
    asked.records.setNote(asked.player, "last leaderboard", asked.arguments["leaderboardId"]);
    return Value::record();
}

// The player hears once how it went, when the board has ended.
Value lastBoard(Asked& asked) {
    const Value board = asked.records.note(asked.player, "last leaderboard");
    const auto end = base::getUTCTime(asked.content.sheet("Leaderboard")[board.text()]["end_date_time"].text());
    if (!end || *end > asked.now) return {};
    asked.records.setNote(asked.player, "last leaderboard", {});
    return board;
}

Value score(Asked& asked) { return asked.records.note("", "leaderboard " + asked.text("leaderboardId"))[asked.player].toInt64(); }

Value topPlayers(Asked& asked) {
    constexpr std::size_t places = 10;
    const Value scores = asked.records.note("", "leaderboard " + asked.text("leaderboardId"));
    std::vector<std::pair<std::string, Value>> order(scores.entries().begin(), scores.entries().end());
    std::stable_sort(order.begin(), order.end(), [](const auto& a, const auto& b) { return a.second.toInt64() > b.second.toInt64(); });
    Value top = Value::list();
    for (std::size_t i = 0; i < std::min(order.size(), places); ++i)
        top.push(Value::record({{"_id", order[i].first}, {"rank", i + 1}, {"value", order[i].second}}));
    return top;
}

// Invite codes: one for each player and offer.
Value makeCode(Asked& asked) {
    const std::string offer = asked.text("redeemUid");
    Value codes = asked.records.note(asked.player, "codes");
    if (!codes.has(offer)) {
        std::string code;
        for (const char byte : base::secureRandomBytes(12)) code += "ABCDEFGHJKLMNPQRSTUVWXYZ23456789"[byte & 31];
        codes.set(offer, code);
        asked.records.setNote(asked.player, "codes", codes);
        asked.records.setNote("", "code " + code, Value::record({{"owner", asked.player}, {"offer", offer}, {"claimed", Value::record()}}));
    }
    return Value::record({{"_id", codes[offer]}});
}

Value claimCode(Asked& asked) {
    constexpr int unknown = 6000, again = 6006, own = 6007;
    const std::string code = asked.text("redeemCode");
    Value note = asked.records.note("", "code " + code);
    if (note.isNone()) throw Refusal(unknown, "There is no such code.");
    if (note["owner"].text() == asked.player) throw Refusal(own, "This is the player's own code.");
    if (note["claimed"].has(asked.player)) throw Refusal(again, "The player has claimed this code before.");
    const Value offer = asked.content.sheet("Redeem")[note["offer"].text()];
    const auto claim = [&](const std::string& player, const Value& rewards) {
        credit(asked, player, rewards);
        return Value::record({{"senderId", note["owner"]},
                              {"receiverId", asked.player},
                              {"scalar", rewards[0]},
                              {"type", note["offer"]},
                              {"timestamp", asked.seconds()},
                              {"redeemCode", code}});
    };
    asked.records.post(note["owner"].text(), "codeRedeemChannel", claim(note["owner"].text(), offer["sender_rewards"]));
    note.mutableEntries()["claimed"].set(asked.player, asked.seconds());
    asked.records.setNote("", "code " + code, note);
    return claim(asked.player, offer["receiver_rewards"]);
}

// The gacha machine: so many turns a day as the content has, each with a reward that is drawn here.
Value gachaState(Asked& asked) {
    const std::int64_t day = asked.seconds() / 86400;
    const Value played = asked.records.note(asked.player, "gacha");
    const std::int64_t turn = played["day"].toInt64() == day ? played["turn"].toInt64() : 0;
    const Value turns = asked.content.sheet("GachaTurn");
    const bool left = turn < static_cast<std::int64_t>(turns.size());
    return Value::record({{"popupToBeShown", turn == 0 && left},
                          {"remainingTimeToReset", (day + 1) * 86400 - asked.seconds()},
                          {"turnUID", left ? Value(turns.entries().at(static_cast<std::size_t>(turn)).first) : Value()},
                          {"turnNumber", turn}});
}

Value gachaTurn(Asked& asked) { return Value::record({{"gachaTurn", gachaState(asked)}}); }

Value gachaReward(Asked& asked) {
    static const Value rewards = Value::list({"40|5*ps_supplies", "30|50*ps_softCash", "20|150*ps_softCash", "10|3*ps_hardCash"});
    const Value state = gachaState(asked);
    if (state["turnUID"].isNone() || state["turnNumber"] != asked.arguments["turnNumber"])
        throw Refusal(refusedStatus, "It is not this turn's time.");
    asked.records.setNote(asked.player, "gacha",
                          Value::record({{"day", asked.seconds() / 86400}, {"turn", state["turnNumber"].toInt64() + 1}}));
    const Reward reward(draw(asked, rewards));
    asked.credit(asked.player, reward.key, reward.amount);
    Value result = gachaState(asked);
    result.set("rewardsValue", reward.amount).set("key", reward.key);
    return Value::record({{"gachaRewards", result}});
}

Value startLevel(Asked& asked) {
    asked.records.setNote(asked.player, "level", asked.arguments["level"]);
    return Value::record();
}

// Who wins a level may find something there. What is missing turns up before there are two of anything.
Value endLevel(Asked& asked) {
    if (asked.arguments["stars"].toInt64() <= 0) return Value::record();
    const Value level = asked.records.note(asked.player, "level");
    for (const auto& [uid, row] : asked.content.sheet("Collections").entries()) {
        const Value::List& levels = row["levels"].items();
        if (!base::has(levels, level) || asked.random.next() >= row["drop_rate"].number()) continue;
        const std::vector<std::string> held = base::split(asked.records.value(asked.player, uid).text(), "|");  // a status, and the amounts
        std::vector<std::size_t> missing, all;
        for (std::size_t item = 0; item < row["items"].size(); ++item) {
            all.push_back(item);
            if (item + 1 >= held.size() || base::parseInt(held[item + 1]) < 1) missing.push_back(item);
        }
        if (all.empty()) continue;
        const auto item = static_cast<std::int64_t>(asked.random.randomElement(missing.empty() ? all : missing));
        asked.records.post(asked.player, "finds", Value::record({{"collection", uid}, {"item", item}}));
    }
    return Value::record();
}

constexpr Command commands[] = {
    {"auth.preauth.getServerTime", serverTime, "", From::anybody},
    {"auth.preauth.registerPlayerAndGetAuthToken", registerPlayer, "", From::anybody},
    {"auth.preauth.getPlayerSecret", playerSecret, "", From::anybody},
    {"auth.getAuthToken", authToken, "", From::anybody},
    {"player.mobile.facebookInit", joinAccounts, "", From::anybody},
    {"player.login", login},
    {"player.content.get", content},
    {"player.content.get.mobile", content},

    // Values
    {"player.getScalars", scalars},
    {"player.setString", setString},
    {"player.setStrings", setStrings},

    // Levels, energy and the map
    {"player.startLevel", startLevel},
    {"player.makeProduct", done, "chainCount"},
    {"player.throwAway", done},
    {"player.endLevel", endLevel, "stars softCashEarned"},
    {"player.skipLevel", done},
    {"player.level.setUnlockStatus", done, "unlockStatus"},
    {"player.updateSupplies", done, "supplies"},
    {"player.activateLocation", activateLocation},
    {"player.unlockLocation", done},
    {"player.payToll", done, "subStarTokens"},
    {"player.startTimeGate", done},
    {"player.endTimeGate", done},
    {"player.completeGoal", done, "rewardAmount"},
    {"player.setActiveGrindableGoal", done},
    {"player.trackGrindableGoal", done},  // its amount is below 0 where the goal is to spend
    {"player.completeGrindableGoal", done},
    {"player.collectGrindableGoal", done},
    {"player.startTutorialSeq", done},
    {"player.endTutorialSeq", done},
    {"player.startTutorialStep", done},
    {"player.endTutorialStep", done},

    // Purchases, power-ups and boosts
    {"player.purchaseScalar", done, "addAmount subAmount"},
    {"player.purchasePowerup", done},
    {"player.activatePowerup", done},
    {"player.purchaseUpgrade", done},
    {"player.activateBoost", startBoost},
    {"player.endTimeEnergyRegenBoost", endBoost},
    {"player.useBoost", done},
    {"player.togglePowerUp", done},
    {"player.buyLastChance", done, "subHardCash"},
    {"player.receiveGift", done},
    {"player.rewardVobi", done, "rewardAmount"},
    {"player.incentiveAds.reward", adReward},
    {"player.money.spent", moneySpent},
    {"player.moneyReceipt.verify", verifyReceipt},
    {"player.gachaMachine.turn.get", gachaTurn},
    {"player.gachaMachine.rewards.get", gachaReward, "value"},

    // Staffing, gifts and friends
    {"player.getStaffing", staffing},
    {"player.buyStaffing", done, "subHardCash"},
    {"player.staffing.sendRequests", done},
    {"player.staffing.acceptRequest", done},
    {"player.staffing.ignoreRequest", done},
    {"klv.player.event.notify", done},
    {"player.neighbors.getHighScores", highScores},
    {"player.mobile.giftRequest", askStrangers},
    {"player.mobile.acceptAndSendAllRequests", answerGift},
    {"player.mobile.acceptGiftOrRequest", answerGift},
    {"player.mobile.declineGiftOrRequest", answerGift},
    {"player.mobile.awardPendingRequest", awardGift},
    {"player.mobile.facebookDesync", done},
    {"player.redeem.create", makeCode},
    {"player.redeem.claim", claimCode},
    {"leaderboard.increment.user.score", addScore, "amount"},
    {"leaderboard.get.top.ranked.user", topPlayers},
    {"leaderboard.score", score},
    {"leaderboard.winners", topPlayers},
    {"leaderboard.get.last.participated", lastBoard},
    {"leaderboard.rewards", none},  // nobody has decided what there is to win

    // Everything else
    {"player.tos.respond", answerTerms},
    {"player.notifications.get", done},
    {"player.multipurpose.display", done},
    {"notifications.registerDeviceToken", done},
    {"test.player.init", done},  // a restart of the game sends it too: it must not cost anybody their progress
    {"test.player.content.reset", done},
    {"test.player.content.patches.add", done},
};

}  // namespace

const Command* findCommand(std::string_view name) {
    const auto found = std::find_if(std::begin(commands), std::end(commands), [&](const Command& command) { return command.name == name; });
    return found == std::end(commands) ? nullptr : &*found;
}

}  // namespace localserver
