#include "screens/shell_link.h"

#include "clips/control_harness.h"
#include "clips/find_child.h"
#include "frame/sound_control.h"
#include "guide/tutorial_controller.h"
#include "map/hud_view.h"
#include "map/map_event_handler.h"
#include "screens/popup_mobile_exit_game_confirm.h"
#include "screens/popup_mobile_settings.h"
#include "screens/popup_notice.h"
#include "screens/popup_refresh_game.h"
#include "screens/popup_system_feedback.h"
#include "screens/sound_switches.h"
#include "shell/inative_shell.h"
#include "social/social_screens.h"
#include "store/popup_bank.h"

namespace screens {
namespace {

bool askToLeave(game::CorvaneContext& context) {
    const ViewMaster& views = *context.viewMaster;
    const bool mapRests = views.isViewShowing("mapView", true) && views.scrimStack().empty() && views.game.canClickMap() &&
                          context.spinnerLayer->childCount() == 0 && !context.nativeShell->game.isTutorialShowing();
    if (mapRests && context.hudView && context.hudView->foldMenus()) return true;
    if (context.webVersion) return false;  // a page is left with its browser
    if (mapRests) PopupMobileExitGameConfirm::show(context);
    return mapRests;
}

void returnedToMap(game::CorvaneContext& context) {
    // On a computer people have only looked at another window.
    if (context.platform->device.name != "desktop") PopupMobileSettings::getInstance(context).closePopup();
    context.room<social::SocialScreens>().showMessageCenterOncePerDay();
}

void muteMusic(const game::CorvaneContext& context, bool mute) {
    context.systemContext.musicMuted = mute;
    const bool isOnMap = context.viewMaster->isViewShowing("mapView");
    if (mute)
        context.audio->stopStreamingMusic();
    else if (isOnMap || context.nativeShell->game.isLevelPlaying())  // the fanfare of a level stands alone
        context.audio->streamMusic(isOnMap ? "music_maploop" : "music_kitchenloop");
    context.dispatcher->dispatchKeyEvent(soundSwitched);
}

void muteSounds(const game::CorvaneContext& context, bool mute) {
    context.systemContext.soundsMuted = mute;
    context.dispatcher->dispatchKeyEvent(soundSwitched);
}

}  // namespace

void connectShell(game::CorvaneContext& context) {
    shell::INativeShell& shell = *context.nativeShell;
    using ::shell::BackKey;
    shell.backKey[BackKey::refreshPopup] = [&context] {
        PopupRefreshGame& popup = PopupRefreshGame::getInstance(context);
        return popup.isOpen() && (popup.selectItem("s_refresh_game_button"), true);
    };
    shell.backKey[BackKey::forcedUpdate] = [&context] { return PopupNotice::getInstance(context).isForcedUpdate(); };
    shell.backKey[BackKey::popup] = [&context] { return context.viewMaster->onBackButtonHandler(); };
    shell.backKey[BackKey::map] = [&context] { return askToLeave(context); };
    shell.game.returnedToMap = [&context] { returnedToMap(context); };
    shell.game.showBank = [&context](std::string_view tab, std::string_view caller) { store::PopupBank::show(context, tab, caller); };
    shell.game.muteMusic = [&context](bool mute) { muteMusic(context, mute); };
    shell.game.muteSounds = [&context](bool mute) { muteSounds(context, mute); };
}

void goOn(const game::CorvaneContext& context) {
    const auto& popups = context.viewMaster->popupInstances();
    const stage::Container* button = context.tutorials->nextButton();
    if (!button && !popups.empty() && popups.back()->isVisible())
        button = clips::FindChild::byName<stage::Container>(popups.back()->control().nextButton,
                                                            context.systemContext.viewHarness->topLayer.get());
    stage::Stage& stage = *context.stage;
    const auto field = std::dynamic_pointer_cast<stage::TextField>(stage.focus());
    if (!button || stage.pointerDown() || (field && field->input)) return;
    const stage::Rect box = button->bounds(stage);
    const stage::Point middle{box.x + box.width / 2, box.y + box.height / 2}, pointer = stage.pointer();
    const auto met = stage.objectAt(middle);
    if (!met || !button->contains(*met)) return;
    stage.tap(middle);
    if (!stage.fingers) stage.pointerMoved(pointer);
}

}  // namespace screens
