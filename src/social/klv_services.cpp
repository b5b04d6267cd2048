#include "social/klv_services.h"

#include "analytics/zest_bi_events.h"
#include "base/has.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "game/corvane_context.h"
#include "map/hud_view.h"
#include "platform/platform.h"
#include "screens/popup_system_feedback.h"
#include "shell/inative_shell.h"
#include "social/gifts.h"
#include "store/popup_currency_sale.h"
#include "store/sales.h"

namespace social {
namespace {

using base::Value;

// The page is told by which name it can call back.
Value callbackNamed(std::string_view name) { return Value::record({{"callback", name}}); }
// Of friends, lists show no more. Others are told of with their whole names.
Value friendFields() { return Value::record({{"fields", "first_name,pic_square"}}); }
Value::List valuesOf(const std::vector<std::string>& texts) { return {texts.begin(), texts.end()}; }

std::string unlessOneOf(std::initializer_list<std::string_view> known, const char* what, std::string_view type) {
    if (type.empty() || base::has(known, type)) return {};
    return std::string(what) + " has an invalid type (" + std::string(type) + ")\n";
}

std::string checkForErrors(const Value& options, std::initializer_list<const char*> needed = {}) {
    std::string errors = unlessOneOf({"ally", "gift", "staff", "newsfeed"}, "eventType", options["eventType"].text());
    for (const char* const name : needed)
        if (options[name].text().empty()) errors += std::string(name) + " cannot be empty\n";
    return errors;
}

}  // namespace

bool KLVServices::call(const char* function, const Arguments& arguments) const {
    platform::HostPage& page = *context_.platform->page;
    return page.available() && page.tell(function, arguments);
}

std::string KLVServices::read(const char* function) const {
    platform::HostPage& page = *context_.platform->page;
    return page.available() ? page.ask(function).text() : "";
}

std::string KLVServices::start(const char* function, const Value& options, std::string errors) {
    if (!errors.empty()) return errors;
    return call(function, {options}) ? STATUS_OK : "No page answers\n";
}

void KLVServices::offer(const std::string& name, Answer called) {
    context_.platform->page->offer(name, [game = weak_from_this(), called = std::move(called)](const Arguments& arguments) {
        if (const auto runs = game.lock()) called(arguments.empty() ? Value() : arguments.front());
        return Value();
    });
}

// What can end only once, in one of several ways.
void KLVServices::offerOnce(const std::vector<std::pair<std::string, Answer>>& ends) {
    for (const auto& [name, answer] : ends)
        offer(name, [page = context_.platform->page.get(), ends, answer = answer](const Value& told) {
            for (const auto& end : ends) page->offer(end.first, {});
            answer(told);
        });
}

bool KLVServices::init(std::string_view game) {
    const frame::SystemContext& system = context_.systemContext;
    if (!context_.platform->page->available()) return false;
    // A page that fails in this may sell and give all the same.
    call("KLV.data.register", {game, system.parameters["serverUrl"], system.playerId});
    offer("giftsSent", base::guarded(this, [this](const Value& friends) {
              std::vector<std::string> ids;
              for (const Value& id : friends.items()) ids.push_back(id.text());
              context_.room<Gifts>().sent(ids);
          }));
    context_.nativeShell->game.showBank = [this](std::string_view tab, std::string_view) {
        const std::string currency = base::lowerCase(tab) == "soft" ? "soft" : "hard";
        const store::Sales& sales = context_.room<store::Sales>();
        if (sales.hasCurrencySale() && sales.isCurrencyOnSale("ps_" + currency + "Cash")) return store::PopupCurrencySale::show(context_);
        showMonetization(currency);
    };
    context_.dispatcher->once("meta.data.ready", base::on<&KLVServices::leadToOffer>(this));
    return true;
}

// ---- People

void KLVServices::getPeople(const char* function, const char* callback, const char* event, const Arguments& arguments) {
    offer(callback, base::guarded(this, [this, event](const Value& people) { context_.dispatcher->dispatchKeyEvent(event, people); }));
    call(function, arguments);
}

void KLVServices::getAppFriends() {
    getPeople("KLV.data.getAppFriends", "handleFriends", "friends.data", {callbackNamed("handleFriends"), friendFields()});
}
void KLVServices::getNonAppFriends() {
    getPeople("KLV.data.getNonAppFriends", "handleNonAppFriends", "non.app.friends.data",
              {callbackNamed("handleNonAppFriends"), friendFields()});
}
void KLVServices::getUsers(const std::vector<std::string>& ids) {
    getPeople("KLV.data.getUsers", "handleUserData", "user.data", {valuesOf(ids), callbackNamed("handleUserData")});
}
void KLVServices::getUsers(const std::vector<std::string>& ids, Answer people) {
    const std::string callback = "handleUsers" + std::to_string(++questions_);
    offerOnce({{callback, std::move(people)}});
    call("KLV.data.getUsers", {valuesOf(ids), callbackNamed(callback)});
}

void KLVServices::getFriends(Answer friends) {
    offerOnce({{"handleAllFriends", std::move(friends)}});
    call("KLV.data.getFriends", {callbackNamed("handleAllFriends")});
}

void KLVServices::getViewerData(Answer viewer) {
    offerOnce({{"getViewerDataCallback", std::move(viewer)}});
    call("KLV.data.getViewer", {Value::record({{"fields", "profile_pic"}}), callbackNamed("getViewerDataCallback")});
}

// ---- Dialogs

std::string KLVServices::startGifting(std::string_view type, std::string_view gift,
                                      const std::optional<std::vector<std::string>>& recipients, std::string_view choice) {
    Value options = Value::record();
    for (const auto& [name, text] : {std::pair{"giftingType", type}, {"giftId", gift}, {"friendSelectType", choice}})
        if (!text.empty()) options.set(name, text);
    if (recipients) options.set("recipientIds", valuesOf(*recipients));
    return start("PAGE.startGifting", options,
                 unlessOneOf({"send", "request"}, "giftingType", type) + unlessOneOf({"req1", "req2"}, "friendSelectType", choice));
}

std::string KLVServices::transferItem(const Value& item) {
    return start("PAGE.startItemTransfer", item, checkForErrors(item, {"itemName", "recipientId", "itemId"}));
}

std::string KLVServices::startStaffing(const Value& request) { return start("PAGE.startStaffing", request, checkForErrors(request)); }

void KLVServices::startInvite(Answer invited, Answer cancelled) {
    offerOnce({{"inviteFriendsCb", std::move(invited)}, {"inviteFriendsCancelCb", std::move(cancelled)}});
    call("PAGE.startInvite", {Value::record({{"inviteType", "plain"},
                                             {"callback", callbackNamed("inviteFriendsCb")},
                                             {"cancelCallback", callbackNamed("inviteFriendsCancelCb")}})});
}

void KLVServices::startInvitesWithRecipients(const std::vector<std::string>& recipients) {
    Value options = Value::record({{"inviteType", "plain"}});
    if (!recipients.empty()) options.set("recipientIds", valuesOf(recipients));
    call("PAGE.startInvite", {options});
}

// ---- What the page sells

void KLVServices::showSalePopup(Answer finished, Answer cancelled) {
    offerOnce({{"currencySaleCb", std::move(finished)}, {"currencySaleCancelCb", std::move(cancelled)}});
    call("KLV.insertMonetization",
         {"divCurrencySale", "bonus", callbackNamed("currencySaleCb"), Value(), callbackNamed("currencySaleCancelCb"), "hard"});
}

void KLVServices::showSaleModal(std::string_view zone, Answer closed) {
    offerOnce({{"showSaleModalCallback", std::move(closed)}});
    call("PAGE.showSaleModal", {zone, callbackNamed("showSaleModalCallback")});
}

// Without a game server nobody would bring what was paid.
bool KLVServices::sell(const char* function, const Arguments& arguments) {
    using screens::PopupSystemFeedback;
    const bool hasServer = context_.systemContext.useRealServer, isSold = context_.platform->page->has(function);
    if (hasServer && call(function, arguments)) return true;
    PopupSystemFeedback::showInTurn(context_, !hasServer ? PopupSystemFeedback::PBC_PURCHASE_DENIED
                                              : isSold   ? PopupSystemFeedback::PBC_PURCHASE_FAILED
                                                         : "s_bank_no_store");
    return false;
}

bool KLVServices::openPaymentDialog(std::int32_t id, const Value& payment, Answer answered) {
    offerOnce({{"openPaymentDialogCallback", std::move(answered)}});
    return sell("KLV.monetizationOpenPaymentDialog", {id, payment, Value::record(), callbackNamed("openPaymentDialogCallback")});
}

// A button on the map, from the moment when the page says so until it is tapped; the page is asked with every map. The content can say
// so, too: with the first constant the button is simply there, with the second one for the same reason as if the page had answered.
void KLVServices::leadToOffer() {
    const auto ask = [this] {
        const auto isOn = [this](const char* constant) { return context_.metaData->getConstantsBoolean(constant); };
        const auto answered = [this](const Value& eligible) {
            hasOffer_ = eligible.truthy();
            if (hasOffer_) analytics::ZestBIEvents(context_.systemContext).logNppDisplay();
        };
        if (isOn("c_override_disable_npp")) {
            hasOffer_ = true;
        } else if (isOn("c_override_activate_npp")) {
            answered(true);
        } else {
            offer("provideNPPBannerResponse", base::guarded(this, answered));
            call("Orbelle.sendSocialAction", {"nppbanner", Value::record(), callbackNamed("provideNPPBannerResponse")});
        }
    };
    context_.dispatcher->addKeyListener("map_shown", base::guarded(this, ask));
    const auto show = [this] {
        analytics::ZestBIEvents(context_.systemContext).logNppClick();
        hasOffer_ = !showNPPModal();
    };
    context_.hudView->lead("btn_sale", {.tap = base::guarded(this, show), .open = [this] { return hasOffer_; }});
}

// ---- What others should hear

void KLVServices::publishTollGateViral(bool isSpecialLocation, bool isEnd) {
    const char* const special = isEnd ? "completed_special_gate_final_video" : "completed_special_gate_video";
    call("PAGE.publishNewsfeed", {isSpecialLocation ? special : "completed_toll_gate"});
}

void KLVServices::publishNewsfeed(std::string_view name, std::string_view level, std::string_view score) {
    call("PAGE.publishNewsfeed", {name, Value::record({{"level", level}, {"score", score}})});
}

void KLVServices::publishOpenGraphAction(std::string_view event, const Value& options) {
    if (call("PAGE.publishCustomOpenGraph", {event, options}))
        context_.log->info("published open graph viral", this);
    else
        context_.log->error("Did not publish open graph Viral", this);
}

void KLVServices::publishActivity(const Value& activity) {
    call("Kellvane.virals.publishActivity", {activity["eventType"], activity["eventParams"], activity});
}

void KLVServices::sendScore(std::int32_t score) { call("Orbelle.sendSocialAction", {"score", Value::record({{"score", score}})}); }

void KLVServices::bind(std::string_view event, Answer happened) {
    const std::string name = "on." + std::string(event);
    offer(name, std::move(happened));
    call("PAGE.bind", {event, callbackNamed(name)});
}

}  // namespace social
