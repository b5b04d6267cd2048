#include "store/popup_buy_supplies.h"

#include "content/timed_resources.h"
#include "map/locations.h"
#include "screens/popup_fake_notifications_allow_prompt.h"
#include "services/inotifications.h"

namespace store {

using analytics::ZestBIEvents;
using clips::FindChild::byName;

PopupBuySupplies::PopupBuySupplies(game::CorvaneContext& context)
    : Popup(context, {.id = "popupOutOfEnergy", .clip = "popup_outofenergy"}) {
    buttons_ = {
        {"btn_close", [this] { leave(); }, {}, "PBS.close"},
        {"btn_buy", [this] { buyRefill(); }, {}, "PBS.buy"},
    };
}

void PopupBuySupplies::show(game::CorvaneContext& context, base::Callback<void()> filled) {
    PopupBuySupplies& popup = getInstance(context);
    if (popup.isOpen()) return;
    popup.filled_ = std::move(filled);
    popup.open();
}

// A larger store of energy makes each unit of it cheaper.
Pack PopupBuySupplies::refill() const {
    const char* const supply = context_.mapLocations->getLevelStartSupplyType();
    const int usual = base::toInt32(context_.metaData->getConstantsNumber("c_supplies_max", 50)), full = context_.timedResources->max();
    const int missing = std::max(0, full - base::toInt32(context_.scalarUtil->getScalar(supply)));
    return makePack(context_, supply, missing, full > 0 ? usual / static_cast<double>(full) : 1);
}

void PopupBuySupplies::initEveryTime() {
    clip()->gotoAndStop("alone");  // neither friends nor films can help yet
    setDefaultButton("btn_buy");
    showRefill();
    const Pack offer = refill();
    offered_ = base::numberToText(offer.item.amount) + " " + offer.item.uid;
    log(ZestBIEvents::ACTION_MODAL_SHOWN);
}

void PopupBuySupplies::showRefill() {
    const Pack offer = refill();
    const double full = context_.timedResources->max(), present = context_.scalarUtil->getScalar(offer.item.uid);
    showPrice(context_, byName<stage::Container>("btn_buy", clip()), offer.cost);
    setTextField("txt_supplies", base::numberToText(present) + "/" + base::numberToText(full));
    if (auto* const fill = byName("supplies_fill", clip()))
        clips::ViewUtils::updateMeterBar(context_.systemContext, fill->shared(), present, full);
    if (offer.item.amount == 0) disableButton("btn_buy");
}

void PopupBuySupplies::buyRefill() {
    const Pack offer = refill();
    if (offer.item.amount == 0 || !buy(context_, offer, byName("btn_buy", clip()))) return;
    context_.timedResources->saveUpdateTime();
    const auto value = [this](const content::Scalar& scalar) { return base::toInt32(context_.scalarUtil->getScalar(scalar.uid)); };
    ZestBIEvents(context_.systemContext)
        .logBuySuppliesForCash(offer.cost.uid, base::toInt32(offer.cost.amount), value(offer.cost), base::toInt32(offer.item.amount),
                               value(offer.item), context_.mapLocations->highestLevel());
    log(ZestBIEvents::ACTION_MODAL_BUY_DIRECT);
    showRefill();
    if (filled_) slideOutThenClose(std::exchange(filled_, nullptr));
}

void PopupBuySupplies::leave() {
    log(ZestBIEvents::ACTION_MODAL_CLOSED);
    slideOutThenClose([this] {
        if (context_.nativeShell->notifications->canShowFakeNotificationPromptFromPopup()) screens::PopupFakeNotificationsAllowPrompt::show(context_);
    });
}

void PopupBuySupplies::log(const char* action) const {
    const content::Scalar cost = refill().cost;
    const bool affordable = context_.scalarUtil->getScalar(cost.uid) >= cost.amount;
    ZestBIEvents(context_.systemContext).logPopupInteraction(action, description_.id, offered_, affordable ? "true" : "false");
}

}  // namespace store
