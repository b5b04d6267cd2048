#include "newspaper/newspaper_panel_grindable_goal.h"

#include "assets/asset_loader.h"
#include "clips/find_child.h"

namespace newspaper {

void NewspaperPanelGrindableGoal::initEveryTime() {
    auto* const part = clips::FindChild::byName<stage::Clip>("goals", clip());
    if (!part) return;
    const auto goals = std::static_pointer_cast<stage::Clip>(part->shared());
    cards_.show(goals);
    // Where the paper is open already, the pictures of the cards may still be on their way.
    goals->visible = false;
    context_.systemContext.assetLoader->prepare(*goals, base::whenAllLetGo([goals] { goals->visible = true; }));
    setTextField("txt_tab_label", "s_grindable_goals");
}

}  // namespace newspaper
