#pragma once
#include "guide/goal_cards.h"
#include "screens/popup.h"

namespace guide {

// The goals of the land, and what they have brought.
class GrindableGoalsView : public screens::Popup<GrindableGoalsView> {
public:
    explicit GrindableGoalsView(game::CorvaneContext& context);

private:
    void initEveryTime() override;
    void removeConnections() override;

    GoalCards cards_;
};

}  // namespace guide
