#include "levels/popup_game_quit.h"

#include "kitchen/kitchen_controller.h"
#include "kitchen/rules/level_records.h"
#include "levels/popup_pause.h"
#include "levels/special_land_model.h"
#include "map/worlds.h"
#include "social/leaderboard_model.h"

namespace levels {

PopupGameQuit::PopupGameQuit(game::CorvaneContext& context)
    : Popup(context, {.id = "quitGamePopup", .clip = "popup_quit_confirmation", .costs = {"s_pause_quit_to_map_yes"}}) {
    buttons_ = {
        {"btn_close", {}, {}, "PGQ.no"},
        {"s_pause_quit_to_map_no", {}, {}, "PGQ.no"},
        {"s_pause_quit_to_map_yes", [this] { quit(); }, {}, "PGQ.yes"},
    };
}

void PopupGameQuit::initEveryTime() {
    setTextField("s_quit_level_desc", context_.worlds->isSpecialWorld() ? "s_special_land_quit_level_desc" : "s_quit_level_desc");
    setNextButton("s_pause_quit_to_map_no");
}

// Both popups go with the kitchen, as soon as the map is there.
void PopupGameQuit::quit() {
    kitchen::KitchenController& controller = *context_.kitchenController;
    if (!controller.playing()) return;
    const kitchen::Kitchen& left = *controller.kitchen();
    const analytics::LevelResult result = kitchen::resultOf(left);
    social::LeaderboardModel& boards = context_.room<social::LeaderboardModel>();
    if (context_.worlds->isSpecialWorld()) {
        controller.feasts->logQuit(left.levelRow, result.score);
        boards.feastLost();
    } else {
        analytics::ZestBIEvents(context_.systemContext).logQuitLevel(left.levelRow.uid, result);
        boards.levelEnded(false);
    }
    kitchen::tellPage(left, "level_complete_quit");
    PopupPause::getInstance(context_).letGo();
    controller.quitToMap();
}

}  // namespace levels
