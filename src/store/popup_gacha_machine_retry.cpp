#include "store/popup_gacha_machine_retry.h"

#include "store/gacha_machine_controller.h"

namespace store {

PopupGachaMachineRetry::PopupGachaMachineRetry(game::CorvaneContext& context)
    : Popup(context, {.id = "PopupGachaMachineRetry", .clip = "popup_system_error", .slides = false}) {
    buttons_ = {{"s_refresh_game_button", [this] { beginAnew(); }, {}, "PRG.ok"}};
    setNextButton("s_refresh_game_button");
}

void PopupGachaMachineRetry::initEveryTime() {
    setTextField("s_refresh_game_title", "s_gacha_error_popup_title");
    setTextField("s_refresh_game_body", "s_gacha_error_popup_description");
    setTextField("s_refresh_game_button", "s_UA_button_yes");
}

void PopupGachaMachineRetry::beginAnew() {
    slideOutThenClose([this] {
        context_.room<GachaMachineController>().setShownErrorPopup(false);
        context_.systemContext.refreshApp();
    });
}

}  // namespace store
