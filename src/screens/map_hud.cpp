// Where and how the bars of the map show.
#include "assets/ui_factory.h"
#include "clips/button_states.h"
#include "clips/find_child.h"
#include "clips/view_utils.h"
#include "game/corvane_context.h"
#include "platform/full_screen.h"
#include "screens/view_master.h"

namespace screens {

using clips::ViewUtils::showChild;

// Treats the two bars as a pair: with either one absent nothing happens. Hiding takes them off the
// layer; `controls` off leaves them there and hides their buttons instead.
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
    // The place depends on the current stage size, so it is worked out again at each showing.
    repositionBottomHud();

    const bool mobile = context_.mobileVersion;
    showFullScreenControls(controls);
    for (const char* never : {"hud_btn_zoom_in", "hud_btn_zoom_out", "hud_settings_panel"}) showChild(topHud.get(), never, false);
    showChild(topHud.get(), "hud_btn_energy", controls);
    showChild(topHud.get(), "hud_btn_spl_token", controls && specialTokens);
    if (!mobile) showChild(topHud.get(), "hud_btn_settings", controls);
    // This goes through all of `chrome` before the single buttons, so that their own conditions
    // have the last word should they lie in it.
    showChildrenRecursive(controls, clips::FindChild::byName("chrome", bottomHud.get()));
    for (const char* button : {"btn_goals", "btn_market"}) showChild(bottomHud.get(), button, controls);
    if (mobile) showChild(bottomHud.get(), "hud_btn_soma", controls && context_.systemContext.isPlayerAgeQualified());
}

void ViewMaster::repositionBottomHud() const {
    const auto* const corner = bottomHud ? clips::FindChild::byName("hud_map_bottomRight", bottomHud.get()) : nullptr;
    if (!corner) return;
    // The lower right corner of the stage in units of the layer, since `y` is set in these. With
    // the edge at 800 and a corner 120 high, the bar goes to 680.
    const stage::Point edge = context_.hudLayer->toLocal({context_.stage->stageWidth(), context_.stage->stageHeight()});
    bottomHud->x = 0;
    bottomHud->y = edge.y - corner->height();
}

void ViewMaster::showFullScreenControls(bool show) const {
    // Where the screen can't be filled both buttons are hidden; otherwise exactly one shows, the
    // one for the change that is possible now.
    show = show && platform::canFillScreen();
    showChild(topHud.get(), "button_fullscreen_on", show && !context_.stage->fullScreen());
    showChild(topHud.get(), "button_fullscreen_off", show && context_.stage->fullScreen());
}

// Null means that there is no such clip. After hiding, the clip is still returned, though it is
// off the layer.
std::shared_ptr<stage::Clip> ViewMaster::showPracticeHud(bool show, double y) const {
    const auto hud = context_.uiFactory->getMovieClip("popup_kitchen_practiceOverlay");
    if (!hud) return nullptr;
    if (!show) {
        context_.hudLayer->removeChild(*hud);
        return hud;
    }
    hud->y = y;
    context_.hudLayer->addChild(hud);
    convertTextFields(hud.get());
    auto* const quit = clips::FindChild::byName<stage::Clip>("s_practice_mode_button_quit", hud.get());
    if (!quit) return hud;
    quit->visible = !context_.mobileVersion;  // there the back key leaves
    quit->buttonMode = true;
    quit->mouseChildren = false;
    clips::showState(quit, clips::ButtonState::up);
    return hud;
}

}  // namespace screens
