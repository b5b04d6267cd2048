#include "social/klv_services.h"

#include "analytics/zest_bi_events.h"
#include "base/log.h"
#include "base/text.h"
#include "game/corvane_context.h"
#include "map/hud_view.h"
#include "platform/platform.h"
#include "shell/inative_shell.h"
#include "store/popup_currency_sale.h"
#include "store/sales.h"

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
    if (!call("KLV.data.register", {game, context_.systemContext.parameters["serverUrl"]})) return false;
    context_.nativeShell->game.showBank = [this](std::string_view tab, std::string_view) {
        const std::string currency = base::lowerCase(tab) == "soft" ? "soft" : "hard";
        const store::Sales& sales = context_.room<store::Sales>();
        if (sales.hasCurrencySale() && sales.isCurrencyOnSale("ps_" + currency + "Cash")) return store::PopupCurrencySale::show(context_);
        call("PAGE.showMonetization", {currency});
    };
    leadToOffer();
    return true;
}

void KLVServices::getAppFriends() {
    offer("handleFriends", [this](const Value& people) { context_.dispatcher->dispatchKeyEvent("friends.data", people); });
    call("KLV.data.getAppFriends", {callbackNamed("handleFriends"), Value::record({{"fields", "first_name,pic_square"}})});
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

// A button on the map, from the moment when the page says so until it is tapped.
void KLVServices::leadToOffer() {
    offer("provideNPPBannerResponse", base::guarded(this, [this](const Value& eligible) {
              hasOffer_ = eligible.truthy();
              if (hasOffer_) analytics::ZestBIEvents(context_.systemContext).logNppDisplay();
          }));
    call("Orbelle.sendSocialAction", {"nppbanner", Value::record(), callbackNamed("provideNPPBannerResponse")});
    const auto show = [this] {
        analytics::ZestBIEvents(context_.systemContext).logNppClick();
        hasOffer_ = false;
        call("PAGE.launchNPPModal", {});
    };
    context_.hudView->lead("btn_sale", {.tap = base::guarded(this, show), .open = [this] { return hasOffer_; }});
}

void KLVServices::publishTollGateViral(bool isSpecialLocation, bool isEnd) {
    const char* const special = isEnd ? "completed_special_gate_final_video" : "completed_special_gate_video";
    call("PAGE.publishNewsfeed", {isSpecialLocation ? special : "completed_toll_gate"});
}

void KLVServices::sendScore(std::int32_t score) { call("Orbelle.sendSocialAction", {"score", Value::record({{"score", score}})}); }

}  // namespace social
