/*
 * Offers the one power-up that the content names, with its picture, quantity and price, and sells
 * it once its requirements are met. The row is looked up once in the constructor and may be null,
 * in which case the box is hidden and nothing is sold. Both buttons lead to offer, which draws the
 * page again before it sells. From initEveryTime until removeConnections a timer event refreshes
 * the price each second.
 */
#include "newspaper/newspaper_panel_powerup.h"

#include "analytics/in_game_bi_tracking.h"
#include "base/numbers.h"
#include "clips/find_child.h"
#include "content/meta_data.h"
#include "content/power_ups.h"
#include "content/rows/rule_rows.h"
#include "content/scalar_util.h"
#include "frame/gtimer_manager.h"
#include "kitchen/rules/power_up_shop.h"
#include "store/packs.h"

namespace newspaper {

using clips::FindChild::byName;

namespace {

// "" when it takes something else than a level.
std::string levelNeededFor(const content::PowerUpsVO& powerUp) {
    if (powerUp.unlockRequirement.empty()) return "";
    // Only the first requirement is looked at, even if there are several.
    const content::Scalar needed = content::ScalarUtil::splitScalarString(powerUp.unlockRequirement[0]);
    // Here the level is the amount, so an amount of 12 gives "12".
    if (needed.uid == "highest_level") return base::numberToText(needed.amount);
    constexpr std::string_view sign = "_lvl";  // "land001_lvl0003": 0003
    const std::size_t found = needed.uid.find(sign);
    return found == std::string::npos ? "" : needed.uid.substr(found + sign.size());
}

}  // namespace

NewspaperPanelPowerup::NewspaperPanelPowerup(screens::ClipEventHandler& paper)
    : UITabWindowBase(paper),
      powerUp_(context_.metaData->find<content::PowerUpsVO>(context_.metaData->getConstantsString("c_newspaper_powerup", "pu_patience"))) {
    // Both buttons share one action and one condition, so the info button also needs a power-up
    // that can be sold.
    for (const char* const button : {"info_btn", "purchase_btn"})
        buttons_.push_back({button, [this] { offer(); }, [this] { return isSold(); }});
}

std::vector<std::string> NewspaperPanelPowerup::getAssetList() {
    return powerUp_ ? std::vector{powerUp_->image} : std::vector<std::string>();
}

bool NewspaperPanelPowerup::isSold() const {
    // A null row answers false. offer relies on that, as it uses powerUp_ without a check of its
    // own.
    return powerUp_ && !powerUp_->cantPurchase && context_.scalarUtil->hasScalars(powerUp_->unlockRequirement);
}

void NewspaperPanelPowerup::removeConnections() {
    // Key and handler must be the same as in initEveryTime, or the price would go on being
    // refreshed.
    context_.dispatcher->removeKeyListener(frame::GTimerManager::timeUpdateSecond, base::on<&NewspaperPanelPowerup::showPrice>(this));
}

void NewspaperPanelPowerup::initEveryTime() {
    context_.dispatcher->addKeyListener(frame::GTimerManager::timeUpdateSecond, base::on<&NewspaperPanelPowerup::showPrice>(this));
    auto* const box = byName<stage::Container>("powerup", clip());
    screens::ScreenArt::showDob(box, powerUp_);
    // What follows, describe included, needs the row and the box.
    if (!powerUp_ || !box) return;
    setIcon("img_container", powerUp_->image, byName<stage::Container>("powerup_2", box));
    setTextField("desc_txt", powerUp_->title, box);
    setTextField("txt_qty", store::describeQuantity(context_, *powerUp_), box);
    setTextField("txt_powerup_lable", describe(), box);
    showPrice();
}

// A sale may begin or end while it is read.
void NewspaperPanelPowerup::showPrice() const {
    if (powerUp_) store::showPrice(context_, *powerUp_, byName<stage::Container>("purchase_btn", clip()));
}

// From which level on it is sold, else what it is.
std::string NewspaperPanelPowerup::describe() const {
    // If it is sold, the level stays empty and the label tells the type. If it still needs
    // highest_level 12, the label ends in " 12".
    const std::string level = isSold() ? "" : levelNeededFor(*powerUp_);
    if (!level.empty()) return context_.metaData->getStringValue("s_newspaper_powerup") + " " + level;
    return powerUp_->type == "boost" ? "s_bazaar_boosts_tab" : "s_bazaar_powerups_tab";
}

// The sale may have begun or ended since the paper opened.
void NewspaperPanelPowerup::offer() {
    initEveryTime();
    // The price is fixed before the sale and copied into the callback, so what is tracked is the
    // price at the press, even if a sale ends meanwhile.
    const content::Scalar cost = content::ScalarUtil::splitScalarString(content::priceNow(context_, *powerUp_));
    // The callback takes the context, the row and the cost but not this, so it doesn't depend on
    // the panel still being there.
    kitchen::sellPowerUp(context_, *powerUp_, [&context = context_, powerUp = powerUp_, cost] {
        analytics::InGameBITracking(context.systemContext)
            .trackNewsPaperEvents("boost", "purchase_powerup", "money",
                                  {.subtype = powerUp->uid, .currency = cost.uid, .amount = base::toInt32(cost.amount)});
    });
}

}  // namespace newspaper
