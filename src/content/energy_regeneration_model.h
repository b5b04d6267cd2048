#pragma once
#include <cstdint>
#include <functional>
#include <string>

#include "base/callback.h"

namespace commands {
class IPlayerDataPersistence;
class ServerClock;
}  // namespace commands

namespace content {

class MetaData;
struct PowerUpsVO;

// The boost that lets energy come back faster for a while. One that is started while another runs prolongs it.
class EnergyRegenerationModel {
public:
    EnergyRegenerationModel(const MetaData& metaData, commands::IPlayerDataPersistence& values, const commands::ServerClock& clock)
        : metaData_(metaData), values_(values), clock_(clock) {}

    std::int64_t energyRegenBoostTimer = 0;  // when it ends, in milliseconds of server time; 0: none runs
    double energyRegenBoostReduceTime = 0;   // minutes for a unit of energy while it runs
    std::int64_t boostedUntil = 0;           // in seconds: energy that hasn't been counted yet came back faster until then
    std::string lastPurchsedPowerup;

    bool isEnergyRegenerationAvailable() const;  // offered at all
    bool isActivatedBoost() const { return energyRegenBoostTimer > 0; }
    void activateBoost(const PowerUpsVO* powerUp);
    void resetEnergyRegenFlags();  // ends it: whoever shows the time left calls this when it has run out
    // Goes on with one that ran when the game was left, and may have run out meanwhile. After each login, before energy catches up.
    void updateEnergyRegenTimer();

    // What other rooms do about it; connected when the game is built.
    base::Callback<void()> changed;                             // energy counts anew
    std::function<void(const PowerUpsVO&powerUp)> used, shown;  // analytics, the map's display
    std::function<void(const std::string& powerUp, bool runs)> tellServer;

private:
    const MetaData& metaData_;
    commands::IPlayerDataPersistence& values_;
    const commands::ServerClock& clock_;
};

}  // namespace content
