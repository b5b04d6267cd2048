#pragma once
#include "guide/goal_cards.h"
#include "screens/ui_tab_window_base.h"

namespace newspaper {

// The goals of the land. Whoever reads of them collects what they have brought.
class NewspaperPanelGrindableGoal : public screens::UITabWindowBase {
public:
    explicit NewspaperPanelGrindableGoal(screens::ClipEventHandler& paper) : UITabWindowBase(paper), cards_(paper) {}

private:
    void initEveryTime() override;
    void removeConnections() override { cards_.leave(); }

    guide::GoalCards cards_;
};

}  // namespace newspaper
