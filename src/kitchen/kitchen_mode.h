#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "base/object.h"
#include "kitchen/rules/level_model.h"
#include "kitchen/rules/modifiers.h"

namespace content {
struct PowerUpsVO;
}
namespace game {
class CorvaneContext;
}

namespace kitchen {

class Kitchen;

// How one level runs: when guests come, when it is nearly over, when it is over, and whether it was lost. This one ends when its time is
// up and the last guest has gone; the others count guests.
class KitchenModeTimer : public base::Object, public IModifierListener {
public:
    explicit KitchenModeTimer(Kitchen& kitchen);
    ~KitchenModeTimer() override;
    void connect();  // hears of power-ups and modifiers

    virtual void startGame();             // the clock runs
    void startLastChance();               // the player has paid to go on
    virtual bool isGameAlmostFinished();  // asked each frame until it says yes: the door comes down part of the way,
    void onGameAlmostFinished();          // and whoever is on the way comes in, or turns round
    virtual bool updateGame();            // each frame; true: over
    virtual Closing closedBy() const { return Closing::time; }
    bool failedLevel() const;  // goals that are reached are won, also when time has run out

    std::int64_t gameCurrTime() const { return currentTime_; }  // milliseconds that were played
    std::int64_t gameTotalTime() const { return totalTime_ + extraTime_; }

protected:
    virtual int levelTotalTime() const;  // seconds; 0: without end
    bool timeIsUp();                     // the clock moves on
    bool isNormalGame() const;           // what counts: neither practice nor a tutorial
    bool seatsUsed() const;
    bool hasSeatAmong(int seats) const;
    bool mayAskForCustomer() const;
    void gainTime(double seconds);
    void spawnAtOnce(double count, int atLeast, const std::string& preferred = {});

    Kitchen& kitchen_;
    game::CorvaneContext& context_;
    std::int64_t timeLeft_ = 0;  // at the last tick of the clock

private:
    void updateClock();
    void customersBought(std::string_view modifier, const content::PowerUpsVO& powerUp);
    void timeBought(std::string_view modifier, const content::PowerUpsVO& powerUp);
    void boughtTimeEnds() { extraTime_ = 0; }
    void modifierActivated(const Modifier& modifier, ModifierData& modifierExtraData) override;
    void modifierDeactivated(const Modifier&, ModifierData&) override {}

    std::int64_t totalTime_ = 0, currentTime_ = 0, previousTime_ = 0, extraTime_ = 0, nextTick_ = 0;
    bool alarmSounded_ = false;
};

// Ends after so many guests.
class KitchenModeSeat : public KitchenModeTimer {
public:
    KitchenModeSeat(Kitchen& kitchen, bool isTimed);
    bool isGameAlmostFinished() override;
    bool updateGame() override;
    Closing closedBy() const override;

private:
    int levelTotalTime() const override;
    void showCustomersToCome();

    const bool isTimed_;
    bool ranOutOfTime_ = false;
    int appeared_ = 0;
};

// Ends when too many guests have left in anger; some levels also when enough were served. They grow more impatient all the time.
class KitchenModeLose : public KitchenModeTimer {
public:
    KitchenModeLose(Kitchen& kitchen, bool isCustomerLimited);
    bool isGameAlmostFinished() override;
    bool updateGame() override;
    Closing closedBy() const override;

private:
    bool endReached() const { return closedBy() != Closing::time; }
    void showCounters();
    void customerCame(int slot);

    const bool isCustomerLimited_;
    bool ranOutOfTime_ = false;
    int spawnCount_ = 0;
    double decay_ = 1;
};

// By the level's "limit_type". Throws for a type that nobody knows.
std::shared_ptr<KitchenModeTimer> makeGameMode(Kitchen& kitchen);

}  // namespace kitchen
