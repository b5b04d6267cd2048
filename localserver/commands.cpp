#include "localserver/commands.h"

#include <algorithm>
#include <iterator>
#include <set>

#include "base/encoding.h"
#include "base/has.h"
#include "base/numbers.h"
#include "base/text.h"
#include "localserver/network.h"
#include "localserver/world.h"

namespace localserver {
namespace {

using base::Value;
using From = Command::From;

// The game has done it already, and the values that come with the commands say how it went.
Value done(Asked&) { return Value::record(); }

std::string upper(std::string text) {  // a to z only
    for (char& letter : text)
        if (letter >= 'a' && letter <= 'z') letter = static_cast<char>(letter - 'a' + 'A');
    return text;
}

Value content(Asked& asked) {
    Value patches = Value::list();
    for (const std::string& file : asked.content.patches) patches.push(file);
    return Value::record(
        {{"appCode", "zestoria"}, {"environment", "dev"}, {"manifestVersion", 0}, {"patches", patches}, {"cdnRoots", Value::record()}});
}

Value setString(Asked& asked) {
    const Value& value = asked.arguments["value"];
    if (!value.isNumber() && !value.isText()) throw std::runtime_error("This is neither a number nor a text.");
    asked.device.tell(asked.text("scalar"), value);
    return Value::record();
}

// Many values as a text: a='1' b='x y'. Nothing in it is escaped, so a value ends where the next pair or the text's end follows its quote.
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
        asked.device.tell(text.substr(from, value - 2 - from), text.substr(value, end - value));
        from = end + 2;
    }
    return Value::record();
}

Value answerTerms(Asked& asked) {
    asked.records.keep(asked.player, "TOSAccepted", asked.arguments["accepted"].truthy() ? 1 : 0);
    return Value::record();
}

Value keepDeviceToken(Asked& asked) {  // the game brings it again when it has changed
    asked.records.keep(asked.player, "devicePushToken", asked.text("deviceToken"));
    return Value::record();
}

Value setUnlockStatus(Asked& asked) {
    const std::string gate = asked.text("levelUID");
    Value reached = asked.records.note(asked.player, gatesReached);
    if (asked.content.sheet("StaffGates").has(gate) && !reached.has(gate))
        asked.records.setNote(asked.player, gatesReached, reached.set(gate, asked.seconds()));
    return Value::record();
}

Value activateLocation(Asked& asked) {  // the game only reads this value
    asked.records.keep(asked.player, "current_special_location", asked.text("locationName"));
    return Value::record();
}

Value scalars(Asked& asked) { return asked.records.values(asked.player); }

Value highScores(Asked& asked) {
    const std::vector<std::string> ids = eachOnce(base::split(asked.text("friendIds"), ","));
    Value scores = Value::list();
    const auto add = [&](const std::string& id, const Value& score) { scores.push(Value::record({{"key", id}, {"value", score}})); };
    for (const std::string& id : ids)
        if (const Value score = asked.records.value(id, "ps_highs"); !score.isNone()) add(id, score);
    for (const Friend& person : friendsWhoPlay(asked))
        if (base::has(ids, person.id)) add(person.id, highScoresOf(asked, person));
    return Value::record({{"highscores", scores}});
}

// Who has come to help at the player's gates. Hired cooks are values of the game.
Value staffing(Asked& asked) {
    const Value gates = asked.content.sheet("StaffGates");
    Value full = Value::list(), pending = Value::list();
    for (const auto& [gate, helpers] : asked.records.note(asked.player, "helpers").entries())
        (static_cast<std::int64_t>(helpers.size()) >= gates[gate]["staff_count"].toInt64() ? full : pending)
            .push(Value::record({{"_id", gate}, {"staff", helpers}}));
    return Value::record({{"full", full}, {"pending", pending}});
}

// Gifts from people who don't know each other. One comes for each that the player asks for: it is pending until its time, and then
// waits for an answer. The note has the shape in which logins tell of them.
constexpr const char* strangerGifts = "strangerGiftingMessages";

// Somebody whose face the content has, under his name, or else one of the world's strangers.
Value drawStranger(Asked& asked) {
    std::vector<std::string> names;
    for (const auto& [uid, row] : asked.content.sheet("StrangerGifting").entries()) names.push_back(uid);
    const bool known = !names.empty();
    for (const Value& stranger : asked.content.world()["strangers"].items())
        if (!known) names.push_back(stranger["first_name"].text());
    const std::string name = names.empty() ? "Mia" : asked.random.randomElement(names);
    return Value::record({{"first_name", upper(name.substr(0, 1)) + name.substr(1)}, {"name", name}});
}

// The server counts them by itself: the game tells its values also when they are of yesterday.
constexpr const char* askedStrangers = "asked strangers";

Value askStrangers(Asked& asked) {
    constexpr int gift = 1, wait = 600;
    const std::int64_t most = asked.content.sheet("Constants")["c_stranger_gifting_gift_request_sent_limit"]["value"].toInt64();
    const std::int64_t before = strangerRequestsToday(asked);
    if (before >= most) throw Refusal(warningStatus, "The player has asked often enough today.");
    const std::string id = base::hexEncode(base::secureRandomBytes(8));
    const Value person = drawStranger(asked).set("user_id", id);
    const Value request = Value::record({{"requestID", id},
                                         {"requestTypeSpecificID", asked.arguments["giftUid"]},
                                         {"type", gift},
                                         {"timestamp", asked.seconds() + wait},
                                         {"sender", Value::record({{"mSNJsonMap", Value::record({{"SN_FACEBOOK", person}})}})}});
    Value gifts = asked.records.note(asked.player, strangerGifts);
    if (gifts.isNone()) gifts = Value::record({{"currentRequests", Value::record()}, {"pendingRequests", Value::record()}});
    gifts.mutableEntries()["pendingRequests"].set(id, request);
    asked.records.setNote(asked.player, strangerGifts, gifts);
    asked.records.setNote(asked.player, askedStrangers, Value::record({{"day", asked.now / day}, {"count", before + 1}}));
    asked.records.post(asked.player, "strangerGiftingMessagesDelta",
                       Value::record({{"pendingRequests", Value::record({{"add", request}})}}));
    return Value::record({{"strangerRequestCount", before + 1}});
}

// The game's clock may run a little ahead.
Value awardGift(Asked& asked) {
    constexpr std::int64_t tolerance = 60;
    const std::string id = asked.text("requestId");
    Value gifts = asked.records.note(asked.player, strangerGifts);
    const Value request = gifts["pendingRequests"][id];
    if (request.isNone() || request["timestamp"].toInt64() > asked.seconds() + tolerance) return Value::record();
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

// Invite codes: one for each player and offer.
Value makeCode(Asked& asked) {
    const std::string offer = asked.text("redeemUid");
    if (asked.content.sheet("Redeem")[offer].isNone()) throw Refusal(warningStatus, "There is no such offer.");
    Value codes = asked.records.note(asked.player, "codes");
    if (!codes.has(offer)) {
        std::string code;
        for (const char byte : base::secureRandomBytes(12)) code += "ABCDEFGHJKLMNPQRSTUVWXYZ23456789"[byte & 31];
        codes.set(offer, code);
        asked.records.setNote(asked.player, "codes", codes);
        asked.records.setNote(
            "", "code " + code,
            Value::record({{"owner", asked.player}, {"offer", offer}, {"made", asked.seconds()}, {"claimed", Value::record()}}));
    }
    return Value::record({{"_id", codes[offer]}});
}

// Whoever types a code may write it small, and with blanks.
Value claimCode(Asked& asked) {
    constexpr int unknown = 6000, full = 6005, again = 6006, own = 6007, late = 6008;
    const std::string code = upper(base::replaceAll(asked.text("redeemCode"), " ", ""));
    Value note = asked.records.note("", "code " + code), claims = asked.records.note(asked.player, "claims");
    if (note.isNone()) throw Refusal(unknown, "There is no such code.");
    const std::string uid = note["offer"].text();
    const Value offer = asked.content.sheet("Redeem")[uid];
    const auto reached = [&](const char* limit, std::int64_t count) {
        return offer[limit].toInt64() > 0 && count >= offer[limit].toInt64();
    };
    if (note["owner"].text() == asked.player) throw Refusal(own, "This is the player's own code.");
    if (note["claimed"].has(asked.player)) throw Refusal(again, "The player has claimed this code before.");
    if (reached("claim_expiry", (asked.now / 1000 - note["made"].toInt64()) * 1000 / day)) throw Refusal(late, "The code is too old.");
    if (reached("codeClaimLimit", static_cast<std::int64_t>(note["claimed"].size())) || reached("uid_claim_limit", claims[uid].toInt64()))
        throw Refusal(full, "The code, or the player, has been here often enough.");
    const auto claim = [&](const Value& rewards) {
        return Value::record({{"senderId", note["owner"]},
                              {"receiverId", asked.player},
                              {"scalar", rewards[0]},
                              {"type", uid},
                              {"timestamp", asked.seconds()},
                              {"redeemCode", code}});
    };
    if (const Value& rewards = offer["sender_rewards"]; !reached("senderRewardsLimit", static_cast<std::int64_t>(note["claimed"].size())))
        asked.records.post(note["owner"].text(), "codeRedeemChannel", claim(rewards), sumOf(rewards));
    note.mutableEntries()["claimed"].set(asked.player, asked.seconds());
    asked.records.setNote("", "code " + code, note);
    asked.records.setNote(asked.player, "claims", claims.set(uid, claims[uid].toInt64() + 1));
    asked.credit(sumOf(offer["receiver_rewards"]));
    return claim(offer["receiver_rewards"]);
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
    asked.records.setNote(asked.player, "level", {});  // who asks again draws nothing else
    return Value::record();
}

// A new day may have begun while the game was open.
Value news(Asked& asked) { return Value::record({{"strangerRequestCount", strangerRequestsToday(asked)}}); }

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
    {"player.level.setUnlockStatus", setUnlockStatus, "unlockStatus"},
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
    {"player.staffing.sendRequests", sendStaffingRequests},
    {"player.staffing.acceptRequest", acceptStaffingRequest},
    {"player.staffing.ignoreRequest", ignoreStaffingRequest},
    {"klv.player.event.notify", done},
    {"player.neighbors.getHighScores", highScores},
    {"player.mobile.giftRequest", askStrangers},
    {"player.mobile.acceptAndSendAllRequests", answerGift},
    {"player.mobile.acceptGiftOrRequest", answerGift},
    {"player.mobile.declineGiftOrRequest", answerGift},
    {"player.mobile.awardPendingRequest", awardGift},
    {"player.mobile.facebookDesync", leaveNetwork},
    {"player.redeem.create", makeCode},
    {"player.redeem.claim", claimCode},
    {"leaderboard.increment.user.score", addScore, "amount"},
    {"leaderboard.get.top.ranked.user", topPlayers},
    {"leaderboard.score", score},
    {"leaderboard.winners", winners},
    {"leaderboard.get.last.participated", lastBoard},
    {"leaderboard.rewards", takePrize},

    // What plays the world around a phone
    {"network.login", networkLogin, "", From::world},
    {"network.join", networkJoin, "", From::world},
    {"network.friends", networkFriends, "", From::world},
    {"network.requests", networkRequests, "", From::world},
    {"network.reply", networkReply, "", From::world},
    {"network.guests", networkGuests, "", From::world},
    {"store.sell", storeSell, "", From::world},

    // What a site does for its players
    {"page.login", pageLogin, "", From::site},
    {"page.sell", pageSell, "", From::site},
    {"network.send", networkSend, "", From::site},

    // Everything else
    {"player.tos.respond", answerTerms},
    {"player.notifications.get", news},
    {"player.multipurpose.display", done},
    {"notifications.registerDeviceToken", keepDeviceToken},
    {"test.player.init", beginAnew, "", From::tester},
    {"test.player.content.reset", done},
    {"test.player.content.patches.add", done},
};

}  // namespace

std::int64_t strangerRequestsToday(const Asked& asked) {
    const Value known = asked.records.note(asked.player, askedStrangers);
    return known["day"] == asked.now / day ? known["count"].toInt64() : 0;
}

void takeCodesAlong(Records& records, const std::string& from, const std::string& to) {
    const Value codes = records.note(from, "codes");
    for (const auto& [offer, code] : codes.entries()) {
        const std::string name = "code " + code.text();
        records.setNote("", name, records.note("", name).copy().set("owner", to));
    }
    records.setNote(to, "codes", codes);
    records.setNote(from, "codes", {});
    records.setNote(to, "claims", records.note(from, "claims"));
}

Reward::Reward(std::string_view item) {
    const std::vector<std::string> parts = base::split(item, "*");
    if (parts.size() != 2 || base::parseInt(parts[0]) <= 0) throw std::runtime_error("This is no reward: " + std::string(item));
    amount = base::parseInt(parts[0]);
    key = parts[1];
}

Value sumOf(const Value& rewards) {
    Value sum = Value::record();
    for (const Value& item : rewards.items()) {
        const Reward reward(item.text());
        sum.set(reward.key, sum[reward.key].toInt64() + reward.amount);
    }
    return sum;
}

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

std::vector<std::string> eachOnce(const std::vector<std::string>& names) {
    std::set<std::string> known;
    std::vector<std::string> once;
    std::ranges::copy_if(names, std::back_inserter(once), [&](const std::string& name) { return known.insert(name).second; });
    return once;
}

const Command* findCommand(std::string_view name) {
    const auto found = std::find_if(std::begin(commands), std::end(commands), [&](const Command& command) { return command.name == name; });
    return found == std::end(commands) ? nullptr : &*found;
}

}  // namespace localserver
