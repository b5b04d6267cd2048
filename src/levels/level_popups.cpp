#include "levels/level_popups.h"

#include <utility>

#include "base/numbers.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "game/corvane_context.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/rules/level_model.h"
#include "levels/popup_coming_soon.h"
#include "levels/popup_last_chance.h"
#include "levels/popup_level_end_specail_land.h"
#include "levels/popup_level_fail.h"
#include "levels/popup_level_goals.h"
#include "levels/popup_level_start.h"
#include "levels/popup_level_start_specail_land.h"
#include "levels/popup_level_success.h"
#include "levels/popup_pause.h"
#include "levels/popup_special_land_round_complete.h"
#include "levels/special_land_model.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "map/worlds.h"
#include "store/popup_store.h"

namespace levels {

void showStart(game::CorvaneContext& context) {
    context.worlds->isNormalWorld() ? PopupLevelStart::show(context) : PopupLevelStartSpecailLand::show(context);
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
    const kitchen::Kitchen& kitchen = *context.kitchenController->kitchen();
    if (context.worlds->isNormalWorld())
        kitchen.level->levelWon ? PopupLevelSuccess::show(context) : PopupLevelFail::show(context);
    else
        kitchen.levelRow.roundSeq < SpecialLandModel::rounds ? PopupSpecialLandRoundComplete::show(context)
                                                             : PopupLevelEndSpecailLand::show(context);
}

void offerStore(game::CorvaneContext& context) {
    const auto every = [&](const char* constant, double usual) {
        return base::toInt32(context.metaData->getConstantsNumber(constant, usual));
    };
    kitchen::KitchenController& kitchens = *context.kitchenController;
    const kitchen::LevelController& result = *kitchens.kitchen()->level;
    const content::LevelsVO& level = kitchens.kitchen()->levelRow;
    const int wins = every("c_levels_to_show_bazaar_success", 2), defeats = every("c_levels_to_show_bazaar_fail", 1);
    const bool hasWon = wins > 0 && result.levelWon && result.isNewLevel && base::toInt32(level.levelSeq) % wins == 0;
    const bool hasLost = !hasWon && defeats > 0 && !result.levelWon && ++kitchens.levelsFailed % defeats == 0;
    const bool isStopped = dynamic_cast<const content::StarGatesVO*>(context.mapLocations->getBlockingGateForLevel(level.uid));
    const char* const wanted = std::exchange(kitchens.wantsStore, nullptr);
    if (wanted || ((hasWon || hasLost) && !isStopped))
        context.mapEvents->suggest([&context, tab = wanted ? wanted : ""] { store::PopupStore::show(context, tab); });
}

void leaveForStore(game::CorvaneContext& context, const char* tab) {
    context.kitchenController->wantsStore = tab;
    context.kitchenController->quitToMap();
}

void suggestStart(game::CorvaneContext& context) {
    context.mapEvents->suggest([&context] { showStart(context); });
}

void showComingSoon(game::CorvaneContext& context) { PopupComingSoon::show(context); }

}  // namespace levels
