#include "store/popup_new_payer_deal.h"

#include <cmath>

#include "analytics/in_game_bi_tracking.h"
#include "map/hud_view.h"
#include "services/iin_app_purchase_manager.h"
#include "services/in_app_purchase_utils.h"
#include "store/packs.h"
#include "store/sales.h"

namespace store {

PopupNewPayerDeal::PopupNewPayerDeal(game::CorvaneContext& context)
    : Popup(context, {.id = POPUP_ID, .clip = "popup_new_payer_deal", .costs = {"btn_purchase"}}) {
    buttons_ = {{"btn_close"}, {"btn_purchase", [this] { purchase(); }}};
}

void PopupNewPayerDeal::show(game::CorvaneContext& context, base::Callback<void()> closed, bool force) {
    const Sales& sales = context.room<Sales>();
    if (!force && !sales.hasNewPlayerDeal()) return;
    PopupNewPayerDeal& popup = getInstance(context);
    popup.deal_ = sales.getNewPayerDealMobileBundleItem();
    if (!popup.deal_) return context.log->info(".show: there is no deal for new payers", &popup);
    popup.afterClose(std::move(closed));
    popup.open();
}

std::vector<std::string> PopupNewPayerDeal::getAssetList() { return deal_->rowBundleData->images; }

void PopupNewPayerDeal::initEveryTime() {
    const content::MobileBundlesVO& bundle = *deal_->rowBundleData;
    for (std::size_t i = 0;; ++i) {
        const std::string number = std::to_string(i + 1);
        stage::Container* const plate = fetchImgCont(nullptr, "img_container_" + number);
        if (!plate) break;  // there are only so many
        const bool hasPicture = i < bundle.images.size();
        screens::ScreenArt::showDob(clips::FindChild::byName("txt_qty_" + number, clip()), false);
        screens::ScreenArt::showDob(plate, hasPicture);
        setTextField("s_new_payer_deal_desc_" + number, i < bundle.reward.size() ? describeReward(context_, bundle, i) : "");
        if (hasPicture) setIcon("img_container_" + number, bundle.images[i]);
    }
    setDefaultButton("btn_purchase");
    fill();
    auto* const manager = context_.nativeShell->getInAppPurchaseManager();
    if (manager && !manager->getProducts()) manager->whenProductsAreKnown(base::on<&PopupNewPayerDeal::fill>(this));
}

// What it costs, and what it would cost otherwise. There is nothing to buy until the store has told its price.
void PopupNewPayerDeal::fill() {
    if (!isOpen()) return;
    const auto* const point = context_.room<Sales>().web.newPayerDeal.insteadOf(deal_->rowData->oldCurrencyAmount);
    const double normal = base::wholeNumber(deal_->rowData->normalPrice);
    const double price = base::wholeNumber(point ? point->price : deal_->rowData->premiumPrice);
    const bool isCheaper = normal > price;
    const auto show = [this](const char* part, bool shown) { screens::ScreenArt::showDob(clips::FindChild::byName(part, clip()), shown); };
    show("btn_purchase", point || deal_->isSold());
    show("txt_new_payer_deal", isCheaper && (point || services::InAppPurchaseUtils::isInOwnCurrency(context_, deal_->priceFormatted())));
    show("component_monetization_discount", isCheaper);
    setTextField("txt_amount", point ? services::InAppPurchaseUtils::formatPrice(context_, price) : deal_->priceFormatted());
    if (!isCheaper) return;
    setTextField("txt_new_payer_deal", "(" + context_.metaData->getStringValue("s_new_payer_deal_old", "s_new_payer_deal_old") + " " +
                                           services::InAppPurchaseUtils::formatPrice(context_, normal) + ")");
    setTextField("txt_percent", context_.viewMaster->getNumberFormatter().percent(std::floor((1 - price / normal) * 100 + 0.5)));
}

// Once: the store tells how it went. When nothing was sold, the deal still stands.
void PopupNewPayerDeal::purchase() {
    analytics::InGameBITracking(context_.systemContext).trackGameAction("popupNewPayerDeal", "modal_purchase");
    if (context_.webVersion) return purchaseOnPage();
    disconnectButton("btn_purchase");
    screens::ScreenArt::showDob(clips::FindChild::byName("btn_purchase", clip()), false);
    const auto again = [this] {
        if (!isOpen()) return;
        connectButtons();
        fill();
    };
    context_.nativeShell->getInAppPurchaseManager()->buyProduct(deal_->rowData->productId, POPUP_ID, false, base::guarded(this, again));
}

// All that was bought comes from the server: anybody in the page could say that it is paid.
void PopupNewPayerDeal::purchaseOnPage() {
    WebOffers& web = context_.room<Sales>().web;
    const auto paid = [this, &web] {
        web.newPayerDeal.available = false;
        context_.hudView->update();
    };
    if (const auto* const point = web.newPayerDeal.withPrice(deal_->rowData->premiumPrice))
        web.pay(web.newPayerDeal, *point, deal_->rowData->productId, paid);
    slideOutThenClose();
}

}  // namespace store
