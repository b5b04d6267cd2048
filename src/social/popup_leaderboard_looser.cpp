#include "social/popup_leaderboard_looser.h"

#include "assets/ui_factory.h"
#include "content/rows/platform_rows.h"

namespace social {

PopupLeaderboardLooser::PopupLeaderboardLooser(game::CorvaneContext& context) : Popup(context, {.id = "popup_leaderboard_fail"}) {
    buttons_ = {{"btn_close"}, {"btn_ok"}};
    setNextButton("btn_ok");
}

void PopupLeaderboardLooser::show(game::CorvaneContext& context, const LeaderboardModel::Board& board) {
    PopupLeaderboardLooser& popup = getInstance(context);
    if (popup.isOpen()) return;
    popup.board_ = board;
    popup.open();
}

void PopupLeaderboardLooser::initEveryTime() {
    setTextField("s_title", board_.row->lossTitle);
    setTextField("s_subtitle", board_.row->description);
    setTextField("s_title_below", board_.row->goodLuck);
    setTextField("btn_ok", "s_ok");
    auto* const own = clips::FindChild::byName<stage::Container>("component_lb_current_player_fail", clip());
    if (own) own->visible = false;
    screens::ScrollList::Rows rows;
    for (const LeaderboardModel::Player& player : board_.players) {
        if (own && player.id == board_.playerId) {
            own->visible = true;
            fill(*own, player);
        }
        const auto row = context_.uiFactory->getNewMovieClip("component_lb_player_fail");
        fill(*row, player);
        rows.push_back(row);
    }
    stage::DisplayObject* const area = clips::FindChild::byName("lb_player_fail", clip());  // has room for one of them
    if (area) area->setHeight(220);
    list_.show(context_, area, rows, {.spacing = 12, .padding = {.left = -35, .bottom = 50}, .hasBar = !context_.mobileVersion});
}

void PopupLeaderboardLooser::fill(stage::Container& place, const LeaderboardModel::Player& player) const {
    setTextField("txt_player_rank", std::to_string(player.rank), &place);
    setTextField("txt_player_name", player.name, &place);
    setTextField("txt_player_score", player.score, &place);
}

}  // namespace social
