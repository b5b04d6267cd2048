#include "store/popup_store.h"

#include "content/power_ups.h"
#include "content/rows/level_rows.h"
#include "frame/gtimer_manager.h"
#include "frame/timer_util.h"
#include "kitchen/kitchen_controller.h"
#include "map/hud_view.h"
#include "social/social_screens.h"
#include "store/sales.h"
#include "store/store_tab_boost.h"
#include "store/store_tab_energy.h"
#include "store/store_tab_upgrade.h"

namespace store {

PopupStore::PopupStore(game::CorvaneContext& context)
    : Popup(context,
            {.id = "popupStore",
             .clip = "popup_store",
             .fresh = true,
             .costs = {"btn_upgrade", "btn_upgrade_soft", "btn_upgrade_hard", "purchase_btn"}},
            "tab_group_store") {
    const auto isSale = [this] { return content::isPowerUpBoosterSaleAvailable(context_); };
    buttons_ = {{"btn_close"}};
    panels_ = {
        {machines, [this] { return std::make_shared<StoreTabUpgradeMachine>(*this); }},
        {ingredients, [this] { return std::make_shared<StoreTabUpgradeIngredient>(*this); }},
        {"FEATURED", [this] { return std::make_shared<StoreTabFeatured>(*this); }},
        {boosts, [this] { return std::make_shared<StoreTabBoost>(*this); }, {}, isSale},
        {"CRYSTAL", [this] { return std::make_shared<StoreTabCrystal>(*this); },
         [this] { return context_.room<social::SocialScreens>().hasFriends(); }},
        {energy, [this] { return std::make_shared<StoreTabEnergy>(*this); }},
        {"CURRENCY", [this] { return std::make_shared<StoreTabCurrency>(*this); }},
    };
}

void PopupStore::show(game::CorvaneContext& context, std::string_view tab, std::string_view upgradeSet) {
    PopupStore& store = getInstance(context);
    store.wantedSet_ = upgradeSet;
    store.open(tab.empty() ? machines : tab);
}

void PopupStore::initEveryTime() {
    newButtonEffects();
    context_.audio->streamMusic("music_bazaarloop");
    context_.hudView->displayInventoryOverPopup(*clip());
    if (const auto* const land = context_.locationRow()) setTextField("txt_location", land->descr);
    countdown_ = context_.gtimerManager->timerCreateStarted(1000, true, base::on<&PopupStore::showSale>(this));
    TabbedPopup::initEveryTime();
    clips::ViewUtils::showChild(clip(), "sale_timer", content::isPowerUpBoosterSaleAvailable(context_));
    showSale();
}

// When it ends, prices are the usual ones again.
void PopupStore::showSale() {
    auto* const sign = clips::FindChild::byName("sale_timer", clip());
    if (!sign || !sign->visible) return;
    if (content::isPowerUpBoosterSaleAvailable(context_)) {
        const Sales& sales = context_.room<Sales>();
        const std::int64_t end = sales.getSaleEndDate(sales.getPowerUpBosterSaleDate());
        return setTextField("txt_sale_timer", frame::TimerUtil::calculateRemainingTime(context_.systemContext, end));
    }
    sign->visible = false;
    updateSaleBadges();
    showPanel(panel());
}

void PopupStore::removeConnections() {
    context_.gtimerManager->timerDestroy(countdown_);
    if (context_.viewMaster->isViewShowing("mapView"))
        context_.audio->streamMusic("music_maploop");
    else if (context_.kitchenController->inKitchen())
        context_.kitchenController->playKitchenMusic();
    TabbedPopup::removeConnections();
}

}  // namespace store
