#include "store/web_offers.h"

#include <algorithm>

#include "assets/asset_loader.h"
#include "assets/load_item.h"
#include "base/encoding.h"
#include "base/numbers.h"
#include "commands/player_values.h"
#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "frame/mobile_context.h"
#include "frame/system_const.h"
#include "game/corvane_context.h"
#include "map/hud_view.h"
#include "map/map_event_handler.h"
#include "social/klv_services.h"
#include "store/popup_currency_sale.h"
#include "store/sales.h"

namespace store {

using base::Value;

const WebOffers::PricePoint* WebOffers::Offer::withPrice(std::string_view price) const {
    const auto point = std::ranges::find_if(
        pricePoints, [wanted = base::wholeNumber(price)](const PricePoint& one) { return base::wholeNumber(one.price) == wanted; });
    return point == pricePoints.end() ? nullptr : &*point;
}

const WebOffers::PricePoint* WebOffers::Offer::insteadOf(double originalPoints) const {
    const auto point = std::ranges::find_if(
        pricePoints, [originalPoints](const PricePoint& one) { return base::wholeNumber(one.originalPoints) == originalPoints; });
    return point == pricePoints.end() ? nullptr : &*point;
}

void WebOffers::ask() {
    if (!context_.isFacebookVersion()) return;
    social::KLVServices& page = context_.room<social::KLVServices>();
    page.offer("showCurrencySalePopup", [this] { context_.mapEvents->addMapShownCallback([this] { PopupCurrencySale::show(context_); }); });
    page.offer("gamedatachange", [this] { fetchGoods(); });  // it has sold something itself
    const std::string address = context_.systemContext.mobileContext->systemConfiguration("CURRENCY_SALE_URL");
    if (address.empty()) return;
    const content::MetaData& content = *context_.metaData;
    const auto money = [&content](const char* constant) { return content.getConstantsBoolean(constant, true) ? "hard" : "soft"; };
    const struct {
        const char* key;
        Offer& offer;
        std::string currency, zone;
        const char* log;
    } requests[] = {
        {"currencySale.available", currencySale, money("c_web_sale_is_currency_hardcash"),
         content.getConstantsString("c_web_sale_zone", "bonus"), ".handleURLLoaded: sale available: "},
        {"npd.available", newPayerDeal, money("c_web_new_payer_deal_is_currency_hardcash"),
         content.getConstantsString("c_web_new_payer_deal_zone"), ".handleNPDSaleURLLoaded: new payer deal available: "},
        {"fbBundleSale.available", bundleSale, content.getConstantsString("c_web_bunde_is_currency_type", "special_offer"),
         content.getConstantsString("c_bundle_web_zone", "bonus"), ".handleFBBundleSaleURLLoaded: FB Bundle sale available: "},
    };
    for (const auto& request : requests) {
        request.offer = {};  // what an earlier start was offered
        std::string url = address + "app=quill&network=facebook";
        for (const auto& [name, value] :
             {std::pair{"userId", context_.systemContext.playerId}, {"currency", request.currency}, {"zone", request.zone}})
            url += std::string("&") + name + "=" + base::uriEncode(value);
        context_.systemContext.assetLoader->loadText(
            request.key, url, [this, &offer = request.offer, log = request.log](const assets::LoadItem& item) { read(offer, item, log); },
            true, true);
    }
}

void WebOffers::read(Offer& offer, const assets::LoadItem& item, const char* log) const {
    Value answer;
    try {
        answer = base::parseJson(item.data);
    } catch (const base::ParseError& error) {
        return context_.log->info(item.key + ": " + error.what());
    }
    context_.log->info(log + answer["available"].text());
    if (answer["result"].text() != "success" || !answer["available"].truthy()) return;
    offer = {.available = true, .paymentData = item.data};
    for (const Value& point : answer["price_points"].items())
        offer.pricePoints.push_back({point["id"].text(), point["price"].text(), point["points"].text(), point["original_points"].text()});
    if (&offer == &currencySale) context_.dispatcher->dispatchKeyEvent("web_sale_available");
}

void WebOffers::fetchGoods() const {
    constexpr int askThreeTimes = 3;
    context_.dispatcher->dispatchKeyEvent(frame::SystemConst::EVENT_GAME_DATA_CHANGE, askThreeTimes);
}

void WebOffers::pay(const Offer& offer, const PricePoint& point, const std::string& product, base::Callback<void()> paid) const {
    const auto remember = [this, isNamed = !product.empty()](const std::string& pending) {
        if (isNamed) context_.playerDataPersistence->setPlayerString("FBBUNDLE", pending, true);
    };
    remember(product);
    const auto answered = [this, remember, paid = std::move(paid)](const Value& payment) {
        if (!payment.has("payment_id")) return remember({});
        fetchGoods();
        paid();
    };
    if (!context_.room<social::KLVServices>().openPaymentDialog(base::parseInt(point.id), offer.paymentData, answered)) remember({});
}

void WebOffers::payOnSale(const PricePoint& point) {
    pay(currencySale, point, {}, [this] {
        currencySale.available = false;
        context_.hudView->update();
    });
}

}  // namespace store
