/*
 * Loads the requests from friends and strangers and carries out accepting and declining them. A
 * run starts with `begin`, which sets `busy_`, and finishes with `end`, which clears it and calls
 * `changed_`. Accepting works through two queues: `answerNext` sends one batch from `toAnswer_`,
 * `take` puts the accepted gifts into `toReturn_`, and `returnNext` sends gifts back until that is
 * empty, then turns to the next batch. `initialize` must come first, as it stores the callbacks
 * that the rest calls.
 */
#include "social/message_center_requests_controller.h"

#include <algorithm>
#include <functional>

#include "base/has.h"
#include "game/corvane_context.h"
#include "screens/popup_system_feedback.h"
#include "shell/inative_shell.h"
#include "social/stranger_gift_manager.h"

namespace social {
namespace {

using Feedback = screens::PopupSystemFeedback;

constexpr const char* giftIcon = "img_br_gift";

}  // namespace

void MessageCenterRequestsController::initialize(Done ready, Done changed) {
    ready_ = std::move(ready);
    changed_ = std::move(changed);
    constexpr std::int64_t usual = 700;  // for so short a time, the spinner would only flash
    // `load` stops this timer when the answer comes, and `listClosed` when the player leaves;
    // otherwise the spinner would appear with nothing left to wait for.
    late_ = context_.platform->timers->after(usual, [this] { showSpinner(); });
    load();
}

void MessageCenterRequestsController::load() {
    context_.nativeShell->social->getCommunityRequests(base::guarded(this, [this](SOMAStatus status) {
        late_.stop();
        file(status);
        // `load` also runs in the middle of an accept that brought nothing. The spinner then
        // belongs to that run, and `end` takes it away.
        if (!busy_) spinner_.hide();
        ready_();
    }));
}

// Builds the list anew, strangers first. A failed status is only logged: what the network has in
// its array is taken all the same.
void MessageCenterRequestsController::file(SOMAStatus status) {
    if (!status.succeeded()) context_.log->warning("getRequests failed with status " + status.toNativeString(), this);
    requests_ = context_.room<StrangerGiftManager>().currentRequests();
    for (const auto& request : context_.nativeShell->social->getCommunityRequestsArray())
        if (base::has(std::array{SOMARequestType::GIFT, SOMARequestType::MATERIALS, SOMARequestType::STAFFING}, request->type.value))
            requests_.push_back(request);
}

// Sorts a copy and leaves `requests_` in its own order. Equal timestamps keep their places: 5, 9,
// 5 becomes 9, 5, 5, with the two fives as they were.
SOMARequests MessageCenterRequestsController::validRequests() const {
    SOMARequests sorted = requests_;
    std::ranges::stable_sort(sorted, std::greater(), [](const auto& request) { return request->timestamp; });
    return sorted;
}

std::size_t MessageCenterRequestsController::count(SOMARequestType type) const {
    return static_cast<std::size_t>(std::ranges::count(requests_, type, [](const auto& request) { return request->type; }));
}

void MessageCenterRequestsController::say(const char* message, const char* icon) const { Feedback::show(context_, message, icon); }

// The popup below it can be closed meanwhile.
void MessageCenterRequestsController::showSpinner() {
    if (!closed_) spinner_.show(context_, {.spinner = assets::Spinner::plain});
}

void MessageCenterRequestsController::listClosed() {
    // `busy_` stays as it is, since a run under way goes on. From here on, `showSpinner` does
    // nothing.
    closed_ = true;
    late_.stop();
    spinner_.hide();
}

void MessageCenterRequestsController::begin() {
    busy_ = true;
    showSpinner();
}

void MessageCenterRequestsController::end() {
    // Cleared before the callback, so that whoever hears of the change can start the next run at
    // once.
    busy_ = false;
    spinner_.hide();
    changed_();
}

void MessageCenterRequestsController::remove(const SOMARequest& request) {
    // The id is copied, because erasing may release the very request that `request` refers to.
    std::erase_if(requests_, [id = request.requestID](const auto& one) { return one->requestID == id; });
    context_.dispatcher->dispatchKeyEvent("soma_request_count_update");
}

// ---- One of them

bool MessageCenterRequestsController::mayAccept(const SOMARequest& request) const {
    const ISocialNetworks& networks = *context_.nativeShell->social;
    // Staffing brings no gift and sends none back, so neither limit applies.
    if (request.type == SOMARequestType::STAFFING) return true;
    if (networks.account().acceptedGiftCount() >= networks.account().acceptGiftLimit())
        return say(Feedback::MSG_GIFT_RECEIVED_LIMIT_REACHED), false;
    if (!networks.canSendGiftsToUser(*request.sender)) return say(Feedback::MSG_GIFT_SENT_LIMIT_REACHED, giftIcon), false;
    return true;
}

void MessageCenterRequestsController::onAcceptRequest(const std::shared_ptr<SOMARequest>& request) {
    if (busy_ || !request) return;
    begin();
    // Strangers' requests go through their manager and not through the network. The queue then
    // stays empty, as it does when `mayAccept` refuses, and `answerNext` goes straight to `end`.
    if (StrangerGiftManager& strangers = context_.room<StrangerGiftManager>(); strangers.has(request)) {
        strangers.acceptGiftOrRequest(*request);
        remove(*request);
    } else if (mayAccept(*request)) {
        toAnswer_ = {{request}};
    }
    answerNext();
}

void MessageCenterRequestsController::onDeleteRequest(const std::shared_ptr<SOMARequest>& request) {
    if (busy_ || !request) return;
    begin();
    if (StrangerGiftManager& strangers = context_.room<StrangerGiftManager>(); strangers.has(request)) {
        strangers.declineGiftOrRequest(*request);
        remove(*request);
        return end();
    }
    const auto declined = [this, request](SOMAStatus status) {
        // A request that couldn't be declined stays in the list. The run ends either way, or
        // `busy_` would block the next tap.
        if (status.succeeded()) remove(*request);
        end();
    };
    context_.nativeShell->social->replyRequests(SOMAReplyType::DECLINE, {request}, base::guarded(this, declined));
}

// ---- All of them

void MessageCenterRequestsController::selectItemMsgAcceptAndSendAll() {
    if (busy_) return;
    begin();
    const SOMAUserAccountInfo account = context_.nativeShell->social->account();
    // Kept from going below 0, since `choose` turns it into an unsigned size.
    int giftsLeft = std::max(account.acceptGiftLimit() - account.acceptedGiftCount(), 0);
    // The order shares out the day's gifts: wishes first, then gifts. With 5 left, 3 wishes are
    // taken whole and 2 of 4 gifts follow; staffing isn't limited.
    for (const SOMARequestType type : {SOMARequestType::MATERIALS, SOMARequestType::GIFT, SOMARequestType::STAFFING})
        if (SOMARequests chosen = choose(type, giftsLeft); !chosen.empty()) toAnswer_.push_back(std::move(chosen));
    answerNext();
}

// As many as the day still allows.
SOMARequests MessageCenterRequestsController::choose(SOMARequestType type, int& giftsLeft) const {
    SOMARequests chosen;
    const StrangerGiftManager& strangers = context_.room<StrangerGiftManager>();
    // Strangers' requests are left out here, as `acceptStrangers` deals with them when the batch
    // of their type goes out.
    std::ranges::copy_if(requests_, std::back_inserter(chosen),
                         [&](const auto& request) { return request->type == type && !strangers.has(request); });
    if (chosen.empty() || type == SOMARequestType::STAFFING) return chosen;
    const auto wished = static_cast<int>(chosen.size());
    if (type == SOMARequestType::MATERIALS) {
        const ISocialNetworks& networks = *context_.nativeShell->social;
        // Granting a wish means sending a gift, so those whose sender can't be sent one now drop
        // out before the cut.
        std::erase_if(chosen, [&](const auto& request) { return !networks.canSendGiftsToUser(*request->sender); });
        if (chosen.empty()) return say(Feedback::MSG_GIFT_SENT_LIMIT_REACHED, giftIcon), chosen;
    }
    if (giftsLeft < wished) say(Feedback::MSG_GIFT_RECEIVED_LIMIT_REACHED, giftIcon);
    if (chosen.size() > static_cast<std::size_t>(giftsLeft)) chosen.resize(static_cast<std::size_t>(giftsLeft));
    giftsLeft -= static_cast<int>(chosen.size());
    return chosen;
}

// They need nobody's leave, and come along with a friend's.
void MessageCenterRequestsController::acceptStrangers(SOMARequestType type) {
    StrangerGiftManager& strangers = context_.room<StrangerGiftManager>();
    // Goes over a copy, so that the loop holds if accepting changes the manager's own list.
    for (const auto& request : SOMARequests(strangers.currentRequests())) {
        if (request->type != type) continue;
        strangers.acceptGiftOrRequest(*request);
        remove(*request);
    }
}

void MessageCenterRequestsController::answerNext() {
    if (toAnswer_.empty()) return end();
    // Taken off the queue before the request goes out, so the `answerNext` that follows the reply
    // finds the next batch. A batch is never empty, which `asked.front()` relies on.
    const SOMARequests asked = std::move(toAnswer_.front());
    toAnswer_.erase(toAnswer_.begin());
    showSpinner();
    acceptStrangers(asked.front()->type);
    // What has been accepted must arrive, also when the player closes the list meanwhile.
    const auto answered = [this, self = shared_from_this()](SOMAStatus, const SOMARequests& accepted) {
        // What counts is the list of accepted requests, not the status. After an error the run
        // goes on: `take` gets an empty list and leads on to the next batch.
        if (accepted.empty()) {
            say(Feedback::MSG_GIFT_ERROR);
            load();  // a late answer may have changed the list all the same
        }
        take(accepted);
    };
    context_.nativeShell->social->replyRequests(SOMAReplyType::ACCEPT, asked, answered);
}

void MessageCenterRequestsController::take(const SOMARequests& accepted) {
    for (const auto& request : accepted) {
        remove(*request);
        if (request->type == SOMARequestType::STAFFING) continue;
        toReturn_.push_back(request);
    }
    returnNext();
}

// One after the other: each counts for the next one's limit.
void MessageCenterRequestsController::returnNext() {
    if (toReturn_.empty()) return answerNext();
    const std::shared_ptr<SOMARequest> gift = toReturn_.back();
    toReturn_.pop_back();
    ISocialNetworks& networks = *context_.nativeShell->social;
    // Asked anew for each gift, as the one before may have used up the limit. A sender who can't
    // be sent one is skipped; each call takes one off the queue, so this comes to an end.
    if (!networks.canSendGiftsToUser(*gift->sender)) return returnNext();
    showSpinner();
    networks.returnGift(*gift, [this, self = shared_from_this()] { returnNext(); });
}

}  // namespace social
