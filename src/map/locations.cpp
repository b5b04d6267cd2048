#include "map/locations.h"

#include <algorithm>
#include <iterator>
#include <limits>
#include <utility>

#include "analytics/amplitude_logger.h"
#include "analytics/open_graph.h"
#include "analytics/zest_bi_events.h"
#include "assets/asset_manager.h"
#include "base/has.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/player_loader.h"
#include "commands/player_values.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/scalar_util.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "map/map_event_handler.h"
#include "map/map_level_dots.h"
#include "map/map_view.h"
#include "map/staffing.h"
#include "map/worlds.h"
#include "screens/view_master.h"
#include "shell/inative_shell.h"
#include "social/achievements_controller.h"
#include "store/pay.h"
#include "store/purchase.h"

namespace map {

using content::GateVO;
using content::LandVO;
using content::LevelsVO;
using content::StarGatesVO;

namespace {

std::string equipmentKey(const LandVO& land) { return land.uid + "_equipment"; }

std::string staffKey(const GateVO& gate) { return gate.levelBlocked + "_staff_status"; }

const char* highestKey(const Worlds& worlds) { return worlds.isNormalWorld() ? "highest_level" : "special_highest_level"; }

}  // namespace

Locations::Locations(game::CorvaneContext& context) : specialLocation(context), context_(context) {
    context.viewMaster->game.highestLevel = [this] { return highestLevel_; };
}

// ---- Lands

std::vector<const LandVO*> Locations::getLocations() const {
    const int first =
        context_.worlds->isNormalWorld() ? 1 : base::toInt32(context_.metaData->getConstantsNumber("c_special_land_level_start"));
    const LevelsVO* const start = findLevelBySeq(first);
    std::vector<const LandVO*> lands;
    for (const LandVO* land = start ? getLocationByLevel(start->uid) : nullptr; land; land = findNextLocationByLandName(*land)) {
        if (base::has(lands, land)) break;  // a mistake in the content: it goes round in a circle
        lands.push_back(land);
    }
    return lands;
}

const LandVO* Locations::getLocationById(std::string_view uid) const { return context_.metaData->find<LandVO>(uid); }

const LandVO* Locations::getLocationByLevel(std::string_view level) const {
    for (const LandVO* land : context_.metaData->all<LandVO>())
        if (base::has(land->levels, level)) return land;
    return nullptr;
}

const LandVO* Locations::findNextLocationByLandName(const LandVO& land) const { return getLocationById(land.goal); }

int Locations::countMaxStarsInLocation(std::string_view land) const {
    return 3 * static_cast<int>(context_.metaData->get<LandVO>(land).levels.size());
}

int Locations::countEarnedStarsInLocation(std::string_view land) const {
    int stars = 0;
    for (const std::string& level : context_.metaData->get<LandVO>(land).levels) stars += starsOf(level);
    return stars;
}

// ---- Levels

const LevelsVO* Locations::findLevelById(std::string_view uid) const { return context_.metaData->find<LevelsVO>(uid); }

const LevelsVO* Locations::findLevelBySeq(int sequence) const {
    for (const LandVO* land : context_.metaData->all<LandVO>())
        for (const std::string& uid : land->levels)
            if (const LevelsVO* const level = findLevelById(uid); level && level->levelSeq == sequence) return level;
    return nullptr;
}

const LevelsVO* Locations::findNextLevelRowData(std::string_view level) const { return findLevelBySeq(getLevelSeqById(level) + 1); }

const LevelsVO* Locations::findLastLevelOf(std::string_view world, double limit) const {
    const LevelsVO* last = nullptr;
    for (const LevelsVO* level : context_.metaData->all<LevelsVO>())
        if (level->world == world && level->levelSeq <= limit && isAvailable(*level) && (!last || level->levelSeq > last->levelSeq))
            last = level;
    return last;
}

const LevelsVO* Locations::findFinalLevel() const {
    return findLastLevelOf("", context_.metaData->getConstantsNumber("c_level_limit", std::numeric_limits<std::int32_t>::max()));
}

bool Locations::endsJourney(const LevelsVO& level) const {
    const LevelsVO* const last = findFinalLevel();
    return last && level.world.empty() && level.levelSeq >= last->levelSeq;
}

const LevelsVO* Locations::findSpecialWorldFinalLevel() const {
    const std::string land = specialLocation.getSpecialLandName();
    return land.empty() ? nullptr : findLastLevelOf(land);
}

int Locations::getLevelSeq(const LevelsVO* level, int otherwise) const {
    return context_.worlds->isInCurrentWorldLevel(level) && isAvailable(*level) ? level->levelSeq : otherwise;
}

// Versions of the game may know less of the journey than the content. Special lands lie beside it.
bool Locations::isAvailable(const LevelsVO& level) const {
    return !context_.mobileVersion || !level.world.empty() || !context_.metaData->getConstantsBoolean("c_lock_location_logic_enabled") ||
           level.levelSeq <= context_.metaData->getConstantsNumber("c_last_available_level_num", 1500);
}

// ---- How far the player has come

Locations::Status Locations::statusOf(std::string_view levelOrGate) const {
    return static_cast<Status>(base::toInt32(context_.playerDataPersistence->getPlayerScalar(levelOrGate)));
}

int Locations::starsOf(std::string_view level) const {
    return base::toInt32(context_.playerDataPersistence->getPlayerScalar(std::string(level) + "_stars"));
}

const LevelsVO* Locations::findLevelForStars() const {
    const LevelsVO* best = nullptr;
    const auto rank = [this](const LevelsVO* level) { return std::pair(-starsOf(level->uid), level->levelSeq); };
    for (const LevelsVO* level : context_.metaData->all<LevelsVO>())
        if (getLevelSeq(level) >= 0 && !isLockedLevel(level->uid) && starsOf(level->uid) < 3 && (!best || rank(level) > rank(best)))
            best = level;
    return best;
}

void Locations::setHighestLevel(int sequence) {
    highestLevel_ = sequence;
    context_.playerDataPersistence->setPlayerScalar(highestKey(*context_.worlds), sequence);
}

void Locations::updateHighestLevel() {
    const content::MetaData& content = *context_.metaData;
    const bool isNormal = context_.worlds->isNormalWorld();
    const double first = isNormal ? 1 : specialLocation.getSpecialLandStartLevel();
    const double last = isNormal && context_.mobileVersion && content.getConstantsBoolean("c_lock_location_logic_enabled")
                            ? content.getConstantsNumber("c_last_available_level_num", 1500)
                            : std::numeric_limits<std::int32_t>::max();
    const double reached = context_.playerDataPersistence->getPlayerScalar(highestKey(*context_.worlds));
    highestLevel_ = base::toInt32(std::min(std::max(first, reached), last));
}

const LevelsVO* Locations::findHighestUnlockedLevel(const LandVO& land) const {
    const LevelsVO* highest = nullptr;
    for (const std::string& uid : land.levels) {
        const LevelsVO* const level = findLevelById(uid);
        if (level && !isLockedLevel(uid) && getLevelSeq(level) > getLevelSeq(highest)) highest = level;
    }
    return highest;
}

int Locations::findHighestLevelInWorldNumber() const {
    int highest = -1;
    for (const LevelsVO* level : context_.metaData->all<LevelsVO>())
        if (!isLockedLevel(level->uid)) highest = std::max(highest, getLevelSeq(level));
    return highest;
}

void Locations::setLevel(std::string_view uid) {
    context_.currLevel = uid;
    if (context_.worlds->isNormalWorld()) {
        context_.playerDataPersistence->setPlayerString("curr_lev", uid);
        if (getLevelSeqById(uid) > getLevelSeqById(context_.maxLevel)) {
            context_.maxLevel = uid;
            context_.playerDataPersistence->setPlayerString("max_lev", uid);
            if (!context_.firstTime) context_.assetMgr->preloadBundles();
        }
    }
    enter(getLocationByLevel(uid));
}

void Locations::enter(const LandVO* land) {
    if (!land) return;
    context_.setLocationRow(land);
    if (context_.playerDataPersistence->getPlayerScalar(land->uid) > 0) return;
    context_.playerLoader->commands.send<commands::PLAYER_UNLOCK_LOCATION>(land->uid);
    context_.scalarUtil->rewardScalars(land->locationUnlockReward);
    context_.playerDataPersistence->setPlayerString(equipmentKey(*land), base::join(land->locationUnlockReward, ","));
    context_.playerDataPersistence->setPlayerScalar(land->uid, 1);
}

// What has been given isn't given again when it is gone: a better machine takes the place of an old one.
void Locations::equipLands() {
    for (const LandVO* land : context_.metaData->all<LandVO>()) {
        if (context_.playerDataPersistence->getPlayerScalar(land->uid) <= 0) continue;
        const std::vector<std::string> given = base::split(context_.playerDataPersistence->getPlayerString(equipmentKey(*land)), ",");
        if (given == land->locationUnlockReward) continue;
        for (const std::string& item : land->locationUnlockReward)
            if (!base::has(given, item) && !context_.scalarUtil->hasScalar(item)) context_.scalarUtil->rewardScalar(item);
        context_.playerDataPersistence->setPlayerString(equipmentKey(*land), base::join(land->locationUnlockReward, ","));
    }
}

bool Locations::unlockLevel(std::string_view uid, Status status) {
    if (!isLockedLevel(uid)) return false;
    const LevelsVO* const level = findLevelById(uid);
    const bool hasDot = context_.worlds->isNormalWorld() || (level && level->roundSeq == 1);  // later rounds belong to the first
    if (hasDot && getLevelSeq(level) > highestLevel_) setHighestLevel(getLevelSeq(level));
    if (context_.worlds->isNormalWorld()) context_.playerDataPersistence->setPlayerScalar("ps_fails", 0, true);
    if (!hasDot) status = STATUS_UNLOCKED;  // there is nothing for the map to show
    const LandVO* const land = getLocationByLevel(uid);
    enter(land);
    context_.playerDataPersistence->setPlayerScalar(uid, status);
    context_.playerLoader->mapCommands.setUnlockStatus(uid, status);
    if (land && uid == land->levels.front()) tellPage("location_start", land->uid);
    if (land && uid == land->levels.back()) tellPage("location_end", land->uid);
    if (status != STATUS_JUST_UNLOCKED) return true;  // it is only set right
    for (const char* sound : {"snd_swapitems", "snd_level_over_success"}) context_.audio->play(sound);
    if (const LevelsVO* const before = level ? findLevelBySeq(level->levelSeq - 1) : nullptr) tellLandCompleted(*before);
    return true;
}

// When the next level lies in another one, or nowhere.
void Locations::tellLandCompleted(const LevelsVO& last) const {
    const LevelsVO* const next = findLevelBySeq(last.levelSeq + 1);
    const LandVO* const land = getLocationByLevel(last.uid);
    if (!land || (next && land == getLocationByLevel(next->uid))) return;
    context_.nativeShell->achievementsController->landCompleted(*land);
    context_.openGraph->locationCompleted(land->uid);
}

void Locations::tellPage(std::string_view event, std::string_view landOrLevel) const {
    analytics::Analytics::trackTeakEvent(context_.systemContext, event, landOrLevel);
}

void Locations::unlockNextLevel() {
    if (const LevelsVO* const level = context_.levelRow()) unlockNextLevel(*level);
}

void Locations::unlockNextLevel(const LevelsVO& after) {
    const LevelsVO* const next = findLevelBySeq(after.levelSeq + 1);
    if (!next || !isAvailable(*next) || endsJourney(after)) return tellLandCompleted(after);
    if (!isLockedLevel(next->uid)) return;
    if (const GateVO* const gate = getBlockingGateForLevel(after.uid)) return reach(*gate);
    const bool nextLand = getLocationByLevel(next->uid) != getLocationByLevel(after.uid);
    if (nextLand && context_.worlds->isNormalWorld()) setLevel(next->uid);
    unlockLevel(next->uid);
}

void Locations::lookForUnlocks() {
    const LevelsVO* const highest = findLevelBySeq(highestLevel_);
    if (highest && starsOf(highest->uid) > 0) unlockNextLevel(*highest);
    for (const LevelsVO* level : context_.metaData->all<LevelsVO>()) {
        if (getLevelSeq(level) < 0 || statusOf(level->uid) != STATUS_JUST_UNLOCKED) continue;
        if (context_.mapView->showUnlocked(level->uid)) return;
        checkUnlockLevel(level->uid);
    }
    context_.dispatcher->dispatchKeyEvent("truck_stopped");
}

void Locations::openUnseen() {
    for (const LevelsVO* level : context_.metaData->all<LevelsVO>()) {
        if (getLevelSeq(level) < 0 || statusOf(level->uid) != STATUS_JUST_UNLOCKED) continue;
        checkUnlockLevel(level->uid);
        context_.levelDots->unlockDot(level->uid);
    }
}

void Locations::checkUnlockLevel(std::string_view uid) {
    if (statusOf(uid) != STATUS_JUST_UNLOCKED) return;
    context_.playerDataPersistence->setPlayerScalar(uid, STATUS_UNLOCKED);
    context_.playerLoader->mapCommands.setUnlockStatus(uid, STATUS_UNLOCKED);
    context_.audio->play("snd_airship_land");
}

// ---- Gates

const GateVO* Locations::getBlockingGateForLevel(std::string_view uid) const {
    const LevelsVO* const next = findNextLevelRowData(uid);
    if (!next) return nullptr;
    for (const GateVO* gate : gatesBefore(next->uid)) {
        const auto* const staffed = dynamic_cast<const content::StaffGatesVO*>(gate);
        if (staffed ? !context_.staffing->isComplete(*staffed) : statusOf(gate->uid) != STATUS_UNLOCKED) return gate;
    }
    return nullptr;
}

std::vector<const GateVO*> Locations::gatesBefore(std::string_view level) const {
    std::vector<const GateVO*> gates;
    const auto add = [&](const auto& all) {
        std::copy_if(all.begin(), all.end(), std::back_inserter(gates), [&](const GateVO* gate) { return gate->levelBlocked == level; });
    };
    add(context_.metaData->all<StarGatesVO>());
    add(context_.metaData->all<content::StaffGatesVO>());
    return gates;
}

// The player stands before a gate, for the first time or since an earlier run. Each time that the map shows, it goes there by itself, until
// he has seen the gate's window in this run: the time of some gates runs only from then on.
void Locations::reach(const GateVO& gate) {
    if (isLockedLevel(gate.uid)) arrive(gate);
    if (const auto* const staffed = dynamic_cast<const content::StaffGatesVO*>(&gate)) context_.staffing->standsAt(*staffed);
    if (context_.mapView->isMapInView() && gateSeen != gate.uid) context_.mapView->moveTruckToTollGate(gate, true);
}

// It belongs to the land behind it, which welcomes the player here already.
void Locations::arrive(const GateVO& gate) {
    enter(getLocationByLevel(gate.levelBlocked));
    context_.playerDataPersistence->setPlayerScalar(gate.uid, STATUS_JUST_UNLOCKED);
    context_.playerLoader->mapCommands.setUnlockStatus(gate.uid, STATUS_JUST_UNLOCKED);
    if (!dynamic_cast<const content::StaffGatesVO*>(&gate)) return;
    context_.playerDataPersistence->setPlayerScalar(staffKey(gate), STATUS_JUST_UNLOCKED, true);
    tellPage("staffing_start", gate.levelBlocked);
}

template <class Gate>
const Gate* Locations::activeGate() const {
    for (const Gate* gate : context_.metaData->all<Gate>())
        if (statusOf(gate->uid) == STATUS_JUST_UNLOCKED) return gate;
    return nullptr;
}

const StarGatesVO* Locations::activeStarGate() const { return activeGate<StarGatesVO>(); }
const content::StaffGatesVO* Locations::activeStaffGate() const { return activeGate<content::StaffGatesVO>(); }

bool Locations::hasFuel() const {
    const StarGatesVO* const gate = activeStarGate();
    return gate && context_.playerDataPersistence->getPlayerScalar(getGateTollType()) >= gate->tokensReq;
}

store::Pack Locations::missingFuel() const {
    const StarGatesVO* const gate = activeStarGate();
    const double held = context_.playerDataPersistence->getPlayerScalar(getGateTollType());
    return store::makePack(context_, getGateTollType(), gate ? std::max(0, gate->tokensReq - base::toInt32(held)) : 0);
}

void Locations::openTollGate(const stage::DisplayObject* source) {
    const StarGatesVO* const gate = activeStarGate();
    if (!gate || !hasFuel()) return;
    store::pay(context_, {content::ScalarUtil::buildScalarString(gate->tokensReq, getGateTollType())}, source, [&] {
        const int left = base::toInt32(context_.playerDataPersistence->getPlayerScalar(getGateTollType()));
        analytics::ZestBIEvents(context_.systemContext).logTollBoothPaid(gate->uid, gate->tokensReq, left);
        context_.playerLoader->payToll(gate->uid, gate->tokensReq);
        openGate(*gate);
    });
}

void Locations::openGate(const GateVO& gate) {
    context_.playerDataPersistence->setPlayerScalar(gate.uid, STATUS_UNLOCKED, true);
    unlockLevel(gate.levelBlocked);
    social::AchievementsController& achievements = *context_.nativeShell->achievementsController;
    if (dynamic_cast<const StarGatesVO*>(&gate)) {
        achievements.starGateTraveller();
    } else {
        context_.playerDataPersistence->setPlayerScalar(staffKey(gate), STATUS_UNLOCKED, true);
        achievements.chiefOfStaffing();
        tellPage("staffing_end", gate.levelBlocked);
    }
    context_.mapEvents->suggest(base::on<&Locations::lookForUnlocks>(this));
}

// ---- What a level costs

int Locations::getLevelStartSupplyCost() const {
    return context_.worlds->isNormalWorld() ? context_.playerLoader->levelCost(context_.currLevel)
                                            : specialLocation.getLevelStartSupplyCost();
}

const char* Locations::getLevelStartSupplyType() const { return context_.worlds->isNormalWorld() ? "ps_supplies" : "ps_special_tokens"; }

bool Locations::hasEnoughSupplies() const {
    return context_.playerDataPersistence->getPlayerScalar(getLevelStartSupplyType()) >= getLevelStartSupplyCost();
}

}  // namespace map
