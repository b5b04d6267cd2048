#include "store/popup_fb_bundle_sale.h"

#include "commands/server_clock.h"
#include "map/hud_view.h"
#include "services/in_app_purchase_utils.h"
#include "store/packs.h"
#include "store/sales.h"

namespace store {

PopupFBBundleSale::PopupFBBundleSale(game::CorvaneContext& context)
    : Popup(context, {.id = "popup_fb_bundle_sale", .costs = {"btn_purchase"}}), countdown_(context) {
    buttons_ = {{"btn_close"}, {"btn_purchase", [this] { purchase(); }, [this] { return bundle_.has_value(); }}};
}

std::vector<std::string> PopupFBBundleSale::getAssetList() {
    bundle_ = context_.room<Sales>().getFBBundleItem();
    return bundle_ ? bundle_->rowBundleData->images : std::vector<std::string>();
}

void PopupFBBundleSale::initEveryTime() {
    auto* const tile = clips::FindChild::byName<stage::Clip>("component_bank_item_bundle", clip());
    const bool shows = tile && bundle_ && showBundle(context_, *tile, *bundle_->rowBundleData);
    for (const char* part : {"component_bank_item_bundle", "bg_bank_sale", "anim_bank_sale", "s_bundle_limited_time", "sale_timer_event"})
        screens::ScreenArt::showDob(clips::FindChild::byName(part, clip()), shows);
    if (!shows) return;
    connectButtons();  // those of this frame
    const std::string price = services::InAppPurchaseUtils::formatPrice(context_, base::wholeNumber(bundle_->rowData->premiumPrice));
    setTextField("btn_purchase", price);
    showNormalPrice(context_, *tile, *bundle_->rowData, price);
    setTextField("s_bundle_limited_time", bundle_->rowBundleData->descr2);
    setTextField("s_sale_timer", "s_bundle_timer");
    constexpr std::int64_t day = 24 * 60 * 60 * 1000;
    const auto window = bundle_->window();
    countdown_.start(window ? window->end : context_.serverClock->curServerTimeMS() + day, base::on<&PopupFBBundleSale::updateTimer>(this),
                     base::on<&PopupFBBundleSale::close>(this));
}

void PopupFBBundleSale::purchase() {
    WebOffers& web = context_.room<Sales>().web;
    const auto* const point = web.bundleSale.withPrice(bundle_->rowData->premiumPrice);
    if (!point || !context_.platform->page->available()) return;
    web.pay(web.bundleSale, *point, bundle_->rowData->productId, [this, &web] {
        if (!context_.metaData->getConstantsBoolean("c_web_bundle_multiple_purchase")) web.bundleSale.available = false;
        context_.hudView->update();
    });
    slideOutThenClose();
}

}  // namespace store
