/*
 * Starts, ends and restores the timed boost by moving one end time in server milliseconds, with a
 * copy in seconds for energy that is still to be counted. Starting and ending announce themselves
 * through the callbacks; restoring takes the stored player values and doesn't call changed, so it
 * has to run before energy is counted.
 */
#include "content/energy_regeneration_model.h"

#include <algorithm>

#include "base/log.h"
#include "base/numbers.h"
#include "commands/player_values.h"
#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "content/rows/rule_rows.h"

namespace content {

bool EnergyRegenerationModel::isEnergyRegenerationAvailable() const {
    const bool offered = metaData_.getConstantsBoolean("c_energy_regen_boost");
    base::Trace::write(base::LogLevel::info,
                       std::string("EnergyRegenerationModel: c_energy_regen_boost = ") + (offered ? "true" : "false"));
    return offered;
}

void EnergyRegenerationModel::activateBoost(const PowerUpsVO* powerUp) {
    if (!powerUp) return;
    // Only this type is taken from what the player owns and reported; other types just start the
    // boost.
    if (powerUp->type == "boost") {
        const double owned = values_.getPlayerScalar(powerUp->uid);
        if (owned >= 1) values_.setPlayerScalar(powerUp->uid, owned - 1);
        if (tellServer) tellServer(powerUp->uid, true);
        if (used) used(*powerUp);
    }
    lastPurchsedPowerup = powerUp->uid;
    energyRegenBoostReduceTime = powerUp->bonusAmt / 60;
    // One that has run out unseen, as while the device slept, takes nothing from the new one.
    energyRegenBoostTimer = std::max(energyRegenBoostTimer, clock_.curServerTimeMS()) + std::int64_t{powerUp->duration} * 1000;
    // With 60 s left at 1,000,000 ms, a duration of 600 gives 1,660,000 ms, so this becomes 1660.
    boostedUntil = energyRegenBoostTimer / 1000;
    if (shown) shown(*powerUp);
    changed();
}

void EnergyRegenerationModel::resetEnergyRegenFlags() {
    energyRegenBoostTimer = 0;
    // The smaller one counts: ending early cuts the boost off now, while one that ran out before
    // keeps its true end.
    boostedUntil = std::min(boostedUntil, clock_.curServerTime());
    changed();
    if (tellServer) tellServer(lastPurchsedPowerup, false);
}

void EnergyRegenerationModel::updateEnergyRegenTimer() {
    lastPurchsedPowerup = values_.getPlayerString("pu_energy_regen_last_purchased_item");
    const std::int64_t remaining = base::toInt64(values_.getPlayerScalar("pu_energy_regen_remainingTime"));
    energyRegenBoostTimer = 0;
    if (remaining == 0) return;
    energyRegenBoostReduceTime = values_.getPlayerScalar("pu_energy_regen_duration") / 60;
    // A negative rest puts the end in the past: boostedUntil still gets it, but the timer stays 0
    // and the server hears that the boost is over.
    const std::int64_t end = clock_.curServerTimeMS() + remaining;
    boostedUntil = end / 1000;
    if (remaining > 0)
        energyRegenBoostTimer = end;
    else if (tellServer)
        tellServer(lastPurchsedPowerup, false);
}

}  // namespace content
