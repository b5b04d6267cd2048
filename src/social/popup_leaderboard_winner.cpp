#include "social/popup_leaderboard_winner.h"

#include "content/rows/platform_rows.h"
#include "map/map_event_handler.h"
#include "social/popup_leaderboard_looser.h"

namespace social {

PopupLeaderboardWinner::PopupLeaderboardWinner(game::CorvaneContext& context) : Popup(context, {.id = "popup_leaderboard_winner"}) {
    buttons_ = {{"btn_close", [this] { claim(); }}, {"btn_claim", [this] { claim(); }}};
}

void PopupLeaderboardWinner::show(game::CorvaneContext& context, const LeaderboardModel::Board& board) {
    PopupLeaderboardWinner& popup = getInstance(context);
    if (popup.isOpen()) return;
    popup.board_ = board;
    popup.open();
}

void PopupLeaderboardWinner::initEveryTime() {
    setTextField("txt_title_label", board_.row->title);
    setTextField("txt_lb_dec", board_.row->description);
    setTextField("btn_claim", "s_ok");
    const std::vector<std::string> prizes = board_.prizes(board_.ownRank);
    const std::vector<stage::Clip*> places = clips::FindChild::numbered("item_win_", clip());
    for (stage::Clip* const place : places) place->visible = false;
    const std::size_t first = prizes.size() == 1 ? 1 : 0;  // a single one stands in the middle
    for (std::size_t i = 0; i < prizes.size() && first + i < places.size(); ++i) {
        stage::Clip& place = *places[first + i];
        place.visible = true;
        const content::Scalar prize = content::ScalarUtil::splitScalarString(prizes[i]);
        setTextField("txt_qty", formatted(prize.amount), &place);
        setTextField("s_new_payer_deal_desc", "", &place);
        setIcon("img_container", context_.scalarUtil->getImageForScalar(prize.uid), &place);
    }
    setNextButton("btn_claim");
}

void PopupLeaderboardWinner::claim() {
    context_.mapEvents->addMapShownCallback([&context = context_, board = board_] { PopupLeaderboardLooser::show(context, board); });
    slideOutThenClose();
}

}  // namespace social
