#pragma once
#include <cstdint>
#include <functional>
#include <string>

#include "base/callback.h"
#include "base/object.h"

namespace commands {
class IPlayerDataPersistence;
class ServerClock;
}  // namespace commands
namespace frame {
class GTimerManager;
class KeyDispatcher;
}  // namespace frame

namespace content {

class EnergyRegenerationModel;
class MetaData;

// Energy: levels cost it, and it comes back a unit at a time, also while nobody plays. What counts is the server's clock: a device
// whose clock was set forward gains nothing.
//
// Time adds energy only up to a ceiling; presents and purchases may go beyond it, up to a cap.
class TimedResources : public base::Object {
public:
    TimedResources(const MetaData& metaData, commands::IPlayerDataPersistence& values, const commands::ServerClock& clock,
                   EnergyRegenerationModel& boost);

    // Catches up now, once the functions below are connected, and then each second. Gives the number of the timer.
    int init(frame::GTimerManager& timers, frame::KeyDispatcher& dispatcher);
    void updateAll();                   // what has come back since the last time
    void updateTimeAfterEnergyBoost();  // a boost has begun or ended

    std::int32_t supplies() const;
    std::int32_t max() const { return max_; }  // the ceiling
    std::int32_t refreshPeriod() const;        // seconds for a unit, now
    // Spends or gives energy and gives the new amount. Nothing is added to a full one.
    std::int32_t incSupplies(std::int32_t change);
    std::int32_t incDecSupplies(std::int32_t change);  // the same, unseen
    void saveUpdateTime();                             // after it was filled by other means: the next unit is a whole period away
    std::string countdown() const;                     // "4:59" until the next unit; "Full"

    // What other rooms do about it; connected when the game is built.
    std::function<void(std::int32_t supplies)> tellServer;
    std::function<void(std::int32_t gained, std::int32_t supplies)> regained;  // analytics
    std::function<void()> show;                                                // the countdown on the map's display
    std::function<void(base::Callback<void()> then)> whenConnected;            // unset: always

private:
    void update();
    void updateWhenConnected();
    void catchUp();
    void holdCap();
    void storagePurchased();
    bool raiseCeiling();
    void updateRefreshPeriod();
    bool hasStorage() const;
    std::int32_t storageCapacity() const;
    struct Regained {
        std::int32_t units;
        std::int64_t until;  // when the last one was complete
    };
    Regained due() const;
    std::int32_t boostedPeriod() const;
    std::int64_t lastUpdate() const;
    void setLastUpdate(std::int64_t seconds);
    void setSupplies(std::int32_t supplies, bool persist = false);

    const MetaData& metaData_;
    commands::IPlayerDataPersistence& values_;
    const commands::ServerClock& clock_;
    EnergyRegenerationModel& boost_;
    std::int32_t max_, usualPeriod_ = 1;
    bool waiting_ = false;  // for a connection
};

}  // namespace content
