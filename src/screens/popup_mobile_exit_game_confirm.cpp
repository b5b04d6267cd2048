#include "screens/popup_mobile_exit_game_confirm.h"

#include "shell/inative_shell.h"

namespace screens {

PopupMobileExitGameConfirm::PopupMobileExitGameConfirm(game::CorvaneContext& context) : Popup(context, {.id = "popup_system_quitAndroid"}) {
    buttons_ = {
        {"btn_close", [this] { keepPlaying(); }},
        {"s_android_exit_button", [this] { keepPlaying(); }},
        {"s_android_exit_button_quit", [this] { quit(); }},
    };
}

void PopupMobileExitGameConfirm::keepPlaying() {
    context_.addClue("s_android_exit_button");
    slideOutThenClose();
    context_.viewMaster->hideScrim();  // the map is light again at once
}

void PopupMobileExitGameConfirm::quit() {
    slideOutThenClose();
    context_.nativeShell->exitGame();
}

}  // namespace screens
