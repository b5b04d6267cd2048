#pragma once
#include <string>
#include <vector>

#include "kitchen/kitchen_part.h"
#include "kitchen/rules/twists.h"

namespace content {
struct LevelsVO;
class MetaData;
}  // namespace content

namespace kitchen {

class CustomerOrder;

// "Serve five with cheese."
class OrderGoal {
public:
    std::string currRequirementUID;  // the ingredient
    int currRequirementAmount = 0;   // still missing
    std::string imageKey;
    int wanted = 0;  // when the level begins
    const std::string& getImageKey() const { return imageKey; }
    bool isCompleted() const { return currRequirementAmount <= 0; }
};
std::vector<OrderGoal> orderGoalsOf(const content::LevelsVO& level, const content::MetaData& metaData);

// What ends a level: its time is up, all its guests have come, or too many have left in anger.
enum class Closing { time, guests, lostGuests };

// What the level wants and how far the player is: coins, stars, order goals, the chain of coins that are picked up one after the other.
// Nothing that is asked here changes anything. How it ends is `settlement.h`.
class LevelController : public IKitchenObjectController {
public:
    explicit LevelController(Kitchen& kitchen);

    std::vector<std::string> buildAssetList() override;  // what the first win brings
    void init(reel::AnimList& animList) override;
    void destroy() override;

    bool levelWon = false;  // set when the level is over. Before that there are no stars
    Closing closedBy = Closing::time;
    bool isNewLevel = false;  // it had no star until now
    bool isNewBest = false;   // more coins than any time before
    bool getLevelEnded() const { return ended_; }
    void setLevelEnded() { ended_ = true; }
    void doPostLevelEnd();  // settles it, and shows how it went

    // Goals
    const std::vector<double>& coinGoals() const;
    const std::vector<OrderGoal>& orderGoals() const { return orderGoals_; }
    void cheatOrderGoals();            // all of them, for the console
    int getOrderGoalAttained() const;  // so many of them
    int starsToBeat() const;           // more than so many are a win: the record, or 0 for whoever had all
    double coinGoal() const;           // for that
    bool getCoinGoalAttained() const;
    double coinsMissing() const;
    int ordersMissing() const;   // for all order goals together
    bool goalsComplete() const;  // nothing is missing. A round of a special land is always won

    // Stars, 0 to 3
    int previousStars() const { return previousStars_; }  // before this play, also after the settlement
    int starsEarned() const { return levelWon ? starsReached() : 0; }
    int starsTokensEarned() const;                      // the new ones among them
    std::vector<std::string> firstTimeRewards() const;  // none unless these are the first stars
    std::vector<std::string> besides;                   // what the settlement has paid beside coins and stars, "2*ps_supplies"

    int heartGaugeMax() const { return heartGaugeMax_; }
    const std::string equipment;  // with which the player has begun, see `level_records.h`

    // Serving ends a chain.
    int chainCount() const { return chainCount_; }
    void addChainCount() { ++chainCount_; }
    int getChainBonus(const CustomerOrder& order) const;  // in coins
    void customerOrderCompleted(const CustomerOrder& order, const std::string& customer);

    int numProductsBurned() const { return productsBurned_; }
    void productBurned() { ++productsBurned_; }

private:
    int starsReached() const;

    const int previousStars_, heartGaugeMax_;
    std::vector<OrderGoal> orderGoals_;
    int chainCount_ = 0, productsBurned_ = 0;
    bool ended_ = false;
    Twists twists_;
};

}  // namespace kitchen
