#include "newspaper/newspaper_panel_grindable_goal.h"

#include "clips/find_child.h"

namespace newspaper {

void NewspaperPanelGrindableGoal::initEveryTime() {
    if (auto* const goals = clips::FindChild::byName<stage::Clip>("goals", clip()))
        cards_.show(std::static_pointer_cast<stage::Clip>(goals->shared()));
    setTextField("txt_tab_label", "s_grindable_goals");
}

}  // namespace newspaper
