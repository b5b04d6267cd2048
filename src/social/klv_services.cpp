#include "social/klv_services.h"

#include "base/log.h"
#include "game/corvane_context.h"
#include "platform/platform.h"

namespace social {
namespace {

using base::Value;

// The page is told by which name it can call back.
Value callbackNamed(const char* name) { return Value::record({{"callback", name}}); }
Value::List valuesOf(const std::vector<std::string>& texts) { return {texts.begin(), texts.end()}; }

}  // namespace

bool KLVServices::call(const char* function, const Value::List& arguments) {
    platform::HostPage& page = *context_.platform->page;
    return page.available() && base::guard(function, [&] { page.call(function, arguments); });
}

void KLVServices::offer(const char* name, Answer answer) {
    context_.platform->page->offer(name, [answer = std::move(answer)](const Value::List& arguments) {
        answer(arguments.empty() ? Value() : arguments.front());
        return Value();
    });
}

bool KLVServices::init(std::string_view game) {
    constexpr std::pair<const char*, const char*> events[] = {
        {"handleFriends", "friends.data"}, {"handleNonAppFriends", "non.app.friends.data"}, {"handleUserData", "user.data"}};
    for (const auto& [name, event] : events)
        offer(name, [this, key = event](const Value& people) { context_.dispatcher->dispatchKeyEvent(key, people); });
    return call("KLV.data.register", {game, context_.systemContext.parameters["serverUrl"]});
}

void KLVServices::askForPeople(const char* function, const char* answer) {
    call(function, {callbackNamed(answer), Value::record({{"fields", "first_name,pic_square"}})});
}

void KLVServices::getUsers(const std::vector<std::string>& ids) {
    call("KLV.data.getUsers", {valuesOf(ids), callbackNamed("handleUserData")});
}

std::string KLVServices::startGifting(std::string_view type, std::string_view gift, const std::vector<std::string>& recipients) {
    if (!type.empty() && type != "send" && type != "request") return "giftingType has an invalid type (" + std::string(type) + ")\n";
    Value options = Value::record();
    if (!type.empty()) options.set("giftingType", type);
    if (!gift.empty()) options.set("giftId", gift);
    if (!recipients.empty()) options.set("recipientIds", valuesOf(recipients));
    call("PAGE.startGifting", {options});
    return STATUS_OK;
}

void KLVServices::startInvite(Answer invited, Answer cancelled) {
    offer("inviteFriendsCb", std::move(invited));
    offer("inviteFriendsCancelCb", std::move(cancelled));
    call("PAGE.startInvite", {Value::record({{"inviteType", "plain"},
                                             {"callback", callbackNamed("inviteFriendsCb")},
                                             {"cancelCallback", callbackNamed("inviteFriendsCancelCb")}})});
}

void KLVServices::openPaymentDialog(std::int32_t id, const Value& payment, Answer answered) {
    offer("openPaymentDialogCallback", std::move(answered));
    call("KLV.monetizationOpenPaymentDialog", {id, payment, Value::record(), callbackNamed("openPaymentDialogCallback")});
}

void KLVServices::checkNewPayerPromotionElligibility(Answer eligible) {
    offer("provideNPPBannerResponse", eligible);
    if (!call("Orbelle.sendSocialAction", {"nppbanner", Value::record(), callbackNamed("provideNPPBannerResponse")})) eligible(false);
}

void KLVServices::publishTollGateViral(bool isSpecialLocation, bool isEnd) {
    const char* const special = isEnd ? "completed_special_gate_final_video" : "completed_special_gate_video";
    call("PAGE.publishNewsfeed", {isSpecialLocation ? special : "completed_toll_gate"});
}

void KLVServices::sendScore(std::int32_t score) { call("Orbelle.sendSocialAction", {"score", Value::record({{"score", score}})}); }

}  // namespace social
