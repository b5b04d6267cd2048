#include "map/locations.h"

#include <algorithm>
#include <string>

#include "assets/asset_manager.h"
#include "base/numbers.h"
#include "commands/player_loader.h"
#include "commands/player_values.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/scalar_util.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "map/worlds.h"
#include "screens/view_master.h"

namespace map {
namespace {

const char* highestKey(const Worlds& worlds) { return worlds.isNormalWorld() ? "highest_level" : "special_highest_level"; }

}  // namespace

Locations::Locations(game::CorvaneContext& context) : context_(context) {
    context.viewMaster->game.highestLevel = [this] { return highestLevel_; };
}

Locations::Status Locations::statusOf(std::string_view level) const {
    return static_cast<Status>(base::toInt32(context_.playerDataPersistence->getPlayerScalar(level)));
}

void Locations::setHighestLevel(int sequence) {
    highestLevel_ = sequence;
    context_.playerDataPersistence->setPlayerScalar(highestKey(*context_.worlds), sequence);
}

void Locations::updateHighestLevel() {
    const content::MetaData& content = *context_.metaData;
    const double first = context_.worlds->isNormalWorld() ? 1 : content.getConstantsNumber("c_special_land_level_start");
    const double last = context_.mobileVersion && content.getConstantsBoolean("c_lock_location_logic_enabled")
                            ? content.getConstantsNumber("c_last_available_level_num", 1500)
                            : std::numeric_limits<std::int32_t>::max();
    const double reached = context_.playerDataPersistence->getPlayerScalar(highestKey(*context_.worlds));
    highestLevel_ = base::toInt32(std::min(std::max(first, reached), last));
}

const content::LevelsVO* Locations::findLevelBySeq(int sequence) const {
    for (const content::LevelsVO* level : context_.metaData->all<content::LevelsVO>())
        if (level->levelSeq == sequence) return level;
    return nullptr;
}

const content::LandVO* Locations::getLocationByLevel(std::string_view level) const {
    for (const content::LandVO* land : context_.metaData->all<content::LandVO>())
        if (std::find(land->levels.begin(), land->levels.end(), level) != land->levels.end()) return land;
    return nullptr;
}

int Locations::getLevelSeq(const content::LevelsVO* level, int otherwise) const {
    return context_.worlds->isInCurrentWorldLevel(level) ? level->levelSeq : otherwise;
}

int Locations::findHighestLevelInWorldNumber() const {
    int highest = -1;
    for (const content::LevelsVO* level : context_.metaData->all<content::LevelsVO>())
        if (statusOf(level->uid) != STATUS_LOCKED) highest = std::max(highest, getLevelSeq(level));
    return highest;
}

int Locations::getLevelStartSupplyCost() const {
    return context_.worlds->isNormalWorld() ? context_.playerLoader->levelCost(context_.currLevel)
                                            : base::toInt32(context_.metaData->getConstantsNumber("c_special_land_tokens_deducted", 1));
}

const char* Locations::getLevelStartSupplyType() const { return context_.worlds->isNormalWorld() ? "ps_supplies" : "ps_special_tokens"; }

void Locations::setLevel(std::string_view uid) {
    context_.currLevel = uid;
    const auto sequence = [this](const std::string& level) { return getLevelSeq(context_.metaData->find<content::LevelsVO>(level)); };
    if (sequence(context_.currLevel) > sequence(context_.maxLevel)) {
        context_.maxLevel = uid;
        context_.playerDataPersistence->setPlayerString("max_lev", uid);
        if (!context_.firstTime) context_.assetMgr->preloadBundles();
    }
    enter(getLocationByLevel(uid));
    if (context_.worlds->isNormalWorld()) context_.playerDataPersistence->setPlayerString("curr_lev", uid);
}

// A new land welcomes the player with what its kitchen needs.
void Locations::enter(const content::LandVO* land) {
    if (!land || land == context_.locationRow()) return;
    context_.setLocationRow(land);
    if (context_.playerDataPersistence->getPlayerScalar(land->uid) > 0) return;
    context_.playerLoader->commands.send<commands::PLAYER_UNLOCK_LOCATION>(land->uid);
    context_.playerDataPersistence->setPlayerScalar(land->uid, 1);
    context_.scalarUtil->rewardScalars(land->locationUnlockReward);
}

bool Locations::unlockLevel(std::string_view uid, Status status) {
    commands::IPlayerDataPersistence& values = *context_.playerDataPersistence;
    if (statusOf(uid) != STATUS_LOCKED) return false;
    const int sequence = getLevelSeq(context_.metaData->find<content::LevelsVO>(uid));
    if (sequence > highestLevel_) setHighestLevel(sequence);
    if (context_.worlds->isNormalWorld()) values.setPlayerScalar("ps_fails", 0, true);
    enter(getLocationByLevel(uid));
    values.setPlayerScalar(uid, status);
    context_.playerLoader->mapCommands.setUnlockStatus(uid, status);
    if (status == STATUS_JUST_UNLOCKED)  // else it is only set right
        for (const char* sound : {"snd_swapitems", "snd_level_over_success"}) context_.audio->play(sound);
    return true;
}

}  // namespace map
