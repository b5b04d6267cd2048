#pragma once
#include <vector>

#include "kitchen/kitchen_part.h"

namespace content {
struct PowerUpsVO;
}

namespace kitchen {

class OrderGoal;

// What the player reads while playing: coins and stars, hearts, goals, the clock, power-ups, the pause button.
class KitchenHudController : public IKitchenObjectController {
public:
    using IKitchenObjectController::IKitchenObjectController;

    void updateOrderGoals() {}
    void doOrderGoalPulse(const OrderGoal& /*orderGoal*/) {}
    void updateHudCustomerAmount(int /*amount*/) {}  // guests still to come, or failures still allowed
    void updateHudCustomerLimit(int /*amount*/) {}   // guests still to serve
    void updateHudTimerPercentage(double /*share*/) {}
    void updateExtraGameTimeAnim(bool /*play*/) {}
    void playCoinHit() {}

    void showPowerupMenu(bool /*show*/) {}
    bool powerupMenuOpened() const { return false; }
    const std::vector<const content::PowerUpsVO*>& menuPowerups() const { return menuPowerups_; }
    const std::vector<const content::PowerUpsVO*>& inGamePowerups() const { return inGamePowerups_; }

private:
    std::vector<const content::PowerUpsVO*> menuPowerups_, inGamePowerups_;
};

}  // namespace kitchen
