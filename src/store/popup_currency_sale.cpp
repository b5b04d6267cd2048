#include "store/popup_currency_sale.h"

#include <cmath>

#include "map/hud_view.h"
#include "services/in_app_purchase_model.h"
#include "services/in_app_purchase_utils.h"
#include "store/sales.h"

namespace store {
namespace {

constexpr std::size_t places = 3;

}  // namespace

PopupCurrencySale::PopupCurrencySale(game::CorvaneContext& context)
    : Popup(context, {.id = "currencySalePopup", .clip = "popup_sale", .costs = {"purchase_btn1", "purchase_btn2", "purchase_btn3"}}),
      countdown_(context) {
    const WebOffers::Offer& sale = context.room<Sales>().web.currencySale;
    buttons_ = {{"btn_close", {}, {}, "sale_close_click"}};
    for (std::size_t i = 0; i < places; ++i)
        buttons_.push_back({"purchase_btn" + std::to_string(i + 1), [this, i] { purchase(i); },
                            [&sale, i] { return i < sale.pricePoints.size(); }, "sale_buy_now" + std::to_string(i + 1)});
}

// The pack that costs the same without the sale
std::string PopupCurrencySale::pictureOf(const WebOffers::PricePoint& point) const {
    const services::InAppPurchaseModel& catalogue = *context_.nativeShell->iapModel;
    const auto pack = catalogue.getItemByAmount(base::parseInt(point.originalPoints), catalogue.ofThisStore());
    return pack ? pack->rowData->image : "";
}

std::vector<std::string> PopupCurrencySale::getAssetList() {
    std::vector<std::string> pictures;
    for (const auto& point : context_.room<Sales>().web.currencySale.pricePoints)
        if (std::string picture = pictureOf(point); !picture.empty()) pictures.push_back(std::move(picture));
    return pictures;
}

void PopupCurrencySale::initEveryTime() {
    const Sales& sales = context_.room<Sales>();
    const auto& points = sales.web.currencySale.pricePoints;
    if (points.empty()) return close();
    for (std::size_t i = 0; i < places; ++i) {
        const std::string number = std::to_string(i + 1);
        auto* const pack = fetchImgCont(nullptr, "component_item_sale" + number);
        screens::ScreenArt::showDob(pack, i < points.size());
        if (!pack || i >= points.size()) continue;
        const double now = base::wholeNumber(points[i].points), before = base::wholeNumber(points[i].originalPoints);
        setTextField("txt_qty_new", services::InAppPurchaseUtils::formatAmount(context_, now), pack);
        setTextField("txt_qty_old", services::InAppPurchaseUtils::formatAmount(context_, before), pack);
        setTextField("txt_percent", context_.viewMaster->getNumberFormatter().percent(std::floor(now / before * 100 - 100 + 0.5)), pack);
        setTextField("txt_amount", services::InAppPurchaseUtils::formatPrice(context_, base::wholeNumber(points[i].price)),
                     fetchImgCont(nullptr, "purchase_btn" + number));
        setIcon("img_container", pictureOf(points[i]), pack);
    }
    countdown_.start(Sales::getSaleEndDate(sales.getWebSaleDate()), base::on<&PopupCurrencySale::updateTimer>(this),
                     base::on<&PopupCurrencySale::close>(this));
}

void PopupCurrencySale::purchase(std::size_t index) {
    WebOffers& web = context_.room<Sales>().web;
    web.payOnSale(web.currencySale.pricePoints[index]);
    slideOutThenClose();
}

}  // namespace store
