/*
 * Asks the community for gifts and handles those from strangers through commands to the game
 * server. current_ holds the requests to accept or decline, pending_ those that are awarded when
 * their time has come; the server's data fills both through add. Requests leave their list along
 * with the command, without waiting for an answer. connect must run first, as it hooks up the
 * server's count and the tick that awards.
 */
#include "social/stranger_gift_manager.h"

#include <algorithm>

#include "commands/player_loader.h"
#include "commands/player_values.h"
#include "content/meta_data.h"
#include "game/corvane_context.h"
#include "map/map_view.h"
#include "screens/popup_system_feedback.h"
#include "social/gifts.h"

namespace social {
namespace {

constexpr const char* giftIcon = "img_br_gift";

}  // namespace

void StrangerGiftManager::connect() {
    context_.playerLoader->game.strangerGifts = this;
    // The count comes from the server alone; giftRequest compares it with the limit but doesn't
    // raise it.
    context_.playerLoader->commands.addResultHandler("strangerRequestCount", [this](const base::Value& count) {
        context_.playerDataPersistence->setPlayerScalar("strangerRequestCount", count.number());
    });
    context_.dispatcher->addKeyListener("gtimer_timeUpdateSecond", base::on<&StrangerGiftManager::awardWhatIsDue>(this));
}

void StrangerGiftManager::giftRequest(std::string_view gift, bool displayMaxLimitMessage, bool displayGiftSentMessage) {
    using screens::PopupSystemFeedback;
    const auto say = [this](bool wished, const char* message) {
        if (wished) PopupSystemFeedback::show(context_, message, giftIcon);
    };
    const double limit = context_.metaData->getConstantsNumber("c_stranger_gifting_gift_request_sent_limit");
    // With a limit of 5, a count of 4 still sends and a count of 5 doesn't.
    if (context_.playerDataPersistence->getPlayerScalar("strangerRequestCount") >= limit)
        return say(displayMaxLimitMessage, PopupSystemFeedback::MSG_GIFT_REQUEST_LIMIT_REACHED);
    say(displayGiftSentMessage, PopupSystemFeedback::MSG_GIFT_REQUEST_GAME_COMMUNITY);
    context_.playerLoader->commands.send<commands::STRANGER_GIFT_REQUEST>(gift);
}

void StrangerGiftManager::acceptGiftOrRequest(const SOMARequest& request) {
    context_.playerLoader->commands.send<commands::ACCEPT_GIFT_OR_REQUEST>(request.requestID);
    context_.room<Gifts>().credit(request.requestTypeSpecificID);
    // Comes last, because the list may hold the last owner of request. The id is copied, as it
    // would otherwise vanish in the middle of the search.
    remove(current_, std::string(request.requestID));
}

void StrangerGiftManager::declineGiftOrRequest(const SOMARequest& request) {
    context_.playerLoader->commands.send<commands::DECLINE_GIFT_OR_REQUEST>(request.requestID);
    // The id is copied for the same reason as in acceptGiftOrRequest.
    remove(current_, std::string(request.requestID));
}

void StrangerGiftManager::acceptAndSendAllRequests() {
    context_.playerLoader->commands.send<commands::STRANGER_GIFT_ACCEPT_ALL>();
    // One command covers all of them on the server. The list is emptied first, and the gifts are
    // credited from what was taken out.
    for (const auto& request : std::exchange(current_, {})) context_.room<Gifts>().credit(request->requestTypeSpecificID);
}

// The server tells all of them at each login: somebody else may play now.
void StrangerGiftManager::setCurrentRequests(const base::Value& requests) {
    current_.clear();
    // The requests may come as a record by id or as a plain list, hence two loops.
    for (const auto& [id, record] : requests.entries()) add(current_, record);
    for (const base::Value& record : requests.items()) add(current_, record);
}

void StrangerGiftManager::setPendingRequests(const base::Value& requests) {
    // Replaced as a whole, like current_, so nothing of another player is awarded.
    pending_.clear();
    for (const auto& [id, record] : requests.entries()) add(pending_, record);
    for (const base::Value& record : requests.items()) add(pending_, record);
}

void StrangerGiftManager::awardPendingRequestComplete() { context_.dispatcher->dispatchKeyEvent("soma_request_count_update"); }

// Strangers have no account in the SDK, and the face of somebody whom the player knows from the game.
void StrangerGiftManager::add(SOMARequests& requests, const base::Value& record) const {
    const auto request = SOMARequest::fromJSON(record);
    request->type = record["type"].toInt();
    const auto known = std::ranges::find(requests, request->requestID, [](const auto& one) { return one->requestID; });
    // The first request with an id stays, later ones are dropped. Without an id it could be
    // neither answered nor removed.
    if (known != requests.end() || request->requestID.empty()) return;
    constexpr SOMASocialNetwork facebook = SOMASocialNetwork::FACEBOOK;
    const base::Value& person = record["sender"]["mSNJsonMap"][facebook.toNativeString()];
    request->sender = std::make_shared<SOMAUser>();
    // The name and id are stored as if they came from Facebook, so they are read like those of any
    // other sender.
    for (const SOMAUserField field : {SOMAUserField::FIRST_NAME, SOMAUserField::USER_NAME, SOMAUserField::USER_ID})
        request->sender->setUserField(facebook, field, person[field.toNativeString()].text());
    requests.push_back(request);
}

void StrangerGiftManager::remove(SOMARequests& requests, const std::string& id) {
    std::erase_if(requests, [&](const auto& request) { return request->requestID == id; });
}

// Each second, as long as the map shows. So nothing is late after a level, a call or a restart.
void StrangerGiftManager::awardWhatIsDue() {
    if (pending_.empty() || !context_.mapView->isShowing()) return;
    // Goes through a copy, because remove changes pending_ inside the loop. The copy also keeps
    // each request alive until its command is sent.
    for (const auto& request : SOMARequests(pending_)) {
        // A request due at 1000 waits at 999 and is awarded at 1000.
        if (request->timestamp > context_.serverClock->curServerTime()) continue;
        // Removed before the command goes out, so the next tick can't award it twice.
        remove(pending_, request->requestID);
        context_.playerLoader->commands.send<commands::AWARD_PENDING_REQUEST>(request->requestID);
    }
}

}  // namespace social
