#include <algorithm>

#include "base/encoding.h"
#include "base/has.h"
#include "base/numbers.h"
#include "base/text.h"
#include "localserver/commands.h"
#include "localserver/network.h"
#include "localserver/world.h"

namespace localserver {
namespace {

// A token is the Base64 text of a signature, a dot, and the JSON that was signed with the player's secret.
void checkToken(const Asked& asked, const std::string& player, const std::string& secret) {
    const std::string token = base::base64Decode(asked.text("requestToken")).value_or("");
    const std::size_t dot = token.find('.');
    const std::string signature = token.substr(0, dot), signedText = dot == std::string::npos ? "" : token.substr(dot + 1);
    const std::string expected = base::hexEncode(base::hmacSha256(secret, signedText));
    if (secret.empty() || !base::isSameSecret(signature, expected))
        throw Refusal(mismatchStatus, "The request token is not signed by this player.");
    const base::Value claim = base::parseJson(signedText);
    if (claim["userId"].text() != player || claim["expires"].toInt64() <= asked.now)
        throw Refusal(mismatchStatus, "The request token is for somebody else or too old.");
}

// What a new player owns.
base::Value starterValues(const Asked& asked) {
    base::Value values =
        base::Value::record({{"highest_level", "1"}, {"ps_supplies", "70"}, {"ps_supplies_update", base::numberToText(asked.seconds())}});
    constexpr const char* open = "2";
    const std::string first = asked.content.sheet("Constants")["c_first_level"]["value"].text();
    if (!first.empty()) values.set("curr_lev", first).set("max_lev", first).set(first, open);
    return values;
}

}  // namespace

base::Value serverTime(Asked& asked) { return base::numberToText(asked.seconds()); }

base::Value registerPlayer(Asked& asked) {
    const std::string player = asked.text("playerId"), secret = asked.text("secret");
    if (player.empty()) throw Refusal(mismatchStatus, "A player needs an id.");
    checkToken(asked, player, secret);
    const bool isFree = asked.records.secretOf(player).empty();
    if (isFree && !isDevicesOwn(player) && !isSigned(asked.records, player, asked.text("proof"), asked.now))
        throw Refusal(mismatchStatus, "No network knows that this is the player's account.");
    if (isFree && !asked.records.hasRoomFor(player, asked.seconds())) throw Refusal(refusedStatus, "There is no room for new guests.");
    if (asked.records.add(player, secret)) {
        for (const auto& [key, value] : starterValues(asked).entries()) asked.records.keep(player, key, value);
        asked.records.setNote(player, "device", asked.text("deviceId"));
        asked.records.setNote(player, Records::arrival, asked.seconds());
    } else if (asked.records.secretOf(player) != secret) {  // the same one again: the first answer was lost
        throw Refusal(mismatchStatus, "This player is registered with another secret.");
    }
    return asked.records.keyOf(player);
}

base::Value authToken(Asked& asked) {
    const std::string player = asked.text("playerId");
    checkToken(asked, player, asked.records.secretOf(player));
    return asked.records.keyOf(player);
}

// For a phone on which somebody has signed in to a social account: at first the network says so, later the account itself does.
base::Value playerSecret(Asked& asked) {
    const std::string account = asked.text("playerId"), secret = asked.records.secretOf(account);
    if (playsElsewhere(asked, account)) throw Refusal(mismatchStatus, "This account belongs to another player.");
    if (isDevicesOwn(account) || !isSigned(asked.records, account, asked.text("proof"), asked.now)) checkToken(asked, account, secret);
    return secret;
}

// ---- Somebody plays on as an account, on a device that has a player of its own, who is called like the device

namespace {

// The content promises something for connecting, so many times. This value of the game counts how often the player has had it.
constexpr const char* bonusesPaid = "ps_facebook_connect_bonus_claim";

void setBonusesPaid(Asked& asked, const std::string& player, std::int64_t count) {
    asked.records.credit(player, bonusesPaid, count - asked.records.value(player, bonusesPaid).toInt64());
}

void payConnectBonus(Asked& asked) {
    const base::Value constants = asked.content.sheet("Constants");
    const auto constant = [&](const std::string& name) { return constants["c_facebook_connect_bonus_" + name]["value"]; };
    if (asked.records.value(asked.player, bonusesPaid).toInt64() >= constant("max_claim").toInt64()) return;
    asked.records.credit(asked.player, bonusesPaid, 1);
    asked.records.credit(asked.player, constant("reward").text(), constant("amount").toInt64());
}

// Both players know which devices play as this account: whoever logs out again is asked whether to come back.
void rememberDevice(Asked& asked, const std::string& device) {
    constexpr const char* synced = "syncedMobileDevices";
    std::vector<std::string> devices = base::split(asked.records.value(asked.player, synced).text(), ",");
    if (!base::has(devices, device)) devices.push_back(device);
    for (const std::string& player : {asked.player, device}) asked.records.keep(player, synced, base::join(devices, ","));
}

// Notes: whether an account is connected at present; of a device's player, who has taken his progress, and which accounts are other people.
constexpr const char *connected = "connected", *heir = "heir", *strangers = "strangers";

// What becomes of a device's progress when somebody plays there as an account.
enum class Progress {
    stays,            // there: the account has its own
    moves,            // to a fresh account
    joins,            // the account's: of each value the larger one counts
    isSomebodyElses,  // the player has said so
    isUnclear,        // it is ahead of the account's. That may be the same person, or anybody else: the player has to say so
};

Progress progressOf(Asked& asked, const std::string& devicesOwn, bool bySite) {
    const std::string& account = asked.player;
    const auto level = [&](const std::string& player) { return asked.records.value(player, "highest_level").toInt64(); };
    // Of the accounts that a site names in the same browser only the first one gets anything.
    if (devicesOwn == account || (bySite && asked.records.note(devicesOwn, heir).truthy())) return Progress::stays;
    if (!asked.records.hasPlayed(account)) return asked.records.note(account, connected).isNone() ? Progress::moves : Progress::stays;
    if (level(devicesOwn) <= level(account)) return Progress::stays;
    if (const base::Value& isOwn = asked.arguments["isOwn"]; !isOwn.isNone())
        return isOwn.truthy() ? Progress::joins : Progress::isSomebodyElses;
    return asked.records.note(devicesOwn, strangers).has(account) ? Progress::isSomebodyElses : Progress::isUnclear;
}

}  // namespace

// The device's player goes on as the account. All of this counts once, though the game asks again at each start, and when an answer was
// lost.
base::Value joinAccounts(Asked& asked) {
    const std::string devicesOwn = asked.text("playerId"), secret = asked.records.secretOf(devicesOwn);
    if (asked.player.empty() || isDevicesOwn(asked.player)) throw Refusal(mismatchStatus, "No account has this key.");
    const bool knowsDevice = !secret.empty();  // this server may be a new one, or have lost its players
    if (knowsDevice) checkToken(asked, devicesOwn, secret);
    const bool bySite = asked.arguments["bySite"].truthy();
    const Progress progress = knowsDevice ? progressOf(asked, devicesOwn, bySite) : Progress::stays;
    const std::int64_t paidToDevice = asked.records.value(devicesOwn, bonusesPaid).toInt64();
    const bool isFirstTime = !asked.records.note(asked.player, connected).truthy();

    switch (progress) {
        case Progress::isUnclear:
            return base::Value::record({{"isAhead", true}});
        case Progress::isSomebodyElses:
            asked.records.setNote(devicesOwn, strangers, asked.records.note(devicesOwn, strangers).set(asked.player, true));
            return base::Value::record();  // whoever has played here may still come
        case Progress::joins:
            asked.device.takeAlong(devicesOwn, asked.now);
            if (!bySite) setBonusesPaid(asked, asked.player, paidToDevice);  // what this device has promised comes, too
            break;
        case Progress::moves:
            asked.records.copyProgress(devicesOwn, asked.player);
            takeScoresAlong(asked.records, devicesOwn, asked.player);
            takeCodesAlong(asked.records, devicesOwn, asked.player);
            setBonusesPaid(asked, asked.player, 0);  // whoever played here before may have had it
            break;
        case Progress::stays:
            break;
    }
    if (!bySite && (isFirstTime || progress == Progress::joins)) payConnectBonus(asked);
    asked.records.setNote(asked.player, connected, true);
    if (!knowsDevice) return base::Value::record();

    const bool hasMoved = progress == Progress::moves && asked.records.hasPlayed(devicesOwn);
    if (bySite && (hasMoved || progress == Progress::joins)) asked.records.setNote(devicesOwn, heir, asked.player);
    setBonusesPaid(asked, devicesOwn, asked.records.value(asked.player, bonusesPaid).toInt64());  // nobody is promised it twice
    rememberDevice(asked, devicesOwn);
    return base::Value::record();
}

// The console's "reset": the same player, as on the first day.
base::Value beginAnew(Asked& asked) {
    if (!asked.arguments["createPlayer"].truthy()) return base::Value::record();
    asked.records.forget(asked.player);
    for (const auto& [key, value] : starterValues(asked).entries()) asked.records.keep(asked.player, key, value);
    return base::Value::record();
}

base::Value leaveNetwork(Asked& asked) {
    asked.records.setNote(asked.player, connected, false);
    return base::Value::record();
}

base::Value login(Asked& asked) {
    const std::int64_t now = asked.seconds(), today = now / 86400;
    const base::Value before = asked.records.note(asked.player, "session");
    const std::int64_t lastDay = before["lastLoginTime"].toInt64() / 86400, days = before["consecutiveLiveDays"].toInt64();
    const base::Value session = base::Value::record({
        {"lastLoginTime", now},
        {"loginsForToday", lastDay == today ? before["loginsForToday"].toInt64() + 1 : 1},
        {"lastCommandTime", asked.records.note(asked.player, "lastCommandTime").toInt64()},
        {"sessionId", std::max(before["sessionId"].toInt64(), asked.records.value(asked.player, "messages_heard").toInt64()) + 1},
        {"keepAliveTime", now},
        {"consecutiveLiveDays", lastDay == today       ? days
                                : lastDay == today - 1 ? days + 1
                                                       : 1},
        {"lastChange", asked.records.meet(asked.player, asked.device.id)},
    });
    if (lastDay != today) asked.records.forgetAnswers(asked.player, asked.now);
    asked.records.setNote(asked.player, "session", session);
    asked.records.setNote(asked.player, "device", asked.device.id);
    // Whoever has signed out and comes back is asked again whose progress this is: he may have meant the other answer.
    if (asked.player == asked.device.id) asked.records.setNote(asked.player, strangers, {});
    base::Value scalars = asked.records.values(asked.player);
    // What is left of a boost that has ended while nobody played is less than nothing: the energy of that time counts, too.
    if (const base::Value boost = asked.records.note(asked.player, "boost"); boost.has("ends"))
        scalars.set("pu_energy_regen_remainingTime", boost["ends"].toInt64() - asked.now)
            .set("pu_energy_regen_duration", boost["unit"])
            .set("pu_energy_regen_last_purchased_item", boost["uid"]);
    constexpr std::int64_t sunday = 3;  // the first day of all was a Thursday
    const bool bringsPaper = today % 7 == sunday && lastDay != today;
    scalars.set("news_paper_auto_display", std::to_string(today) + (bringsPaper ? ":0" : ":2"));
    // The game counts a gate's time from when the player has first seen its window. Here nobody waits longer than from his arrival.
    for (const auto& [gate, arrival] : asked.records.note(asked.player, gatesReached).entries())
        if (arrival.toInt64() + asked.content.sheet("StaffGates")[gate]["timer"].toInt64() * 3600 <= now)
            scalars.set(gate + "_timeGateComplete", 1);
    if (const base::Value bundles = asked.records.note(asked.player, boughtBundles); !bundles.isNone()) scalars.set(boughtBundles, bundles);
    const base::Value purchases = asked.records.note(asked.player, "purchases");
    return base::Value::record({
        {"scalars", scalars},
        {"lastPurchase", purchases.size() > 0 ? purchases[purchases.size() - 1][0] : 0},
        {"strangerGiftingMessages", asked.records.note(asked.player, "strangerGiftingMessages")},
        {"strangerRequestCount", strangerRequestsToday(asked)},
        {"liveness", session},
        {"playerId", asked.player},
        {"locale", "en_US"},
        {"abTests", base::Value::record()},
        {"clientPrefs", nullptr},
        {"protocolVersion", 1},
        {"keepsValues", true},
    });
}

}  // namespace localserver
