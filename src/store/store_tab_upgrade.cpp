#include "store/store_tab_upgrade.h"

#include "assets/ui_factory.h"
#include "content/rows/upgrade_rows.h"
#include "store/popup_store.h"
#include "store/purchase.h"
#include "store/store_items_new_status_view_list.h"
#include "store/upgrades.h"

namespace store {

using clips::FindChild::byName;
using content::UpgradeSetVO;

namespace {

constexpr std::string_view rowPrefix = "PREFIX_UPGRADE_";

}  // namespace

StoreTabUpgradeBase::StoreTabUpgradeBase(PopupStore& store, const char* type, const char* row)
    : UITabWindowBase(store), store_(store), type_(type), rowSymbol_(row) {
    buttons_ = {{"btn_upgrade", [this] { buy(0); }}, {"btn_upgrade_soft", [this] { buy(0); }}, {"btn_upgrade_hard", [this] { buy(1); }}};
}

StoreTabUpgradeBase::~StoreTabUpgradeBase() = default;

void StoreTabUpgradeBase::buildUpgradeList() { sets_ = upgradeSetsOf(context_, type_); }

void StoreTabUpgradeBase::removeConnections() {
    celebration_.stop();
    list_.clear();
}

std::vector<std::string> StoreTabUpgradeBase::getAssetList() {
    buildUpgradeList();
    return picturesOf(context_, sets_);
}

void StoreTabUpgradeBase::initEveryTime() {
    constexpr double betweenRows = 1;
    buildUpgradeList();
    newItems_ = std::make_unique<StoreItemsNewStatusViewList>(context_);
    const auto wanted = std::ranges::find(sets_, store_.takeWantedSet(), &UpgradeSetVO::uid);
    chosen_ = wanted == sets_.end() ? 0 : static_cast<std::size_t>(wanted - sets_.begin());
    rows_.clear();
    isNew_.assign(sets_.size(), false);
    for (std::size_t i = 0; i < sets_.size(); ++i) {
        const auto row = context_.uiFactory->getNewMovieClip(rowSymbol_);
        if (!row) throw std::runtime_error("the store has no " + rowSymbol_);
        row->name = std::string(rowPrefix) + std::to_string(i);
        rows_.push_back(row);
        countView(i);
        showRow(i);
    }
    list_.show(context_, byName("component_list_group", clip()), {rows_.begin(), rows_.end()},
               {.spacing = betweenRows, .bar = {.offsetRight = 5}});
    if (list_.container() && chosen_ > 0) list_.container()->setScrollPosOnAxis(rows_[chosen_]->y);
    for (const auto& row : rows_) connectButton(*row);
    newItems_->saveStoreItemsNewStatusViewList();
    showInfo();
}

// The mark goes when the player has seen it often enough.
void StoreTabUpgradeBase::countView(std::size_t row) {
    const UpgradeSetVO& set = *sets_[row];
    isNew_[row] = isUnlocked(context_, set) && context_.scalarUtil->getScalar(set.uid) < 1 && newItems_->isItemNew(set.uid);
}

void StoreTabUpgradeBase::showRow(std::size_t number) {
    const UpgradeSetVO& set = *sets_[number];
    stage::Clip& row = *rows_[number];
    const bool unlocked = isUnlocked(context_, set);
    row.gotoAndStop(std::string(unlocked ? "unlocked" : "locked") + (number == chosen_ ? "_selected" : "_deselected"));
    context_.viewMaster->convertTextFields(&row);
    setTextField("upgrade_txt", set.title, &row);
    if (!unlocked) {
        const double level = content::ScalarUtil::splitScalarString(set.unlockCost.front()).amount;
        setTextField("txt_opens", context_.metaData->getStringValue("s_newspaper_powerup") + " " + base::numberToText(level), &row);
        return newItems_->addItemToCurrentStoreList(set.uid);
    }

    setIcon("img_container", shownUpgradeOf(context_, set).image, &row);
    const int bought = base::toInt32(context_.scalarUtil->getScalar(set.uid)), steps = static_cast<int>(set.sets.size());
    clips::ViewUtils::showChild(&row, "checkmark", bought >= steps);
    clips::ViewUtils::showChild(&row, "s_new_flag", bought < 1 && isNew_[number]);
    const int given = hasBaseItems(set) ? 1 : 0;
    for (int i = 1;; ++i) {
        auto* const dot = byName<stage::Clip>("component_upgrade_dot" + std::to_string(i), &row);
        if (!dot) break;
        dot->visible = i <= steps + given;
        dot->gotoAndStop(i <= bought + given ? "dot_upgraded" : "available");
    }
}

bool StoreTabUpgradeBase::selectItem(std::string_view name) {
    if (!name.starts_with(rowPrefix)) return UITabWindowBase::selectItem(name);
    choose(static_cast<std::size_t>(base::parseInt(std::string(name.substr(rowPrefix.size())))));
    return true;
}

void StoreTabUpgradeBase::choose(std::size_t row) {
    if (row >= sets_.size() || row == chosen_) return;
    celebration_.stop();
    const std::size_t before = std::exchange(chosen_, row);
    countView(chosen_);
    showRow(before);
    showRow(chosen_);
    showInfo();
    store_.countAsNew(stage::toLookUp);  // he knows what it is for
}

void StoreTabUpgradeBase::showInfo() {
    auto* const info = byName<stage::Clip>("upgrade_info", clip());
    if (!info) throw std::runtime_error("StoreTabUpgradeBase.init can not find upgrade_info");
    info->visible = !sets_.empty();
    if (!info->visible) return;
    const UpgradeSetVO& set = *sets_[chosen_];
    const auto* const next = nextUpgradeOf(context_, set);
    const bool unlocked = isUnlocked(context_, set), choice = next && pricesOf(*next).size() > 1;
    info->gotoAndStop(!unlocked ? "upgrade_locked" : !next ? "upgrade_max" : choice ? "upgrade_available2" : "upgrade_available");
    context_.viewMaster->convertTextFields(info);
    if (!unlocked) return;
    showLook(shownUpgradeOf(context_, set), *info);
    if (!next) return;
    clips::UpgradeUtil::setupUpgradeStats(context_.systemContext, statsOf(context_, set, *next), info, *context_.assetHash);
    showPrices(*next, *info);
    connectButtons();
}

void StoreTabUpgradeBase::showLook(const content::UpgradeVO& upgrade, stage::Clip& info) {
    setIcon("img_container", upgrade.image, &info);
    setTextField("txt_upgrade_title", upgrade.title, &info);
    setTextField("txt_upgrade_desc", upgrade.desc, &info);
}

void StoreTabUpgradeBase::showPrices(const content::UpgradeVO& upgrade, stage::Clip& info) {
    for (const char* const button : {"btn_upgrade", "btn_upgrade_soft", "btn_upgrade_hard"})
        if (auto* const found = byName<stage::Container>(button, &info)) setTextField("txt_label", upgrade.purchase, found);
    Cost all;
    for (const Cost& price : pricesOf(upgrade)) all.insert(all.end(), price.begin(), price.end());
    showCost(context_, all, &info, byName("align_container", &info));
}

// The row stays where it is until the tab opens anew.
void StoreTabUpgradeBase::buy(std::size_t price) {
    if (sets_.empty() || celebration_.running()) return;
    const UpgradeSetVO& set = *sets_[chosen_];
    const auto* const next = nextUpgradeOf(context_, set);
    if (!next || price >= pricesOf(*next).size()) return;
    const Cost cost = pricesOf(*next)[price];
    if (!buyUpgrade(context_, set, cost, whereNumbersRise())) return;
    newItems_->removeUpgradedItemFromNewStatusList(set.uid);
    celebrate(*next);
}

// From the row: those of quick purchases don't lie on each other, nor on the next price. It may have been scrolled away.
const stage::DisplayObject* StoreTabUpgradeBase::whereNumbersRise() const {
    const stage::Clip& row = *rows_[chosen_];
    const bool isInSight = list_.container() && list_.container()->viewBounds().contains({row.x, row.y});
    return isInSight ? &row : byName("component_upgrade_element3", clip());
}

// What was bought shows its new look, in gold, before the next step takes its place.
void StoreTabUpgradeBase::celebrate(const content::UpgradeVO& bought) {
    constexpr std::int64_t time = 1200;
    showRow(chosen_);
    setIcon("img_container", bought.image, rows_[chosen_].get());
    auto& info = *byName<stage::Clip>("upgrade_info", clip());
    info.gotoAndStop("upgrade_max");
    context_.viewMaster->convertTextFields(&info);
    showLook(bought, info);
    clips::ViewUtils::showChild(&info, "s_max_upgrade", !nextUpgradeOf(context_, *sets_[chosen_]));
    makeJump(context_, byName("img_container", &info));
    celebration_ = context_.platform->timers->after(time, base::on<&StoreTabUpgradeBase::goOn>(this));
}

void StoreTabUpgradeBase::goOn() {
    showRow(chosen_);
    showInfo();
    store_.countAsNew();  // where he has just paid for the last one
}

StoreTabUpgradeMachine::StoreTabUpgradeMachine(PopupStore& store)
    : StoreTabUpgradeBase(store, "MACHINE", "component_upgrade_item_machine") {}

// Whoever has them all sees first what else there is.
void StoreTabUpgradeMachine::initEveryTime() {
    StoreTabUpgradeBase::initEveryTime();
    const auto isComplete = [this](const UpgradeSetVO* set) { return !nextUpgradeOf(context_, *set); };
    if (std::exchange(hasJustOpened_, false) && std::ranges::all_of(sets(), isComplete)) store_.goToTab(PopupStore::boosts);
}

bool StoreTabUpgradeMachine::hasBaseItems(const UpgradeSetVO& set) const {
    if (set.sets.empty()) return false;
    const Cost& given = context_.metaData->get<content::UpgradeVO>(set.sets.front()).baseItem;
    return std::ranges::none_of(given, [](const std::string& item) { return content::ScalarUtil::splitScalarString(item).amount == 0; });
}

}  // namespace store
