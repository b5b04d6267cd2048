#include "levels/level_popups.h"

#include "game/corvane_context.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/rules/level_model.h"
#include "levels/popup_last_chance.h"
#include "levels/popup_level_fail.h"
#include "levels/popup_level_success.h"
#include "map/locations.h"
#include "map/worlds.h"
#include "store/popup_buy_supplies.h"

namespace levels {

void showStart(game::CorvaneContext& context) {
    if (!context.mapLocations->hasEnoughSupplies()) return store::PopupBuySupplies::show(context);
    context.kitchenController->init();
}
void showGoals(game::CorvaneContext&) {}
void showPause(game::CorvaneContext& context) { context.kitchenController->quitToMap(); }
void offerLastChance(game::CorvaneContext& context, base::Callback<void(bool taken)> answered) {
    PopupLastChance::show(context, std::move(answered));
}

void showResult(game::CorvaneContext& context) {
    if (context.worlds->isSpecialWorld()) return context.kitchenController->quitToMap();
    context.kitchenController->kitchen()->level->levelWon ? PopupLevelSuccess::show(context) : PopupLevelFail::show(context);
}

}  // namespace levels
