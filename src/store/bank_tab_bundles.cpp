#include "store/bank_tab_bundles.h"

#include "assets/ui_factory.h"
#include "clips/find_child.h"
#include "commands/server_clock.h"
#include "store/packs.h"
#include "store/sales.h"

namespace store {

using clips::FindChild::byName;

namespace {

constexpr const char* tileClip = "component_bank_item_bundle2";

}  // namespace

std::vector<std::string> BankTabBundles::getAssetList() {
    const auto bundle = context_.room<Sales>().getCurrentMobileBundle();
    return bundle && bundle->rowBundleData ? bundle->rowBundleData->images : std::vector<std::string>();
}

std::shared_ptr<stage::Clip> BankTabBundles::makeTile() const { return context_.uiFactory->getNewMovieClip(tileClip); }

void BankTabBundles::setupProducts() {
    bundle_ = context_.room<Sales>().getCurrentMobileBundle();
    if (bundle_ && !bundle_->isSold()) bundle_.reset();
    tile_ = bundle_ && bundle_->rowBundleData ? makeTile() : nullptr;
    if (!tile_ || !showBundle(context_, *tile_, *bundle_->rowBundleData)) return say("s_bank_no_products");
    showNormalPrice(context_, *tile_, *bundle_->rowData, bundle_->priceFormatted());
    setTextField("txt_label", bundle_->priceFormatted(), byName<stage::Clip>("btn_purchase", tile_.get()));
    showButton(true);
    if (!tile_->parent()) place(*tile_);

    constexpr std::int64_t day = 24 * 60 * 60 * 1000;
    const auto window = bundle_->window();
    const std::string& badge = bundle_->rowBundleData->descr2;
    showSaleDisplay("s_bundle_limited_time", "s_bundle_timer", window ? window->end : context_.serverClock->curServerTimeMS() + day);
    setTextField("txt_label", badge, byName<stage::Container>("s_bundle_limited_time", clip()));
}

// In the middle of the bank.
void BankTabBundles::place(stage::Clip& tile) const {
    const auto placeOf = [](const char* part, const stage::Container& in) { return byName(part, &in)->bounds(in); };
    const stage::Rect bank = placeOf("border", *clip()), room = placeOf("border", tile);
    tile.x = bank.x + (bank.width - room.width) / 2 - room.x;
    tile.y = placeOf("container_mask", *clip()).y - room.y;
    tile.name = tileClip;
    clip()->addChild(tile.shared());
}

// The bundle can't be bought twice: its button comes back only when nothing was sold.
bool BankTabBundles::selectItem(std::string_view name) {
    if (name != "btn_purchase" || !bundle_) return false;
    showButton(false);
    handlePurchaseClicked(*bundle_->rowData, false, base::guarded(this, [this] { showButton(true); }));
    return true;
}

void BankTabBundles::showButton(bool show) {
    auto* const button = tile_ ? byName<stage::Clip>("btn_purchase", tile_.get()) : nullptr;
    if (!button) return;
    screens::ScreenArt::showDob(button, show);
    show ? connectButton(*button) : disconnectButton(button->name, tile_.get());
}

void BankTabBundles::removeConnections() {
    BankTabBase::removeConnections();
    screens::ScreenArt::removeChild(tileClip, clip());
    tile_ = nullptr;
    bundle_.reset();
}

}  // namespace store
