/*
 * Shows the store's bundle inside the newspaper, on a tile that already lies on the page. The tile
 * starts hidden, and setupProducts shows it when a bundle with more than one reward is available.
 * A press on purchase is tracked here before the base class acts on it.
 */
#include "newspaper/newspaper_panel_bundle_items.h"

#include "analytics/in_game_bi_tracking.h"
#include "base/numbers.h"
#include "clips/find_child.h"
#include "content/rows/store_rows.h"
#include "content/scalar_util.h"
#include "store/sales.h"

namespace newspaper {

using clips::FindChild::byName;

namespace {

const std::string location = "popup_newspaper";

}  // namespace

NewspaperPanelBundleItems::NewspaperPanelBundleItems(screens::ClipEventHandler& paper) : BankTabBundles(paper, location) {}

std::shared_ptr<stage::Clip> NewspaperPanelBundleItems::makeTile() const {
    // Nothing is created: each call finds the same child of the page, or gives null if it isn't
    // there.
    auto* const tile = byName<stage::Clip>("component_bank_item_bundle", clip());
    return tile ? std::static_pointer_cast<stage::Clip>(tile->shared()) : nullptr;
}

// There is nothing on offer before the store has said so.
void NewspaperPanelBundleItems::initEveryTime() {
    // Hidden before the base class starts, so that this can't undo what setupProducts shows.
    screens::ScreenArt::showDob(makeTile().get(), false);
    BankTabBundles::initEveryTime();
}

// It may have ended or been bought since the paper opened.
void NewspaperPanelBundleItems::setupProducts() {
    if (!context_.room<store::Sales>().isMobileBundleAvailable()) return say("s_bank_no_products");
    context_.log->info("news papaer bundle available");
    BankTabBundles::setupProducts();
    // Even after the base class has set up its products there may be no bundle, or one without
    // data.
    if (!bundle_ || !bundle_->rowBundleData) return;
    screens::ScreenArt::showDob(makeTile().get(), bundle_->rowBundleData->reward.size() > 1);
    if (bundle_->rowBundleData->descr2.empty()) screens::ScreenArt::showDob(byName("s_bundle_limited_time", clip()), false);
}

bool NewspaperPanelBundleItems::selectItem(std::string_view name) {
    if (name == "btn_purchase" && bundle_)
        for (const std::string& text : bundle_->rowData->reward) {
            // Each reward of the bundle gets its own event, with uid and amount split from its
            // text.
            const content::Scalar reward = content::ScalarUtil::splitScalarString(text);
            analytics::InGameBITracking(context_.systemContext)
                .trackNewsPaperEvents("bundle", "bundle_pack", "money", {.currency = reward.uid, .amount = base::toInt32(reward.amount)});
        }
    return BankTabBundles::selectItem(name);
}

}  // namespace newspaper
