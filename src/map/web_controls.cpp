#include "map/web_controls.h"

#include "game/corvane_context.h"
#include "map/hud_view.h"
#include "map/map_event_handler.h"
#include "map/map_panels.h"
#include "map/worlds.h"
#include "platform/full_screen.h"
#include "screens/sound_switches.h"

namespace map {

void leadWebControls(game::CorvaneContext& context) {
    HUDView& hud = *context.hudView;
    const auto leadArrow = [&](const char* button, int way) {
        hud.lead(button, {.tap = [&context, way] { context.mapPanels->panDirection(way); },
                          .open = [&context, way] { return context.worlds->isNormalWorld() && context.mapPanels->hasNeighbour(way); }});
    };
    leadArrow("btn_arrow_left", -1);
    leadArrow("btn_arrow_right", 1);

    hud.lead("ui_btn_newsletter", {.tap = [&context] { context.mapEvents->showBulletinBoard(); },
                                   .open = [&context] { return context.webVersion && context.mapEvents->knowsBoard(); }});

    const auto leadSwitch = [&](const char* whenOn, const char* whenOff, const std::function<void(bool)>& turn,
                                const std::function<bool()>& isOn) {
        hud.lead(whenOn, {.tap = [turn] { turn(false); }, .open = isOn, .leads = false});
        hud.lead(whenOff, {.tap = [turn] { turn(true); }, .open = [isOn] { return !isOn(); }, .leads = false});
    };
    frame::SystemContext& system = context.systemContext;
    leadSwitch(
        "button_sound_on", "button_sound_off", [&context](bool on) { screens::switchSounds(context, on); },
        [&context] { return screens::soundsAreOn(context); });
    leadSwitch(
        "button_music_on", "button_music_off", [&context](bool on) { screens::switchMusic(context, on); },
        [&context] { return screens::musicIsOn(context); });
    // Some browsers can't, and some pages forbid it to the game in their frame.
    if (platform::canFillScreen())
        leadSwitch(
            "button_fullscreen_on", "button_fullscreen_off", [&](bool on) { system.stage->setFullScreen(!on); },
            [&] { return !system.stage->fullScreen(); });
    const auto unfold = [&hud] {
        auto* const menu = hud.findChildHudTop("hud_settings_panel");
        if (!menu) return;
        menu->gotoAndStop(platform::canFillScreen() ? "all" : "sounds");
        menu->visible = !menu->visible;
    };
    hud.lead("btn_web_settings", {.tap = unfold, .leads = false});
}

}  // namespace map
