// Where and how the bars of the map show.
#include "frame/find_child.h"
#include "frame/view_utils.h"
#include "game/corvane_context.h"
#include "screens/view_master.h"

namespace screens {

using frame::ViewUtils::showChild;

void ViewMaster::showTopHud(bool show, bool specialTokens, bool controls, double y) const {
    if (!topHud || !bottomHud) return;
    if (!show) {
        topHud->removeFromParent();
        bottomHud->removeFromParent();
        return;
    }
    topHud->y = y;
    context_.hudLayer->addChild(topHud);
    context_.hudLayer->addChild(bottomHud);
    repositionBottomHud();

    const bool mobile = context_.mobileVersion;
    for (const char* never : {"hud_btn_zoom_in", "hud_btn_zoom_out", "hud_settings_panel", "button_fullscreen_on", "button_fullscreen_off"})
        showChild(topHud.get(), never, false);
    showChild(topHud.get(), "hud_btn_energy", controls);
    showChild(topHud.get(), "hud_btn_spl_token", controls && specialTokens);
    if (!mobile) showChild(topHud.get(), "hud_btn_settings", controls);
    for (const char* button : {"chrome", "btn_goals", "btn_market"}) showChild(bottomHud.get(), button, controls);
    if (mobile) showChild(bottomHud.get(), "hud_btn_soma", controls && context_.systemContext.isPlayerAgeQualified());
}

void ViewMaster::repositionBottomHud() const {
    const auto* const corner = bottomHud ? frame::FindChild::byName("hud_map_bottomRight", bottomHud.get()) : nullptr;
    if (!corner) return;
    const stage::Point edge = context_.hudLayer->toLocal({context_.stage->stageWidth(), context_.stage->stageHeight()});
    bottomHud->x = 0;
    bottomHud->y = edge.y - corner->height();
}

}  // namespace screens
