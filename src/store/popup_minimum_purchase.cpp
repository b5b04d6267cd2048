#include "store/popup_minimum_purchase.h"

namespace store {

using analytics::ZestBIEvents;

struct PopupMinimumPurchase::Currency {
    std::string_view uid;
    const char *bankTab, *name, *imageConstant, *image;
};

namespace {

constexpr const char* id = "popupMinimumPurchase";

}  // namespace

PopupMinimumPurchase::PopupMinimumPurchase(game::CorvaneContext& context) : Popup(context, {.id = id, .clip = "popup_minimum_purchase"}) {
    buttons_ = {
        {"btn_close", [this] { leave(ZestBIEvents::ACTION_MODAL_CLOSED); }, {}, "PM.close"},
        {"s_minimum_purchase_earn", [this] { leave(ZestBIEvents::ACTION_MODAL_CLOSED); }, {}, "PM.close"},
        {"btn_purchase", [this] { context_.nativeShell->showInAppProducts(currency_->bankTab, id); }, {}, "PM.more"},
    };
}

void PopupMinimumPurchase::show(game::CorvaneContext& context, const std::vector<std::string>& costs, base::Callback<void()> closed) {
    static constexpr Currency currencies[] = {
        {"ps_hardCash", "HARD", "s_minimum_purchase_hard", "c_minimum_purchase_suggestion_off_generic_image_hard", "img_cash_iap_3"},
        {"ps_softCash", "SOFT", "s_minimum_purchase_soft", "c_minimum_purchase_suggestion_off_generic_image_soft", "img_coins_iap_1"},
    };
    const std::vector<std::string> missing = context.scalarUtil->getScalarsCostDifference(costs);
    const std::string uid = missing.empty() ? "" : content::ScalarUtil::splitScalarString(missing.back()).uid;
    const auto* const currency = std::ranges::find(currencies, uid, &Currency::uid);
    if (currency == std::end(currencies)) return context.log->info(".show: no money is missing, but \"" + uid + "\"");
    PopupMinimumPurchase& popup = getInstance(context);
    popup.currency_ = currency;
    popup.closed_ = std::move(closed);
    popup.open();
}

void PopupMinimumPurchase::initEveryTime() {
    const auto text = [this](const char* key) { return context_.metaData->getStringValue(key, key); };
    clip()->gotoAndStop("bank");
    setTextField("s_minimum_purchase_title", text("s_minimum_purchase_title") + " " + text(currency_->name));
    setTextField("txt_qty", currency_->name);
    setTextField("txt_amount", "s_go_to_store");
    setIcon("img_container", context_.metaData->getConstantsString(currency_->imageConstant, currency_->image));
    setDefaultButton("s_minimum_purchase_earn");
}

void PopupMinimumPurchase::leave(const char* action) {
    ZestBIEvents(context_.systemContext).logPopupInteraction(action, id);
    slideOutThenClose(std::exchange(closed_, nullptr));
}

}  // namespace store
