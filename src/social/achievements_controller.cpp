/*
 * Turns events of the game into achievements: each public method tests its condition against the
 * player's saved values and the content, then goes through earn(), the one place that stores
 * progress and submits. The stored value under the achievement's uid also serves as the mark that
 * it has been submitted, so conditions may be tested again and again without a second submission.
 * Conditions on gates, stars and upgrades are counted afresh at each call, while power-ups and
 * gifts add up in the stored value.
 */
#include "social/achievements_controller.h"

#include <algorithm>

#include "base/has.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/rows/upgrade_rows.h"
#include "content/scalar_util.h"
#include "game/corvane_context.h"
#include "map/locations.h"
#include "map/staffing.h"
#include "map/worlds.h"
#include "shell/inative_shell.h"
#include "social/isocial_networks.h"

namespace social {
namespace {

// Both the goal of the achievements that add up and the number of complete ingredient sets. It is
// a double because the player's values are.
constexpr double ten = 10;

// The gate that has just opened counts twice, so two of them are enough for "three".
template <class Gate>
bool hasPassedThree(const game::CorvaneContext& context, const auto& isPassed) {
    return 1 + std::ranges::count_if(context.metaData->all<Gate>(), isPassed) >= 3;
}

}  // namespace

bool AchievementsController::enabled() const { return context_.nativeShell->social->isGPGSLoggedIn(); }

// With the default arguments the first call stores 1 and submits, and later calls stop at the
// first line. With a threshold of 10 and 8 stored, a count of 1 stores 9 and submits nothing; a
// count of 3 stores 11 and submits.
void AchievementsController::earn(const std::string& uid, double value, double threshold) {
    if (!enabled() || context_.scalarUtil->getScalar(uid) >= threshold) return;
    context_.scalarUtil->setScalar(uid, value, true);
    if (value < threshold) return;
    context_.nativeShell->social->submitAchievement(uid);
    context_.log->info("submitAchievement() achievementUid::" + uid, this);
}

void AchievementsController::addUp(const std::string& uid, int count) { earn(uid, context_.scalarUtil->getScalar(uid) + count, ten); }

void AchievementsController::landCompleted(const content::LandVO& land) {
    if (!context_.worlds->isNormalWorld()) return;
    earn("achv_completed_" + land.uid);
    // The stars may be complete already when the land is, so they are tested along with it.
    landThreeStarsAllLevels(land);
}

void AchievementsController::landThreeStarsAllLevels(const content::LandVO& land) {
    const map::Locations& locations = *context_.mapLocations;
    if (context_.worlds->isNormalWorld() && locations.countEarnedStarsInLocation(land.uid) >= locations.countMaxStarsInLocation(land.uid))
        earn("achv_all_three_stars_" + land.uid);
}

void AchievementsController::landAllGoalsComplete(const content::LandVO& land) {
    if (context_.worlds->isNormalWorld()) earn("achv_goals_completed_" + land.uid);
}

void AchievementsController::chiefOfStaffing() {
    const auto isFull = [this](const auto* gate) { return context_.staffing->isStaffingGateFull(*gate); };  // who has waited had no staff
    if (hasPassedThree<content::StaffGatesVO>(context_, isFull)) earn("achv_passed_three_staffing_gates");
}

void AchievementsController::starGateTraveller() {
    // The uid of a star gate is looked up as that of a level: a gate counts once that level is no
    // longer locked.
    const auto isReached = [this](const auto* gate) { return !context_.mapLocations->isLockedLevel(gate->uid); };
    if (hasPassedThree<content::StarGatesVO>(context_, isReached)) earn("achv_passed_three_star_gates");
}

void AchievementsController::newUpgradeCompleted(std::string_view upgradeSetType) {
    if (upgradeSetType == "MACHINE") checkStationsUpgraded();
    if (upgradeSetType == "INGREDIENT") checkIngredientsUpgraded();
}

// While the map shows a land that is still shut, machines are sold for the player's own.
void AchievementsController::checkStationsUpgraded() {
    // Either land may be null, which is tested before isOpen looks into it. If both are the same
    // land, the second round finds the value stored and submits nothing more.
    for (const content::LandVO* const land : {context_.locationRow(), context_.mapLocations->getLocationByLevel(context_.currLevel)}) {
        // A set may belong to several lands. It is open while the upgrades bought, stored under
        // the set's uid, don't complete it.
        const auto isOpen = [&](const content::UpgradeSetVO* set) {
            return set->type == "MACHINE" && base::has(set->land, land->uid) && !set->isComplete(context_.scalarUtil->getScalar(set->uid));
        };
        if (land && std::ranges::none_of(context_.metaData->all<content::UpgradeSetVO>(), isOpen)) earn("achv_fully_upgraded_" + land->uid);
    }
}

void AchievementsController::checkIngredientsUpgraded() {
    const auto counts = [this](const content::UpgradeSetVO* set) {
        return set->type == "INGREDIENT" && set->isComplete(context_.scalarUtil->getScalar(set->uid));
    };
    // Sets of all lands count together here, unlike the machines, which are judged land by land.
    if (std::ranges::count_if(context_.metaData->all<content::UpgradeSetVO>(), counts) >= ten) earn("achv_ten_ingredients_fully_upgraded");
}

}  // namespace social
