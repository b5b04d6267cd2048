#include "guide/grindable_goals_view.h"

#include "map/worlds.h"

namespace guide {

GrindableGoalsView::GrindableGoalsView(game::CorvaneContext& context)
    : Popup(context, {.id = "popup_land_grindable_goals"}), cards_(*this) {
    buttons_ = {{"btn_close"}};
}

void GrindableGoalsView::initEveryTime() {
    newButtonEffects();
    if (context_.worlds->isNormalWorld()) cards_.show(clip_);
}

void GrindableGoalsView::removeConnections() { cards_.leave(); }

}  // namespace guide
