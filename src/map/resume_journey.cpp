#include "map/resume_journey.h"

#include <algorithm>
#include <map>

#include "base/text.h"
#include "commands/player_values.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "game/corvane_context.h"
#include "map/locations.h"
#include "map/worlds.h"

namespace map {
namespace {

using content::LevelsVO;

// Players of old versions have levels that were never opened, or whose opening the map has never shown.
void cleanUpLevels(game::CorvaneContext& context) {
    commands::IPlayerDataPersistence& values = *context.playerDataPersistence;
    const int highest = context.mapLocations->findHighestLevelInWorldNumber();
    for (const LevelsVO* level : context.metaData->all<LevelsVO>()) {
        const Locations::Status status = context.mapLocations->statusOf(level->uid);
        const bool forgotten = status == Locations::STATUS_LOCKED && context.mapLocations->getLevelSeq(level, 999) < highest;
        if (forgotten || status == Locations::STATUS_JUST_UNLOCKED) values.setPlayerScalar(level->uid, Locations::STATUS_UNLOCKED, true);
    }
}

void repairHighestLevel(game::CorvaneContext& context) {
    Locations& locations = *context.mapLocations;
    int open = 0;
    for (const LevelsVO* level : context.metaData->all<LevelsVO>())
        if (locations.statusOf(level->uid) == Locations::STATUS_UNLOCKED) open = std::max(open, locations.getLevelSeq(level, 0));
    if (open <= locations.highestLevel()) return;
    context.log->info(".watchMetaDataReady: correcting stuck user highest level from " + std::to_string(locations.highestLevel()) + " to " +
                          std::to_string(open),
                      &context);
    locations.setHighestLevel(open);
}

// One after another, since each may open a land. Lands and gates have rows in the same sheet.
void unlockLevelsBelow(game::CorvaneContext& context, const std::string& uid) {
    const int last = context.mapLocations->getLevelSeq(context.metaData->find<LevelsVO>(uid));
    std::map<int, const LevelsVO*> levels;
    for (const LevelsVO* level : context.metaData->all<LevelsVO>())
        if (!base::contains(level->uid, "loc_") && !base::contains(level->uid, "starGate"))
            levels[context.mapLocations->getLevelSeq(level)] = level;
    for (const auto& [sequence, level] : levels)
        if (sequence > 0 && sequence <= last) context.mapLocations->unlockLevel(level->uid, Locations::STATUS_UNLOCKED);
}

}  // namespace

void resumeJourney(game::CorvaneContext& context) {
    Locations& locations = *context.mapLocations;
    locations.updateHighestLevel();
    if (context.metaData->getConstantsBoolean("c_cleanUpOldUsers")) cleanUpLevels(context);
    if (context.metaData->getConstantsBoolean("c_auto_fix_highest_level", true)) repairHighestLevel(context);

    const int reached = std::max(1, locations.highestLevel());
    const LevelsVO* const level = locations.findLevelBySeq(reached);
    if (!level) {
        context.log->error(".watchMetaDataReady: Cannot find highest level for levelSeq " + std::to_string(reached), &context);
        context.log->warning(".watchMetaDataReady: highest level data could not be found; resetting to first level", &context);
    }
    context.maxLevel = level ? level->uid : context.metaData->getConstantsString("c_first_level", "lev_01");
    commands::IPlayerDataPersistence& values = *context.playerDataPersistence;
    if (context.worlds->isNormalWorld() && values.getPlayerString("max_lev") != context.maxLevel)
        values.setPlayerString("max_lev", context.maxLevel);
    unlockLevelsBelow(context, context.maxLevel);
    locations.equipLands();
    locations.setLevel(context.maxLevel);
}

}  // namespace map
