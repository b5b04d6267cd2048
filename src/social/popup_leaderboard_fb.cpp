#include "social/popup_leaderboard_fb.h"

#include "analytics/in_game_bi_tracking.h"

namespace social {

PopupLeaderboardFB::PopupLeaderboardFB(game::CorvaneContext& context) : Popup(context, {.id = "popup_leaderboard_f_connect"}) {
    buttons_ = {{"btn_close",
                 [this] {
                     log("fb login closed", "modal_closed");
                     slideOutThenClose();
                 }},
                {"btn_fb", [this] {
                     log("login clicked", "modal_shown");
                     context_.addClue("btn_fb_click");
                     slideOutThenClose([bus = context_.dispatcher] { bus->dispatchKeyEvent("login.facebook"); });
                 }}};
}

void PopupLeaderboardFB::initEveryTime() {
    setTextField("txt_lb_dec", context_.metaData->getConstantsString("c_lb_fb_connect_desc"));
    setTextField("txt_label", context_.metaData->getConstantsString("c_lb_fb_connect"));
}

void PopupLeaderboardFB::log(const char* context, const char* action) const {
    analytics::InGameBITracking(context_.systemContext).trackGameActionMoneyEvents(context, action, "leaderboard");
}

}  // namespace social
