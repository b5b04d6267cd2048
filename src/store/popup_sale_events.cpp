#include "store/popup_sale_events.h"

#include "analytics/in_game_bi_tracking.h"
#include "store/popup_currency_sale.h"
#include "store/sales.h"

namespace store {

PopupSaleEvents::PopupSaleEvents(game::CorvaneContext& context)
    : Popup(context, {.id = "saleEventPopup", .clip = "popup_sale_event"}), countdown_(context) {
    buttons_ = {{"btn_close"}, {"s_buy", [this] { buy(); }}};
}

void PopupSaleEvents::initEveryTime() {
    setIcon("img_container_event", "img_generic_sale_image");
    setTextField("txt_amount", "s_buy");
    setDefaultButton("s_buy");
    countdown_.start(Sales::getSaleEndDate(context_.room<Sales>().getGenericSaleDate()), base::on<&PopupSaleEvents::updateTimer>(this),
                     base::on<&PopupSaleEvents::close>(this));
}

void PopupSaleEvents::buy() {
    analytics::InGameBITracking(context_.systemContext).trackGameAction("sale_pop_up", "buy_button_click");
    close();
    if (!context_.room<Sales>().hasCurrencySale()) return;
    if (context_.webVersion) return PopupCurrencySale::show(context_);
    context_.nativeShell->showInAppProducts("hard", "mapView.showSalePopup");
}

}  // namespace store
