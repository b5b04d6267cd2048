/*
 * Sends requests to other players, fetches those that have come and answers them, keeping the
 * local gift counts in step. A request is split between Facebook and the community, and Sending
 * joins their answers into one. A fetch replaces the list in requests, and an answered reply takes
 * out what was completed. Fetching goes through communityLogin first, and whatever touches gifts
 * needs a running game.
 */
#include "social/soma_request_manager.h"

#include <algorithm>

#include "base/has.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "content/rows/social_rows.h"
#include "frame/mobile_context.h"
#include "frame/system_context.h"
#include "game/corvane_context.h"
#include "social/gifts.h"

namespace social {
namespace {

using base::Value;

// Also the mark of a full fetch: a list that reaches it may have been cut off.
constexpr int mostRequests = 200;
constexpr SOMASocialNetwork requestNetworks = SOMASocialNetwork::FACEBOOK | SOMASocialNetwork::COMMUNITY;

// By type. The name of the gift follows the title.
struct RequestTexts {
    const char *title, *message;
    bool namesGift = false;
};
// write uses the type's value as index, so the rows must keep the order of SOMARequestType.
// sendRequest turns GENERIC away before that.
constexpr RequestTexts requestTexts[] = {
    {"s_socialui_invitetitle", "s_msg_invite_msg"},
    {"s_socialui_sendgift", "s_msg_gift_send_msg", true},
    {"s_socialui_sendstaffing", "s_msg_staffing_msg"},
    {"s_socialui_sendrequest", "s_msg_gift_request_msg", true},
};

// A request on its way through several networks. Who waits for it hears once, when all of them have answered.
struct Sending {
    SOMARequestManager::Ended ended;
    // Answers still to come.
    int networks = 0;
    bool all = true, some = false;
    SOMAStatus failure{};

    // If Facebook succeeds and the community reaches nobody, all is false and some is true:
    // PARTIAL_SUCCESS. If neither reaches anybody, the caller gets the failure heard last.
    void heard(SOMAStatus status) {
        all = all && status.succeeded();
        some = some || status.reachedSomebody();
        if (!status.succeeded()) failure = status;
        if (--networks == 0) ended(all ? SOMAStatus(SOMAStatus::SUCCESS) : some ? SOMAStatus(SOMAStatus::PARTIAL_SUCCESS) : failure);
    }
};

}  // namespace

SOMARequest SOMARequestManager::write(SOMARequestType type, std::string_view giftID, std::string_view giftDisplayName) const {
    const content::MetaData& content = *context_.metaData;
    const RequestTexts& texts = requestTexts[type.value];
    // A missing text falls back on its key with a dot in front, such as ".s_msg_invite_msg".
    const auto text = [&](const char* key) { return content.getStringValue(key, std::string(".") + key); };
    const auto* const gift = content.find<content::GiftsVO>("gift_" + std::string(giftID));
    // A name given by the caller wins over the title in the content. If there is neither, the name
    // stays empty.
    const std::string name = giftDisplayName.empty() && gift ? gift->title : std::string(giftDisplayName);
    const std::string game = content.getStringValue("s_game_title", ".QUILL");
    const auto filled = [&](const char* key) {
        return base::replaceFirst(base::replaceFirst(text(key), "{*gameTitle*}", game), "{*giftName*}", name);
    };
    SOMARequest request;
    request.type = type;
    request.title = filled(texts.title) + (texts.namesGift ? " " + name : "");
    request.message = filled(texts.message);
    // Staffing has a fixed word in this field, and the id moves to requestTypeUID: "x" gives
    // "staff_request" and "x". For other types "x" stands here.
    request.requestTypeSpecificID = type == SOMARequestType::STAFFING ? STAFFING_ID : giftID;
    if (type == SOMARequestType::STAFFING) request.requestTypeUID = giftID;
    return request;
}

// Friends on Facebook hear of it there, all others through the game's own community.
void SOMARequestManager::sendRequest(SOMARequestType type, std::string_view giftID, const SOMAUsers& recipients, Ended ended,
                                     std::string_view giftDisplayName) {
    const auto refuse = [&](const char* why, SOMAStatus status) {
        context_.log->error(why, this);
        ended(status);
    };
    if (recipients.empty()) return refuse("sendRequest :: trying to send request to no one.", SOMAStatus::NO_DATA_AVAILABLE);
    if (type == SOMARequestType::GENERIC) return refuse("Unknown request type in sendRequest", SOMAStatus::INVALID_ARGUMENT);
    const SOMAUsers& onFacebook = networks_.facebook->friends;
    const bool isIn = networks_.facebook->isLoggedIn();
    SOMAUsers friends, others;
    // Each recipient lands in exactly one list, so nobody is asked twice. Without an open Facebook
    // session all go to the community.
    for (const auto& user : recipients) (isIn && base::has(onFacebook, user) ? friends : others).push_back(user);

    // Shared by the callbacks, as it has to outlive this call until the last network has answered.
    const auto sending = std::make_shared<Sending>(Sending{std::move(ended)});
    const auto send = [&](const NetworkSession& session, SOMAUsers to) {
        if (to.empty()) return;
        ++sending->networks;
        // Each network gets its own copy, because sender and recipients differ.
        const auto request = std::make_shared<SOMARequest>(write(type, giftID, giftDisplayName));
        request->sender = session.user;
        request->recipients = std::move(to);
        networks_.sdk->call(social::sendRequest, session.network, {requestNetworks.value, request},
                            base::guarded(this, [this, sending, request](const SOMAResult& result) {
                                // Counted before heard, so the caller's callback already finds the
                                // new numbers.
                                if (result.status.reachedSomebody()) countGifts(*request);
                                sending->heard(result.status);
                            }));
    };
    // An empty list sends nothing and adds no answer to wait for. As recipients isn't empty, at
    // least one of the two goes out.
    send(*networks_.facebook, std::move(friends));
    send(*networks_.community, std::move(others));
}

// The community tells the new counts at the next login. They have to hold at once.
void SOMARequestManager::countGifts(const SOMARequest& request) {
    if (request.type != SOMARequestType::GIFT) return;
    std::vector<std::string> ids;
    // The counts go by Facebook id, also for those reached through the community.
    for (const auto& user : request.recipients) ids.push_back(user->getID(SOMASocialNetwork::FACEBOOK));
    for (const std::string& id : ids) networks_.account().incrementSentGiftCountForUser(id);
    gifts().sent(ids);
}

// Only while a Facebook session is open: the senders are friends there.
void SOMARequestManager::fetch(Ended ended) {
    if (!context_.mobileContext->config["soma"]["enabled"].truthy()) return ended(SOMAStatus::OPERATION_NOT_SUPPORTED);
    // With the community session open this answers at once; otherwise the fetch waits for the
    // whole sign-in there.
    networks_.communityLogin(base::guarded(this, [this, ended = std::move(ended)](SOMAStatus status) {
        if (!status.succeeded()) return ended(status);
        networks_.sdk->call(getRequests, SOMASocialNetwork::COMMUNITY, {0, mostRequests},
                            base::guarded(this, [this, ended](const SOMAResult& result) {
                                // No data means an empty list: the old requests are dropped, and
                                // the caller hears SUCCESS.
                                if (result.status.succeeded() || result.status.isNoDataAvailable()) take(result.payload);
                                ended(result.status.isNoDataAvailable() ? SOMAStatus(SOMAStatus::SUCCESS) : result.status);
                            }));
    }));
}

void SOMARequestManager::take(const Value& payload) {
    // Cleared before the check, so nothing of a former session remains after a logout.
    requests.clear();
    if (!networks_.facebook->isLoggedIn()) return;
    requests = readRequests(payload);
    // Gifts are settled only against a complete list: 199 requests are complete, 200 may not be.
    const bool isAll = payload.has("requestTypes") && requests.size() < mostRequests;
    if (isAll && context_.gameContext) gifts().settle(requests);
}

// Needs a game context. take looks for one first; the other callers rely on it being there.
Gifts& SOMARequestManager::gifts() const { return context_.gameContext->room<Gifts>(); }

void SOMARequestManager::reply(SOMAReplyType type, const SOMARequests& asked, Replied replied) {
    if (asked.empty()) return replied(SOMAStatus::NO_DATA_AVAILABLE, {});
    Value ids = Value::list();
    for (const auto& request : asked) ids.push(request->requestID);
    // Expected before the call goes out, and forgotten again only after a successful answer. When
    // declining, all that were asked are forgotten.
    const SOMARequests fresh = type == SOMAReplyType::ACCEPT ? gifts().expect(asked) : asked;
    networks_.sdk->call(replyRequests, SOMASocialNetwork::COMMUNITY, {type.value, ids},
                        base::guarded(this, [this, type, asked, fresh, replied = std::move(replied)](const SOMAResult& result) {
                            // On failure requests stays as it was, so the player can answer again.
                            if (!result.status.succeeded()) return replied(result.status, {});
                            const SOMARequests completed = complete(type, asked, result.payload);
                            if (type == SOMAReplyType::ACCEPT) gifts().receive(completed);
                            gifts().forget(fresh);
                            // Of three asked, three completed give SUCCESS, two PARTIAL_SUCCESS
                            // and none GENERIC_ERROR.
                            replied(completed.size() == asked.size() ? SOMAStatus::SUCCESS
                                    : completed.empty()              ? SOMAStatus::GENERIC_ERROR
                                                                     : SOMAStatus::PARTIAL_SUCCESS,
                                    completed);
                        }));
}

SOMARequests SOMARequestManager::complete(SOMAReplyType type, const SOMARequests& asked, const Value& payload) {
    SOMARequests completed;
    std::ranges::copy_if(asked, std::back_inserter(completed), [&](const auto& request) {  // what is declined is gone in any case
        // For an accept only the ids that the answer lists as complete count; the rest stay in
        // requests.
        return type == SOMAReplyType::DECLINE || base::has(payload["complete"].items(), Value(request->requestID));
    });
    for (const auto& request : completed) {
        // Compared by id, since a fetch in the meantime may have put new objects into the list.
        std::erase_if(requests, [&](const auto& one) { return one->requestID == request->requestID; });
        if (type == SOMAReplyType::ACCEPT && request->isGift()) networks_.account().giftAccepted();
    }
    return completed;
}

}  // namespace social
