#include "screens/popup_refresh_game.h"

#include "commands/player_loader.h"

namespace screens {

PopupRefreshGame::PopupRefreshGame(game::CorvaneContext& context)
    : Popup(context, {.id = "GameUpdateEventHandler", .clip = "popup_system_error", .important = true, .slides = false}) {
    buttons_ = {{"s_refresh_game_button", [this] { refresh(); }, {}, "PRG.ok"}};
    setNextButton("s_refresh_game_button");
}

void PopupRefreshGame::initEveryTime() {
    if (context_.playerLoader && context_.playerLoader->commands.playsElsewhere)
        setTextField("s_refresh_game_body", "s_refresh_game_elsewhere");
    context_.dispatcher->dispatchKeyEvent("refresh.popup.shown");  // who hears it pauses the game
}

void PopupRefreshGame::refresh() {
    if (context_.webVersion) return context_.systemContext.refreshApp();
    slideOutThenClose([this] { context_.systemContext.refreshApp(); });
}

}  // namespace screens
