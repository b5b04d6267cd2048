#include "kitchen/rules/power_up_shop.h"

#include <algorithm>

#include "analytics/in_game_bi_tracking.h"
#include "base/has.h"
#include "base/numbers.h"
#include "base/text.h"
#include "clips/view_utils.h"
#include "commands/player_loader.h"
#include "content/meta_data.h"
#include "content/power_ups.h"
#include "content/rows/level_rows.h"
#include "content/rows/rule_rows.h"
#include "content/scalar_util.h"
#include "frame/key_dispatcher.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "guide/tutorial_controller.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/rules/power_up_controller.h"
#include "map/locations.h"
#include "map/worlds.h"
#include "screens/view_master.h"
#include "stage/clip.h"
#include "store/pay.h"
#include "store/popup_purchase_prompt.h"

namespace kitchen {
namespace {

void track(game::CorvaneContext& context, const content::PowerUpsVO& powerUp, const content::Scalar& cost) {
    const content::LevelsVO* const level = context.levelRow();
    analytics::InGameBITracking(context.systemContext)
        .trackBuyBoost({.subtype = powerUp.uid,
                        .currency = cost.uid,
                        .amount = base::toInt32(cost.amount),
                        .balance = base::toInt32(context.scalarUtil->getScalar(cost.uid))},
                       level ? level->levelSeq : 0, context.currLevel, context.worlds->isSpecialWorld() ? "special_land" : "");
}

bool payFor(game::CorvaneContext& context, const content::PowerUpsVO& powerUp, const std::string& price, bool doBiTracking) {
    return store::pay(context, {price}, nullptr, [&] {
        if (doBiTracking) track(context, powerUp, content::ScalarUtil::splitScalarString(price));
        context.audio->play("snd_item_purchased");
        context.playerLoader->commands.send<commands::PLAYER_PURCHASE_POWERUP>(powerUp.uid);
    });
}

// To whoever has come that far.
bool isOfferedIn(const content::LevelsVO& level, const content::PowerUpsVO& powerUp, const content::ScalarUtil& values) {
    const auto& types = powerUp.validLevelTypes;
    return !powerUp.cantPurchase && (types.empty() || base::has(types, level.limitType)) &&
           std::ranges::all_of(powerUp.unlockRequirement, [&](const std::string& needed) {
               const content::Scalar value = content::ScalarUtil::splitScalarString(needed);
               return (value.uid == "highest_level" && value.amount <= level.levelSeq) || values.hasScalar(needed);
           });
}

}  // namespace

// What starts by itself does so as soon as the player has it, see `PowerUpController`.
bool purchasePowerUp(game::CorvaneContext& context, const content::PowerUpsVO& powerUp, const std::string& price, bool doBiTracking) {
    const KitchenController& controller = *context.kitchenController;
    if (!powerUp.isTemporary) {
        if (!payFor(context, powerUp, price, doBiTracking)) return false;
    } else {
        if (!controller.playing()) return false;
        controller.kitchen()->powerUps->takeBackAfterLevel(powerUp);
    }
    context.scalarUtil->rewardScalars(powerUp.purchaseReward);
    context.dispatcher->dispatchKeyEvent("powerup_purchased", powerUp.shared_from_this());
    return true;
}

bool isOfUseNow(const game::CorvaneContext& context, const content::PowerUpsVO& powerUp) {
    const KitchenController& controller = *context.kitchenController;
    const bool starts = powerUp.autoActivate || context.scalarUtil->getScalar(powerUp.uid) > 0;
    return !starts || !controller.playing() || controller.kitchen()->powerUps->wouldHelp(powerUp);
}

void showWhetherOfUse(const game::CorvaneContext& context, const content::PowerUpsVO& powerUp, stage::DisplayObject& button) {
    constexpr double pale = 0.45;
    button.alpha = isOfUseNow(context, powerUp) ? 1 : pale;
}

void sellPowerUp(game::CorvaneContext& context, const content::PowerUpsVO& powerUp, base::Callback<void()> bought) {
    if (!isOfUseNow(context, powerUp)) {
        context.audio->play("snd_error");
        return;
    }
    const std::string& price = content::priceNow(context, powerUp);
    store::PopupPurchasePrompt::show(context, {.cost = price,
                                               .image = powerUp.image,
                                               .title = powerUp.title,
                                               .description = powerUp.descr,
                                               .quantity = content::getRewardQuantity(powerUp, *context.scalarUtil),
                                               .purchase = [&context, &powerUp, price, bought = std::move(bought)] {
                                                   if (purchasePowerUp(context, powerUp, price)) bought();
                                               }});
}

void showLocked(const game::CorvaneContext& context, std::string_view type, std::size_t place, stage::Clip& button) {
    const auto offers = [&](const content::LevelsVO& level) {
        return static_cast<std::size_t>(std::ranges::count_if(level.powerups, [&](const std::string& uid) {
            const auto* const row = context.metaData->find<content::PowerUpsVO>(uid);
            return row && row->type == type && isOfferedIn(level, *row, *context.scalarUtil);
        }));
    };
    const map::Locations& locations = *context.mapLocations;
    const content::LevelsVO* level = context.worlds->isNormalWorld() ? locations.findLevelBySeq(1) : nullptr;
    while (level && offers(*level) <= place) level = locations.findNextLevelRowData(level->uid);
    const bool locked = level && level->levelSeq > locations.highestLevel();
    const std::string words = context.metaData->getStringValue("s_level");
    button.gotoAndStop("off");
    clips::ViewUtils::showChild(&button, "padlock", locked);
    context.viewMaster->setTextField("txt_opens", locked ? base::replaceFirst(words, "{*level_num*}", std::to_string(level->levelSeq)) : "",
                                     &button, true);
}

std::vector<const content::PowerUpsVO*> offerBoosts(game::CorvaneContext& context, const content::LevelsVO& level) {
    const std::vector<const content::PowerUpsVO*> offered = content::powerUpsFor(context, level, "boost");
    KitchenController& controller = *context.kitchenController;
    const bool isSameLevel = std::exchange(controller.boostsChosenFor, level.levelSeq) == level.levelSeq;
    const auto chosenBefore = std::exchange(controller.activeBoosts, {}), bought = std::exchange(controller.purchasedBoosts, {});
    for (const auto* const boost : offered)
        if (context.scalarUtil->getScalar(boost->uid) > 0 && ((isSameLevel && base::has(chosenBefore, boost)) || base::has(bought, boost)))
            controller.activeBoosts.push_back(boost);
    return offered;
}

bool toggleBoost(game::CorvaneContext& context, const content::PowerUpsVO& boost) {
    auto& chosen = context.kitchenController->activeBoosts;
    if (context.tutorials->isShowing() && base::has(chosen, &boost)) return true;  // a lesson points at what comes along
    if (std::erase(chosen, &boost) > 0) return false;
    if (context.scalarUtil->getScalar(boost.uid) <= 0) return false;
    chosen.push_back(&boost);
    context.audio->play("snd_boost_activated");
    return true;
}

}  // namespace kitchen
