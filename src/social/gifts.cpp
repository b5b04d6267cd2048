#include "social/gifts.h"

#include <algorithm>

#include "base/encoding.h"
#include "base/numbers.h"
#include "commands/player_loader.h"
#include "commands/player_values.h"
#include "content/meta_data.h"
#include "content/rows/reward_rows.h"
#include "content/scalar_util.h"
#include "game/corvane_context.h"

namespace social {

void Gifts::connect() {
    context_.playerLoader->commands.addResultHandler("acceptedGifts", base::on<&Gifts::handleAcceptedGifts>(this));
    // Anybody who can raise an event could make some up.
    if (context_.systemContext.localDev || context_.dcon)
        context_.dispatcher->addKeyListener("fake.gift",
                                            [this](const std::string&, const base::Value& gifts) { handleAcceptedGifts(gifts); });
}

// Networks have long ids.
double Gifts::getScalar(const char* what, const std::string& friendId) const {
    return context_.scalarUtil->getScalar(what + base::hexEncode(base::md5(friendId)));
}

void Gifts::setToNow(const char* what, const std::string& friendId) {
    const auto now = static_cast<double>(context_.serverClock->curServerTime());
    context_.scalarUtil->setScalar(what + base::hexEncode(base::md5(friendId)), now, true);
}

bool Gifts::canInvite(const std::string& friendId) const {
    constexpr double pause = 7 * 24 * 60 * 60;
    return getScalar(lastInvitation, friendId) + pause <= static_cast<double>(context_.serverClock->curServerTime());
}

// They may come with the login, before anybody knows what they are.
void Gifts::handleAcceptedGifts(const base::Value& gifts) {
    context_.log->info(".handleAcceptedGifts: " + base::writeJson(gifts), this);
    for (const base::Value& gift : gifts.items())
        if (const base::Value& data = gift["message"]["data"]; !data.isNone())
            context_.playerDataPersistence->whenFiltered(
                [this, id = data["id"].text(), increment = base::parseInt(data["diff"].text())] { acceptGift(id, increment); });
}

void Gifts::acceptGift(const std::string& id, int increment) {
    if (!context_.metaData->find<content::PlayerScalarVO>(id) || increment == 0)
        return context_.log->warning(".handleAcceptedGifts: invalid gift data   itemId = " + id + "  inc = " + std::to_string(increment),
                                     this);
    commands::IPlayerDataPersistence& values = *context_.playerDataPersistence;
    const double before = std::max(0.0, values.getPlayerScalar(id));
    double after = before + increment;
    if (id == "ps_supplies" && increment > 0) {
        double cap = context_.metaData->getConstantsNumber("c_supplies_cap", 99);
        if (!values.getPlayerString("typ_supplies_storage").empty())
            cap += context_.metaData->getConstantsNumber("c_supplies_storage_capacity", 30);
        if (before >= cap) return context_.log->info(".handleAcceptedGifts: supplies at cap", this);
        if (after > cap) context_.log->info(".handleAcceptedGifts: supplies capped", this);
        after = std::min(after, cap);
    }
    values.setPlayerScalar(id, after, true);
    context_.log->info(".handleAcceptedGifts: " + id + " set to " + base::numberToText(after), this);
    if (context_.metaData->get<content::PlayerScalarVO>(id).deviceSpecific) context_.playerLoader->receiveGift(id);
}

}  // namespace social
