#include "store/popup_buy_supplies.h"

#include "content/timed_resources.h"
#include "screens/popup_fake_notifications_allow_prompt.h"
#include "services/inotifications.h"
#include "social/social_screens.h"
#include "store/popup_watch_and_earn.h"
#include "store/refill.h"

namespace store {

using analytics::ZestBIEvents;
using clips::FindChild::byName;

PopupBuySupplies::PopupBuySupplies(game::CorvaneContext& context)
    : Popup(context, {.id = "popupOutOfEnergy", .clip = "popup_outofenergy", .costs = {"btn_buy"}}) {
    buttons_ = {
        {"btn_close", [this] { leave(); }, {}, "PBS.close"},
        {"btn_buy", [this] { buy(); }, {}, "PBS.buy"},
        {"btn_ask", [this] { ask(); }, {}, "PBS.ask"},
        {"btn_watch", [this] { watch(); }},
    };
}

void PopupBuySupplies::show(game::CorvaneContext& context, base::Callback<void()> filled) {
    PopupBuySupplies& popup = getInstance(context);
    if (popup.isOpen()) return;
    popup.filled_ = std::move(filled);
    popup.open();
}

void PopupBuySupplies::initEveryTime() {
    const bool hasFriends = context_.room<social::SocialScreens>().hasFriends();
    clip()->gotoAndStop(!hasFriends ? "alone" : PopupWatchAndEarn::isOffered(context_) ? "watch" : "regular");
    context_.viewMaster->convertTextFields(clip());
    setTextField("btn_ask", "s_energy_askfriends");
    setTextField("btn_watch", "s_buy_supplies_watch_ad");
    connectButtons();
    setDefaultButton("btn_buy");
    showRefill();
    context_.dispatcher->addKeyListener("scalar_updated", base::on<&PopupBuySupplies::valueChanged>(this));
    const Pack offer = makeRefill(context_);
    offered_ = base::numberToText(offer.item.amount) + " " + offer.item.uid;
    log(ZestBIEvents::ACTION_MODAL_SHOWN);
}

void PopupBuySupplies::removeConnections() {
    context_.dispatcher->removeKeyListener("scalar_updated", base::on<&PopupBuySupplies::valueChanged>(this));
}

// Time, friends and films bring energy, too: what is missing costs less then.
void PopupBuySupplies::valueChanged(const std::string&, const base::Value& change) {
    if (change["uid"].text() == makeRefill(context_).item.uid) showRefill();
}

void PopupBuySupplies::showRefill() {
    const Pack offer = makeRefill(context_);
    const double full = context_.timedResources->max(), present = context_.scalarUtil->getScalar(offer.item.uid);
    showPrice(context_, byName<stage::Container>("btn_buy", clip()), offer.cost);
    setTextField("txt_supplies", base::numberToText(present) + "/" + base::numberToText(full));
    if (auto* const fill = byName("supplies_fill", clip()))
        clips::ViewUtils::updateMeterBar(context_.systemContext, fill->shared(), present, full);
    if (offer.item.amount == 0) disableButton("btn_buy");
}

void PopupBuySupplies::buy() {
    if (!buyRefill(context_, byName("btn_buy", clip()))) return;
    log(ZestBIEvents::ACTION_MODAL_BUY_DIRECT);
    if (filled_) slideOutThenClose(std::exchange(filled_, nullptr));
}

void PopupBuySupplies::ask() {
    log(ZestBIEvents::ACTION_MODAL_ASK_FRIENDS);
    context_.room<social::SocialScreens>().sendToFriends(social::SOMARequestType::MATERIALS, makeRefill(context_).item.uid, *this);
}

void PopupBuySupplies::watch() {
    log(ZestBIEvents::ACTION_MODAL_WATCH_AD);
    PopupWatchAndEarn::show(context_, "ia_out_of_energy_selected");
}

void PopupBuySupplies::leave() {
    log(ZestBIEvents::ACTION_MODAL_CLOSED);
    slideOutThenClose([this] {
        if (context_.nativeShell->notifications->canShowFakeNotificationPromptFromPopup())
            screens::PopupFakeNotificationsAllowPrompt::show(context_);
    });
}

void PopupBuySupplies::log(const char* action) const {
    const content::Scalar cost = makeRefill(context_).cost;
    const bool affordable = context_.scalarUtil->getScalar(cost.uid) >= cost.amount;
    ZestBIEvents(context_.systemContext).logPopupInteraction(action, description_.id, offered_, affordable ? "true" : "false");
}

}  // namespace store
