#include "store/popup_market_buy.h"

namespace store {

using clips::FindChild::byName;

namespace {

constexpr const char* buyButton = "btn_buy";

}  // namespace

PopupMarketBuy::PopupMarketBuy(game::CorvaneContext& context)
    : Popup(context, {.id = "marketBuy", .clip = "popup_shop_buyPowerup", .costs = {buyButton}}) {
    buttons_ = {{"btn_close", [this] { close(); }, {}, "close_market_click"}, {buyButton, [this] { buy(); }, {}, "market_buy_hard_click"}};
}

void PopupMarketBuy::show(game::CorvaneContext& context, Offer offer) {
    PopupMarketBuy& popup = getInstance(context);
    popup.offer_ = std::move(offer);
    popup.open();
}

void PopupMarketBuy::initEveryTime() {
    const bool isHard = content::ScalarUtil::isScalarHardCurrency(offer_.cost.uid);
    setDefaultButton(isHard ? "btn_buy_for_hard" : "btn_buy_for_soft");
    setTextField("txt_name", offer_.name);
    setTextField("txt_description", offer_.description);
    setTextField("txt_quantity", offer_.quantity);
    setTextField("item_amount", " ");
    setIcon("img_container", offer_.image);
    initButton(byName<stage::Clip>(buyButton, clip()),
               {.icon = context_.scalarUtil->getImageForScalar(offer_.cost.uid), .cost = formatted(offer_.cost.amount)});
}

void PopupMarketBuy::buy() {
    const auto buy = offer_.buy;
    buy(*byName(buyButton, clip()));
    close();
}

}  // namespace store
