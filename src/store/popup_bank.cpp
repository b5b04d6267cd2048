#include "store/popup_bank.h"

#include "map/hud_view.h"

namespace store {

PopupBank::PopupBank(game::CorvaneContext& context) : Popup(context, {.id = "popupBank", .clip = "popup_bank"}, "tab_group_iap") {
    buttons_ = {{"btn_close"}, {"s_payment_screen_earn_cash", {}, [] { return false; }}};
    panels_ = {
        {"HARD", [this] { return std::make_shared<screens::UITabWindowBase>(*this); }},
        {"SOFT", [this] { return std::make_shared<screens::UITabWindowBase>(*this); }},
        {"BUNDLE", [this] { return std::make_shared<screens::UITabWindowBase>(*this); }, [] { return false; }},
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
    TabbedPopup::initEveryTime();
}

}  // namespace store
