/*
 * Recommends one upgrade and sells it on the spot, or leads to the store for more. Each opening
 * draws set_ at random from the sets that are unlocked and not yet complete, and the display, the
 * price, the purchase and the link to the store all work from that choice. After a purchase the
 * panel celebrates for a moment and then draws the next step of the same set. While that runs,
 * nothing more can be bought.
 */
#include "newspaper/newspaper_panel_upgrade.h"

#include "analytics/in_game_bi_tracking.h"
#include "base/numbers.h"
#include "clips/find_child.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/rows/upgrade_rows.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "store/popup_store.h"
#include "store/purchase.h"
#include "store/upgrades.h"

namespace newspaper {

using clips::FindChild::byName;
using content::UpgradeSetVO;

NewspaperPanelUpgrade::NewspaperPanelUpgrade(screens::ClipEventHandler& paper) : UITabWindowBase(paper) {
    buttons_ = {{"s_upgrade", [this] { buy(); }, [this] { return isSoldHere(); }},
                {"s_more_options", [this] { showStore(); }, [this] { return isLandOpen(); }}};
}

bool NewspaperPanelUpgrade::isLandOpen() const {
    // A land is open once it has an unlocked level. Without a location row the answer is false.
    return context_.locationRow() && context_.mapLocations->findHighestUnlockedLevel(*context_.locationRow());
}

// Whoever only looks at a land that is still shut gets on in his own.
NewspaperPanelUpgrade::Sets NewspaperPanelUpgrade::sets() const {
    const auto* const land = isLandOpen() ? context_.locationRow() : context_.mapLocations->getLocationByLevel(context_.currLevel);
    Sets all = store::upgradeSetsOf(context_, "MACHINE", land);
    const Sets ingredients = store::upgradeSetsOf(context_, "INGREDIENT", land);
    all.insert(all.end(), ingredients.begin(), ingredients.end());
    return all;
}

std::vector<std::string> NewspaperPanelUpgrade::getAssetList() { return store::picturesOf(context_, sets()); }

// Machines help against the clock and where guests order what they want, ingredients bring more from each guest.
const UpgradeSetVO* NewspaperPanelUpgrade::recommend() const {
    const content::LevelsVO* const level = context_.levelRow();
    // Without a level, or with an order limit but no orders, the wish is for ingredients.
    const std::string_view wanted =
        level && (level->limitType == "timer" || (level->limitType == "order" && !level->orders.empty())) ? "MACHINE" : "INGREDIENT";
    Sets found = sets();
    // Sets with no step left and sets still locked go first, so the choice below is among things
    // that can be had now.
    std::erase_if(found, [this](const auto* set) { return !store::nextUpgradeOf(context_, *set) || !store::isUnlocked(context_, *set); });
    // The wanted type moves to the front, and the rest is dropped only if the front isn't empty.
    // With 2 machines and 3 ingredients and a wish for machines, the 2 remain; with no machine,
    // all 3 ingredients do.
    const auto others = std::ranges::stable_partition(found, [&](const auto* set) { return set->type == wanted; });
    if (others.begin() != found.begin()) found.erase(others.begin(), others.end());
    // The random number has to stay below 1 for the index to fit: 0.5 with 3 sets gives 1.5, cut
    // to 1.
    return found.empty() ? nullptr : found[static_cast<std::size_t>(context_.platform->random->next() * static_cast<double>(found.size()))];
}

// Where there is a choice between coins and gems, the store asks.
bool NewspaperPanelUpgrade::isSoldHere() const {
    const auto* const next = set_ ? store::nextUpgradeOf(context_, *set_) : nullptr;
    // Each entry is one way to pay, so exactly one means that there is nothing to choose. Without
    // a next step it isn't sold either.
    return next && store::pricesOf(*next).size() == 1;
}

void NewspaperPanelUpgrade::initEveryTime() {
    set_ = recommend();
    auto* const info = byName<stage::Clip>("upgrade_info", clip());
    if (info) set_ ? showUpgrade(*info) : showNone(*info);
}

void NewspaperPanelUpgrade::showUpgrade(stage::Clip& info) {
    // The frame is changed first, because the text fields and parts used below are looked up on
    // what it shows.
    info.gotoAndStop("upgrade_available");
    context_.viewMaster->convertTextFields(&info);
    // Null after the last step has been bought. The panel then says s_max_upgrade and shows
    // neither a cost nor stats.
    const auto* const next = store::nextUpgradeOf(context_, *set_);
    const content::UpgradeVO& upgrade = store::shownUpgradeOf(context_, *set_);
    setIcon("img_container", upgrade.image, &info);
    setTextField("txt_upgrade_title", upgrade.title, &info);
    setTextField("upgrade_txt", next ? set_->title : "s_max_upgrade", &info);
    setTextField("txt_upgrade_label", upgrade.purchase, &info);
    for (const char* const tag : {"soft_currency", "hard_currency"})  // as wide as what they say: both may have to fit
        if (auto* const amount = byName<stage::TextField>("txt_label", byName<stage::Container>(tag, &info)))
            amount->setAutoSize(stage::AutoSize::left);
    // next may be used here because isSoldHere is true only if there is one. With two ways to pay
    // the cost stays empty.
    store::showCost(context_, isSoldHere() ? store::pricesOf(*next)[0] : store::Cost(), &info, byName("align_container", &info));
    clips::UpgradeUtil::setupUpgradeStats(context_.systemContext,
                                          next ? store::statsOf(context_, *set_, *next) : std::vector<clips::UpgradeStat>(), &info,
                                          *context_.assetHash);
    // Comes at the end of each drawing, since the next step may have a different number of prices
    // and so change whether s_upgrade can be pressed.
    connectButtons();
}

void NewspaperPanelUpgrade::showNone(stage::Clip& info) {
    info.gotoAndStop("upgrade_max");
    context_.viewMaster->convertTextFields(&info);
    // recommend found nothing, so a set that still has a next step must be locked. If none has
    // one, all is bought.
    const bool isLocked = std::ranges::any_of(sets(), [this](const auto* set) { return store::nextUpgradeOf(context_, *set); });
    setTextField("txt_try_this_upgrade_max_lable", isLocked ? "" : "s_newspaper_max_upgrade_title", &info);
    setTextField("upgrade_max_txt", isLocked ? "s_bazaar_locked_desc" : "s_newspaper_max_upgrade_desc", &info);
    connectButtons();
}

// It stays with the same machine: the next step may be worth having, too.
void NewspaperPanelUpgrade::buy() {
    if (!set_ || !store::nextUpgradeOf(context_, *set_)) return context_.log->info(".purchseUpgrade: Player has this item", this);
    // The running celebration blocks a second press, which would otherwise buy the following step
    // before it has been shown.
    if (!isSoldHere() || celebration_.running()) return;
    const auto& upgrade = *store::nextUpgradeOf(context_, *set_);
    // Copied before the purchase, because afterwards nextUpgradeOf may name the step after this
    // one.
    const store::Cost cost = store::pricesOf(upgrade)[0];
    // If the purchase doesn't go through, nothing is tracked and nothing jumps.
    if (!store::buyUpgrade(context_, *set_, cost, byName("s_upgrade", clip()), false)) return;
    // A cost may consist of several parts, and each gets its own event.
    for (const std::string& text : cost) {
        const content::Scalar price = content::ScalarUtil::splitScalarString(text);
        analytics::InGameBITracking(context_.systemContext)
            .trackNewsPaperEvents("bazaar", set_->type == "MACHINE" ? "upgrade_machine" : "upgrade_ingredient", "money",
                                  {.subtype = set_->title, .currency = price.uid, .amount = base::toInt32(price.amount)});
    }
    if (auto* const info = byName<stage::Clip>("upgrade_info", clip())) celebrate(*info);
}

// What was bought jumps for joy before the next step takes its place.
void NewspaperPanelUpgrade::celebrate(stage::Clip& info) {
    constexpr std::int64_t time = 1200;
    for (const char* const part : {"s_upgrade", "soft_currency", "hard_currency"}) clips::ViewUtils::showChild(&info, part, false);
    store::makeJump(context_, byName("img_container", &info));
    // The timer keeps a reference to the clip, so the clip has to last through these 1200 ms. set_
    // isn't drawn again.
    celebration_ = context_.platform->timers->after(time, [this, &info] { showUpgrade(info); });
}

void NewspaperPanelUpgrade::showStore() {
    // Without a recommendation the store opens on the machines.
    const char* const tab = set_ && set_->type == "INGREDIENT" ? store::PopupStore::ingredients : store::PopupStore::machines;
    // Registered before close, so that it is in place when the map shows. It copies the tab and
    // the uid and leaves this out, since the panel may be gone by then.
    context_.mapEvents->addMapShownCallback([&context = context_, tab, set = set_ ? set_->uid : ""] {
        analytics::InGameBITracking(context.systemContext).trackNewsPaperEvents("bazaar", "more_options");
        store::PopupStore::show(context, tab, set);
    });
    close();
}

}  // namespace newspaper
