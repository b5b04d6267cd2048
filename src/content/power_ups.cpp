/*
 * Works out which power-ups a level sells to this player and what they cost now. powerUpsFor looks
 * up the uids of the level, and isAvailableForLevel judges each row by the player's scalars and
 * the level's type. For the price, priceNow first asks whether the booster sale is on and hands
 * the answer to effectivePrice. Nothing is remembered between calls, so an answer holds only for
 * the moment of asking.
 */
#include "content/power_ups.h"

#include <algorithm>

#include "base/has.h"
#include "base/numbers.h"
#include "base/time_window.h"
#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/rows/rule_rows.h"
#include "content/scalar_util.h"
#include "game/corvane_context.h"
#include "map/locations.h"

namespace content {

bool isAvailableForLevel(const PowerUpsVO& powerUp, const ScalarUtil& scalars, std::string_view limitType) {
    const auto& types = powerUp.validLevelTypes;
    // A row that names no level types fits every level.
    return scalars.hasScalars(powerUp.unlockRequirement) && (types.empty() || base::has(types, limitType));
}

std::vector<const PowerUpsVO*> powerUpsFor(const game::CorvaneContext& context, const LevelsVO& level, std::string_view type,
                                           bool superRewards) {
    std::vector<const PowerUpsVO*> offered;
    for (const std::string& uid : level.powerups) {
        const auto* const row = context.metaData->find<PowerUpsVO>(uid);
        // A uid without a row is skipped silently. One marked cantPurchase gets in only as a
        // "super_reward", and only when the caller asks for those.
        if (row && row->type == type && (!row->cantPurchase || (superRewards && row->subType == "super_reward")) &&
            isAvailableForLevel(*row, *context.scalarUtil, level.limitType))
            offered.push_back(row);
    }
    return offered;
}

std::string getRewardQuantity(const PowerUpsVO& powerUp, const ScalarUtil& scalars) {
    return base::numberToText(scalars.getScalarTotals(powerUp.purchaseReward, powerUp.uid));
}

bool isPowerUpBoosterSaleAvailable(const game::CorvaneContext& context) {
    return isPowerUpBoosterSaleAvailable(*context.metaData, context.mapLocations->highestLevel(), context.serverClock->curServerTimeMS());
}

bool isPowerUpBoosterSaleAvailable(const MetaData& metaData, int highestLevel, std::int64_t now) {
    // Reaching the minimum level exactly is enough.
    if (highestLevel < metaData.getConstantsNumber("c_powerup_sale_min_level")) return false;
    const auto window =
        base::TimeWindow::parse(base::presentWindow(metaData.getConstantsString("c_powerup_boost_sale_start_end_time"), now));
    // A constant that gives no window means no sale.
    return window && window->contains(now);
}

const std::string& effectivePrice(const PowerUpsVO& powerUp, bool boosterSale) {
    // Both "" and "0" stand for no discount; such a row keeps its purchaseCost during the sale.
    // The result refers into the row, so it must not outlive it.
    const bool discount = boosterSale && !powerUp.discountCost.empty() && powerUp.discountCost != "0";
    return discount ? powerUp.discountCost : powerUp.purchaseCost;
}

const std::string& priceNow(const game::CorvaneContext& context, const PowerUpsVO& powerUp) {
    return effectivePrice(powerUp, isPowerUpBoosterSaleAvailable(context));
}

}  // namespace content
