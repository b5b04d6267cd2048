#include "levels/level_popups.h"

#include "game/corvane_context.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/rules/level_model.h"
#include "levels/popup_coming_soon.h"
#include "levels/popup_last_chance.h"
#include "levels/popup_level_fail.h"
#include "levels/popup_level_goals.h"
#include "levels/popup_level_start.h"
#include "levels/popup_level_success.h"
#include "levels/popup_pause.h"
#include "map/locations.h"
#include "map/worlds.h"
#include "store/popup_buy_supplies.h"

namespace levels {

void showStart(game::CorvaneContext& context) {
    if (context.worlds->isNormalWorld()) return PopupLevelStart::show(context);
    if (!context.mapLocations->hasEnoughSupplies()) return store::PopupBuySupplies::show(context);
    context.kitchenController->init();
}

void showGoals(game::CorvaneContext& context) { PopupLevelGoals::show(context); }

void showPause(game::CorvaneContext& context) {
    // Popups that wait for the player hold the level as well. The goals don't wait.
    if (!context.viewMaster->popupShowing() || PopupLevelGoals::getInstance(context).isOpen()) PopupPause::show(context);
}

void offerLastChance(game::CorvaneContext& context, base::Callback<void(bool taken)> answered) {
    PopupLastChance::show(context, std::move(answered));
}

void showResult(game::CorvaneContext& context) {
    if (context.worlds->isSpecialWorld()) return context.kitchenController->quitToMap();
    context.kitchenController->kitchen()->level->levelWon ? PopupLevelSuccess::show(context) : PopupLevelFail::show(context);
}

void showComingSoon(game::CorvaneContext& context) { PopupComingSoon::show(context); }

}  // namespace levels
