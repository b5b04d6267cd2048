#include "debug/level_jump.h"

#include <stdexcept>

#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/scalar_util.h"
#include "game/corvane_context.h"
#include "guide/stories.h"
#include "guide/tutorial_controller.h"
#include "kitchen/kitchen_controller.h"
#include "map/locations.h"
#include "map/worlds.h"

namespace debug {

void openLevelsBefore(game::CorvaneContext& context, const std::string& uid) {
    const auto* const wanted = context.metaData->find<content::LevelsVO>(uid);
    if (!wanted)
        throw std::runtime_error("There is no level \"" + uid + "\". The first one is " +
                                 context.metaData->getConstantsString("c_first_level") + ".");
    context.tutorials->skipAll();
    context.stories->skipAll();
    context.worlds->setCurrentWorld(wanted->world);
    map::Locations& locations = *context.mapLocations;
    const int newest = locations.highestLevel();  // open, but perhaps not won yet
    for (int sequence = 1; sequence < wanted->levelSeq; ++sequence) {
        const auto* const level = locations.findLevelBySeq(sequence);
        if (!level) continue;
        const bool isLocked = locations.statusOf(level->uid) == map::Locations::STATUS_LOCKED;
        if (isLocked) {
            locations.setLevel(level->uid);
            locations.unlockLevel(level->uid, map::Locations::STATUS_UNLOCKED);
        }
        if (isLocked || (sequence == newest && locations.starsOf(level->uid) == 0))
            context.scalarUtil->rewardScalars(level->firstTimeReward);
    }
    locations.unlockLevel(uid, map::Locations::STATUS_UNLOCKED);
    locations.setLevel(uid);
}

void jumpToLevel(game::CorvaneContext& context, const std::string& uid, bool withStartPopup) {
    openLevelsBefore(context, uid);
    withStartPopup ? context.kitchenController->startLevel() : context.kitchenController->init();
}

}  // namespace debug
