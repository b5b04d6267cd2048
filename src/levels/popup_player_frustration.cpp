#include "levels/popup_player_frustration.h"

#include "content/power_ups.h"
#include "content/rows/level_rows.h"
#include "content/rows/rule_rows.h"
#include "content/rows/upgrade_rows.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/rules/power_up_shop.h"
#include "levels/level_popups.h"
#include "map/hud_view.h"
#include "map/locations.h"
#include "store/popup_purchase_prompt.h"
#include "store/popup_store.h"
#include "store/purchase.h"
#include "store/upgrades.h"

namespace levels {

using analytics::ZestBIEvents;
using clips::FindChild::byName;

PopupPlayerFrustration::PopupPlayerFrustration(game::CorvaneContext& context)
    : Popup(context, {.id = "PopupLvlPlayerFrustration", .clip = "popup_player_frustration", .costs = {"s_buy", "s_upgrade"}}) {
    buttons_ = {
        {"btn_close", [this] { leave(); }},
        {"s_buy", [this] { buy(); }, [this] { return powerUp_; }},
        {"s_upgrade", [this] { buy(); }, [this] { return upgrades_; }},
        {"info_btn", [this] { explain(); }, [this] { return powerUp_; }},
        {"s_more_options", [this] { goToStore(); }},
    };
}

bool PopupPlayerFrustration::isDue(const game::CorvaneContext& context) {
    const auto constant = [&](const char* uid, double usual) { return base::toInt32(context.metaData->getConstantsNumber(uid, usual)); };
    const content::LevelsVO& level = *context.levelRow();
    const bool isNewest = level.levelSeq == context.mapLocations->highestLevel() && context.mapLocations->starsOf(level.uid) == 0;
    const int defeats = base::toInt32(context.scalarUtil->getScalar("ps_fails"));
    const int first = constant("c_player_frustration_recommend_fail_count", 5);
    const int every = constant("c_player_frustration_recommend_frequency", 2);
    return isNewest && level.levelSeq >= constant("c_player_frustration_lowest_level_seq", 10) && defeats >= first && every > 0 &&
           (defeats - first) % every == 0;
}

void PopupPlayerFrustration::show(game::CorvaneContext& context, base::Callback<void()> goOn) {
    PopupPlayerFrustration& popup = getInstance(context);
    popup.goOn_ = std::move(goOn);
    const content::BaseVO* const offer = context.platform->random->randomElement(whatHelps(context));
    popup.powerUp_ = dynamic_cast<const content::PowerUpsVO*>(offer);
    popup.upgrades_ = dynamic_cast<const content::UpgradeSetVO*>(offer);
    offer ? popup.open() : popup.goOn();
}

std::vector<const content::BaseVO*> PopupPlayerFrustration::whatHelps(const game::CorvaneContext& context) {
    const content::LevelsVO& level = *context.levelRow();
    std::vector<const content::BaseVO*> helps;
    for (const char* const type : {"boost", "powerup"})
        for (const auto* const row : content::powerUpsFor(context, level, type))
            if (!row->isTemporary) helps.push_back(row);
    for (const char* const type : {"MACHINE", "INGREDIENT"})
        for (const auto* const set : store::upgradeSetsOf(context, type))
            if (const auto* const next = store::nextUpgradeOf(context, *set);
                next && store::isUnlocked(context, *set) && store::isUsedIn(level, *next, *context.metaData))
                helps.push_back(set);
    return helps;
}

std::vector<std::string> PopupPlayerFrustration::getAssetList() {
    return upgrades_ ? store::picturesOf(context_, {upgrades_}) : std::vector{powerUp_->image};
}

void PopupPlayerFrustration::initEveryTime() {
    price_ = upgrades_ ? store::pricesOf(store::shownUpgradeOf(context_, *upgrades_)).front()
                       : store::Cost{content::priceNow(context_, *powerUp_)};
    upgrades_ ? showUpgrade() : showPowerUp();
    context_.viewMaster->convertTextFields(clip());
    connectButtons();
    store::showCost(context_, price_, clip(), byName("align_container", clip()));
    setDefaultButton(upgrades_ ? "s_upgrade" : "s_buy");
    money_ = context_.kitchenController->pause(kitchen::KitchenController::Shows::noDisplay);
    context_.hudView->displayInventoryOverPopup(*clip(), false, true);
    offered_ = powerUp_ ? "Powerup:" + powerUp_->uid : "Upgrade:" + store::shownUpgradeOf(context_, *upgrades_).uid;
    affordable_ = context_.scalarUtil->hasScalars(price_);
    log(ZestBIEvents::ACTION_MODAL_SHOWN, affordable_);
}

void PopupPlayerFrustration::showPowerUp() {
    clip()->gotoAndStop("powerup");
    setIcon("img_container", powerUp_->image, fetchImgCont(nullptr, "powerup_1"));
    setTextField("desc_txt", powerUp_->title);
    setTextField("txt_description", powerUp_->descr);
    setTextField("txt_qty", "x" + content::getRewardQuantity(*powerUp_, *context_.scalarUtil));
}

void PopupPlayerFrustration::showUpgrade() {
    clip()->gotoAndStop(upgrades_->type == "MACHINE" ? "machine" : "ingredient");
    const content::UpgradeVO& upgrade = store::shownUpgradeOf(context_, *upgrades_);
    auto* const info = fetchImgCont(nullptr, "upgrade_info");
    setIcon("img_container", upgrade.image, info);
    setTextField("upgrade_txt", upgrades_->title, info);
    setTextField("txt_upgrade_title", upgrade.title, info);
    clips::UpgradeUtil::setupUpgradeStats(context_.systemContext, store::statsOf(context_, *upgrades_, upgrade), info, *context_.assetHash);
}

void PopupPlayerFrustration::buy() {
    const bool bought = upgrades_ ? store::buyUpgrade(context_, *upgrades_, price_, byName("s_upgrade", clip()), false)
                                  : kitchen::purchasePowerUp(context_, *powerUp_, price_.front());
    if (upgrades_ && !bought) log(ZestBIEvents::ACTION_MODAL_ACCEPTED, false);
    if (!bought) return;
    if (powerUp_ && powerUp_->type == "boost") context_.kitchenController->addPurchasedBoost(*powerUp_);
    log(ZestBIEvents::ACTION_MODAL_ACCEPTED, upgrades_ || affordable_);
    leave();
}

void PopupPlayerFrustration::explain() {
    store::PopupPurchasePrompt::show(context_, {.cost = price_.front(),
                                                .image = powerUp_->image,
                                                .title = powerUp_->title,
                                                .description = powerUp_->descr,
                                                .quantity = content::getRewardQuantity(*powerUp_, *context_.scalarUtil),
                                                .purchase = [this] { buy(); }});
}

void PopupPlayerFrustration::leave() {
    log(ZestBIEvents::ACTION_MODAL_CLOSED, affordable_);
    slideOutThenClose([this] { goOn(); });
}

void PopupPlayerFrustration::goOn() {
    if (const auto next = std::exchange(goOn_, nullptr)) return next();
    context_.kitchenController->quitToMap();
    if (powerUp_ || upgrades_) suggestStart(context_);
}

void PopupPlayerFrustration::goToStore() {
    using store::PopupStore;
    const char* const tab = powerUp_ ? PopupStore::boosts : upgrades_->type == "MACHINE" ? PopupStore::machines : PopupStore::ingredients;
    slideOutThenClose([this, tab] { leaveForStore(context_, tab); });
}

void PopupPlayerFrustration::log(const char* action, bool affordable) const {
    ZestBIEvents(context_.systemContext).logPopupInteraction(action, description_.id, offered_, affordable ? "true" : "false");
}

}  // namespace levels
