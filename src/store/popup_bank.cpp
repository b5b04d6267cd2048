#include "store/popup_bank.h"

#include "map/hud_view.h"
#include "services/iin_app_purchase_manager.h"
#include "services/itap_joy_manager.h"
#include "store/bank_tab_bundles.h"
#include "store/bank_tab_currency_base.h"
#include "store/sales.h"

namespace store {

PopupBank::PopupBank(game::CorvaneContext& context)
    : Popup(context, {.id = "popupBank", .clip = "popup_bank", .costs = {"btn_purchase"}}, "tab_group_iap") {
    const auto isOnSale = [&context](const char* currency) {
        return [&context, currency] { return context.room<Sales>().hasCurrencySale() && context.room<Sales>().isCurrencyOnSale(currency); };
    };
    const auto hasBundle = [&context] { return context.room<Sales>().isMobileBundleAvailable(); };
    const auto showOfferWall = [&context] {
        if (auto* const wall = context.nativeShell->getTapJoyManager()) wall->showOfferWall();
    };
    const auto earn = [this, showOfferWall] { slideOutThenClose(showOfferWall); };
    buttons_ = {{"btn_close"}, {"s_payment_screen_earn_cash", earn, [] { return false; }}};
    panels_ = {
        {TAB_TYPE_HARD, [this] { return std::make_shared<BankTabHardCurrency>(*this); }, {}, isOnSale("ps_hardCash")},
        {TAB_TYPE_SOFT, [this] { return std::make_shared<BankTabSoftCurrency>(*this); }, {}, isOnSale("ps_softCash")},
        {TAB_TYPE_BUNDLES, [this] { return std::make_shared<BankTabBundles>(*this); }, hasBundle, hasBundle},
    };
}

void PopupBank::show(game::CorvaneContext& context, std::string_view currencyType, std::string_view locationCaller) {
    PopupBank& bank = getInstance(context);
    bank.logLocationCaller = locationCaller.empty() ? "popupBank" : locationCaller;
    bank.open(currencyType);
}

void PopupBank::initEveryTime() {
    newButtonEffects();
    context_.hudView->displayInventoryOverPopup(*clip());
    const auto* const manager = context_.nativeShell->getInAppPurchaseManager();
    screens::ScreenArt::showDob(clips::FindChild::byName("s_bank_test_store", clip()), manager && !manager->isPaid());
    TabbedPopup::initEveryTime();
}

}  // namespace store
