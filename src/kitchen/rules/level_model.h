#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "kitchen/kitchen_part.h"

namespace kitchen {

class CustomerOrder;

// "Serve five with cheese."
class OrderGoal {
public:
    std::string currRequirementUID;  // the ingredient
    int currRequirementAmount = 0;   // still missing
    std::string getImageKey() const { return {}; }
    bool isCompleted() const { return currRequirementAmount <= 0; }
};

// What the level wants and how far the player is: coins, stars, order goals, the chain of served guests; and at the end the
// settlement (`settlement.cpp`).
class LevelController : public IKitchenObjectController {
public:
    using IKitchenObjectController::IKitchenObjectController;

    bool levelWon = false;          // set by the state machine when the level is over
    std::int64_t endTimeExtra = 0;  // milliseconds that were left; the next round of a special land begins with them
    bool getLevelEnded() const { return ended_; }
    void setLevelEnded() { ended_ = true; }
    void doPostLevelEnd() {}  // settles it, and shows how it went

    bool goalsComplete() const { return false; }
    const std::vector<double>& coinGoals() const { return coinGoals_; }
    const std::vector<OrderGoal>& orderGoals() const { return orderGoals_; }
    int getOrderGoalAttained() const { return 0; }
    int heartGaugeMax() const { return 0; }
    int starsEarned() const { return 0; }

    int chainCount() const { return 0; }
    void addChainCount() {}
    int getChainBonus(const CustomerOrder& /*order*/) const { return 0; }
    void customerOrderCompleted(const CustomerOrder& /*order*/, const std::string& /*customer*/) {}
    void productBurned() {}

private:
    bool ended_ = false;
    std::vector<double> coinGoals_;
    std::vector<OrderGoal> orderGoals_;
};

}  // namespace kitchen
