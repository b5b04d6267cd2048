/*
 * Books gifts on the player's values, from two sources. Gifts from friends are first noted by
 * expect() in a saved record of request ids and items; receive() strikes one off and credits it,
 * forget() strikes it off without credit, and settle() compares the record with what still waits
 * in the network. Gifts from the game server come through handleAcceptedGifts() and are checked
 * and capped one by one in acceptGift(). The times of gifts sent are kept per friend among the
 * player's values.
 */
#include "social/gifts.h"

#include <algorithm>

#include "base/encoding.h"
#include "base/numbers.h"
#include "commands/player_loader.h"
#include "commands/player_values.h"
#include "content/meta_data.h"
#include "content/rows/reward_rows.h"
#include "content/rows/social_rows.h"
#include "content/scalar_util.h"
#include "game/corvane_context.h"

namespace social {
namespace {

using base::Value;

constexpr const char* expectedKey = "gifts_expected";

// Networks have long ids.
std::string lastGiftKey(const std::string& friendId) { return "ps_last_gift_ts_" + base::hexEncode(base::md5(friendId)); }

}  // namespace

void Gifts::connect() {
    // Accepted gifts come as the result of a command or as a message that was waiting; both are
    // handled alike.
    context_.playerLoader->commands.addResultHandler("acceptedGifts", base::on<&Gifts::handleAcceptedGifts>(this));
    context_.playerLoader->commands.addWaitingMessageHandler("acceptedGifts", base::on<&Gifts::handleAcceptedGifts>(this));
    // Anybody who can raise an event could make some up.
    if (context_.systemContext.localDev || context_.dcon)
        context_.dispatcher->addKeyListener("fake.gift", [this](const std::string&, const Value& gifts) { handleAcceptedGifts(gifts); });
}

// ---- From friends

void Gifts::credit(const std::string& item) const {
    const auto* const row = context_.metaData->find<content::GiftsVO>("gift_" + item);
    if (row) context_.scalarUtil->rewardScalar(content::ScalarUtil::buildScalarString(row->quantity, row->scalar), true);
}

// Their items by the ids of the requests.
Value Gifts::expected() const {
    const std::string text = context_.playerDataPersistence->getPlayerString(expectedKey);
    return text.empty() ? Value::record() : base::parseJson(text);
}
void Gifts::keep(const Value& expected) {
    // An empty record is saved as "", which expected() reads as an empty record again.
    context_.playerDataPersistence->setPlayerString(expectedKey, expected.size() == 0 ? "" : base::writeJson(expected), true);
}

SOMARequests Gifts::expect(const SOMARequests& gifts) {
    Value all = expected();
    SOMARequests fresh;
    for (const auto& gift : gifts) {
        // Each gift enters the record inside this loop, so a request that is twice in the same
        // list is also taken once.
        if (!gift->isGift() || all.has(gift->requestID)) continue;
        all.set(gift->requestID, gift->requestTypeSpecificID);
        fresh.push_back(gift);
    }
    if (!fresh.empty()) keep(all);
    return fresh;
}

void Gifts::receive(const std::string& id) {
    Value all = expected();
    // The item has to be read before the erase, which takes it away with the id.
    const std::string item = all[id].text();
    // An id that isn't in the record gives nothing. This is what keeps a repeated answer from
    // paying twice.
    if (!all.mutableEntries().erase(id)) return;
    // Saved before the credit, so whatever the credit sets off already finds the gift struck off.
    keep(all);
    credit(item);
}

void Gifts::receive(const SOMARequests& gifts) {
    for (const auto& gift : gifts) receive(gift->requestID);
}

void Gifts::forget(const SOMARequests& gifts) {
    Value all = expected();
    bool known = false;
    // The erase must stand on the left: with known first, "or" would skip it after the first hit
    // and leave the other gifts in the record.
    for (const auto& gift : gifts) known = all.mutableEntries().erase(gift->requestID) || known;
    if (known) keep(all);
}

// The list must be complete, because an id that is missing from it is taken as accepted. With a
// and b expected and b waiting, a is credited and b stays.
void Gifts::settle(const SOMARequests& waiting) {
    context_.playerDataPersistence->whenFiltered(base::guarded(this, [this, waiting] {
        // The loop goes over its own copy, while receive() loads and saves the record anew for
        // each gift.
        const Value all = expected();
        for (const auto& [id, item] : all.entries())
            if (std::ranges::none_of(waiting, [&id = id](const auto& one) { return one->requestID == id; })) receive(id);
    }));
}

// ---- To friends

double Gifts::getLastGiftTimestamp(const std::string& friendId) const { return context_.scalarUtil->getScalar(lastGiftKey(friendId)); }

void Gifts::setLastGiftTimestamp(const std::string& friendId) {
    context_.scalarUtil->setScalar(lastGiftKey(friendId), static_cast<double>(context_.serverClock->curServerTime()), true);
}

void Gifts::sent(const std::vector<std::string>& friendIds) {
    // All times are set before the event, so listeners read the new ones.
    for (const std::string& id : friendIds) setLastGiftTimestamp(id);
    context_.dispatcher->dispatchKeyEvent("gifts_sent");
}

// ---- From the game server

// They may come with the login, before anybody knows what they are.
void Gifts::handleAcceptedGifts(const Value& gifts) {
    context_.log->info(".handleAcceptedGifts: " + base::writeJson(gifts), this);
    // Entries without data are skipped. The id and the amount are copied into the callback, which
    // may run after the message is gone.
    for (const Value& gift : gifts.items())
        if (const Value& data = gift["message"]["data"]; !data.isNone())
            context_.playerDataPersistence->whenFiltered(
                [this, id = data["id"].text(), increment = base::parseInt(data["diff"].text())] { acceptGift(id, increment); });
}

void Gifts::acceptGift(const std::string& id, int increment) {
    // The id comes from outside, so it must name a value that the content knows; a change of 0 is
    // refused as well.
    if (!context_.metaData->find<content::PlayerScalarVO>(id) || increment == 0)
        return context_.log->warning(".handleAcceptedGifts: invalid gift data   itemId = " + id + "  inc = " + std::to_string(increment),
                                     this);
    commands::IPlayerDataPersistence& values = *context_.playerDataPersistence;
    // A stored value below zero counts as 0, so the gift isn't eaten up by it.
    const double before = std::max(0.0, values.getPlayerScalar(id));
    double after = before + increment;
    if (id == "ps_supplies" && increment > 0) {
        // With the default numbers the cap is 99, or 129 with the storage. 95 supplies and a gift
        // of 10 make 105, which is cut to 99.
        double cap = context_.metaData->getConstantsNumber("c_supplies_cap", 99);
        if (!values.getPlayerString("typ_supplies_storage").empty())
            cap += context_.metaData->getConstantsNumber("c_supplies_storage_capacity", 30);
        // Without this return, a player who has more than the cap, say 120 of 99, would be cut
        // down to 99 by the gift.
        if (before >= cap) return context_.log->info(".handleAcceptedGifts: supplies at cap", this);
        if (after > cap) context_.log->info(".handleAcceptedGifts: supplies capped", this);
        after = std::min(after, cap);
    }
    values.setPlayerScalar(id, after, true);
    context_.log->info(".handleAcceptedGifts: " + id + " set to " + base::numberToText(after), this);
    // Comes after the value is set. The row exists, as the check at the top has found it.
    if (context_.metaData->get<content::PlayerScalarVO>(id).deviceSpecific) context_.playerLoader->receiveGift(id);
}

}  // namespace social
