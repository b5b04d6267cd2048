#include "levels/power_up_row.h"

#include <algorithm>
#include <utility>

#include "assets/simple_assets.h"
#include "base/has.h"
#include "base/numbers.h"
#include "clips/find_child.h"
#include "clips/view_utils.h"
#include "content/power_ups.h"
#include "content/rows/rule_rows.h"
#include "content/scalar_util.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/rules/power_up_shop.h"

namespace levels {

using clips::FindChild::byName;

PowerUpRow::PowerUpRow(screens::ClipEventHandler& popup, game::CorvaneContext& context, Rules rules)
    : popup_(popup), context_(context), rules_(std::move(rules)) {}

void PowerUpRow::show(const stage::Container* popupClip) {
    offered_ = rules_.all();
    buttons_ = clips::FindChild::numbered(rules_.button, popupClip);
    for (; offered_.size() > buttons_.size(); offered_.pop_back())  // nobody could leave behind what has no place here
        if (rules_.isChosen(*offered_.back())) rules_.toggle(*offered_.back());
    for (std::size_t i = 0; i < buttons_.size(); ++i) {
        if (i < offered_.size()) {
            showButton(*buttons_[i], *offered_[i]);
            popup_.makeCost(buttons_[i]->name);
            popup_.connectButton(*buttons_[i]);
        } else {
            kitchen::showLocked(context_, rules_.type, i, *buttons_[i]);
            buttons_[i]->alpha = 1;
            popup_.control().disconnectItem(*buttons_[i]);
        }
    }
}

void PowerUpRow::showButton(stage::Clip& button, const content::PowerUpsVO& powerUp) const {
    const double owned = context_.scalarUtil->getScalar(powerUp.uid);
    const std::string& price = content::priceNow(context_, powerUp);
    // The art calls coins hard and gems soft.
    const char* const forSale = content::ScalarUtil::isScalarSoftCurrency(price) ? "buy_hardCurrency" : "buy_softCurrency";
    button.gotoAndStop(owned <= 0 ? forSale : rules_.isChosen(powerUp) ? "selected" : "owned");
    context_.viewMaster->setTextField("txt_powerup_qty", base::numberToText(owned), &button, true);
    clips::ViewUtils::replaceImgContainerIcon(byName<stage::Container>("img_container", &button), powerUp.image, *context_.assetHash);
    kitchen::showWhetherOfUse(context_, powerUp, button);
}

void PowerUpRow::selectItem(std::string_view name) {
    for (std::size_t i = 0; i < std::min(buttons_.size(), offered_.size()); ++i)
        if (buttons_[i]->name == name) return choose(*offered_[i]);
}

// What has just been bought comes along, unless it has started by itself.
void PowerUpRow::choose(const content::PowerUpsVO& powerUp) {
    if (!rules_.mayToggle(powerUp)) return;
    const auto owned = [this, &powerUp] { return context_.scalarUtil->getScalar(powerUp.uid) > 0; };
    const auto bought = [this, &powerUp, owned] { owned() ? choose(powerUp) : showOffered(); };
    if (!owned()) return kitchen::sellPowerUp(context_, powerUp, base::guarded(&popup_, bought));
    rules_.toggle(powerUp);
    showOffered();
}

void PowerUpRow::showOffered() const {
    for (std::size_t i = 0; i < std::min(buttons_.size(), offered_.size()); ++i) showButton(*buttons_[i], *offered_[i]);
}

PowerUpRow::Rules boostRules(game::CorvaneContext& context) {
    return {.button = "btn_boost",
            .type = "boost",
            .all = [&context] { return kitchen::offerBoosts(context, *context.levelRow()); },
            .isChosen =
                [&context](const content::PowerUpsVO& boost) {
                    const auto& chosen = context.kitchenController->activeBoosts;
                    return base::has(chosen, &boost);
                },
            .toggle = [&context](const content::PowerUpsVO& boost) { kitchen::toggleBoost(context, boost); }};
}

}  // namespace levels
