#include "screens/popup_mobile_exit_game_confirm.h"

#include "assets/asset_groups.h"

namespace screens {

PopupMobileExitGameConfirm::PopupMobileExitGameConfirm(game::CorvaneContext& context) : Popup(context, {.id = "popup_system_quitAndroid"}) {
    buttons_ = {
        {"btn_close", [this] { keepPlaying(); }, {}, "s_android_exit_button"},
        {"s_android_exit_button", [this] { keepPlaying(); }, {}, "s_android_exit_button"},
        {"s_android_exit_button_quit", [this] { quit(); }},
    };
}

void PopupMobileExitGameConfirm::keepPlaying() {
    slideOutThenClose();
    context_.viewMaster->hideScrim();  // the map is light again at once
}

void PopupMobileExitGameConfirm::quit() {
    slideOutThenClose();
    spinner_ = context_.systemContext.assetGroups->showSpinner();
    context_.nativeShell->exitGame();
}

}  // namespace screens
