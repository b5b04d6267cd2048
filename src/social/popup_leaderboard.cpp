#include "social/popup_leaderboard.h"

#include "assets/ui_factory.h"
#include "content/rows/platform_rows.h"
#include "social/portrait.h"

namespace social {
namespace {

constexpr std::size_t listed = 10;

}  // namespace

PopupLeaderboard::PopupLeaderboard(game::CorvaneContext& context) : Popup(context, {.id = "popup_leaderboard"}) {
    buttons_ = {{"btn_close"}};
}

void PopupLeaderboard::show(game::CorvaneContext& context, const LeaderboardModel::Board& board) {
    PopupLeaderboard& popup = getInstance(context);
    if (popup.isOpen()) return;
    popup.board_ = board;
    popup.open();
}

void PopupLeaderboard::initEveryTime() {
    setTextField("txt_lb_title", board_.row->title);
    setTextField("txt_lb_name", board_.row->name);
    setTextField("txt_lb_description", board_.row->description);
    setTextField("s_rewards", "s_lb_rewards");
    setTextField("txt_dot", "s_lb_own_place");
    showOwnScore();

    const auto own = std::ranges::find(board_.players, board_.playerId, &LeaderboardModel::Player::id);
    const auto showPart = [&](const char* name, bool shown) {
        if (stage::DisplayObject* const part = clips::FindChild::byName(name, clip())) part->visible = shown;
    };
    const bool takesPart = own != board_.players.end();
    showPart("txt_lb_empty", board_.players.empty());
    for (const char* const part : {"lb_current_player", "txt_dot"}) showPart(part, takesPart);
    setFrame("lb_ground", takesPart ? "short" : "long");
    if (takesPart) fillPlayer(*clips::FindChild::byName<stage::Container>("lb_current_player", clip()), *own);

    screens::ScrollList::Rows players, prizes;
    for (std::size_t i = 0; i < std::min(listed, board_.players.size()); ++i) {
        const auto row = context_.uiFactory->getNewMovieClip("component_lb_player");
        fillPlayer(*row, board_.players[i]);
        players.push_back(row);
    }
    for (std::size_t rank = 1; rank <= board_.row->reward.size(); ++rank) prizes.push_back(makePrizes(static_cast<int>(rank)));
    const bool hasBar = !context_.mobileVersion;  // a finger swipes
    constexpr double barInside = -28;             // the rows make room for it
    if (hasBar) {
        for (const auto& row : players) row->scaleX = row->scaleY = 0.93;
        for (const auto& row : prizes) row->scaleX = row->scaleY = 0.9;
    }
    players_.show(context_, listArea("lb_player", takesPart ? 230 : 312), players,
                  {.spacing = 12, .padding = {.left = 64, .bottom = 50}, .hasBar = hasBar, .bar = {.offsetRight = barInside}});
    prizes_.show(context_, listArea("lb_rewards", 420), prizes,
                 {.padding = {.bottom = 50}, .hasBar = hasBar, .bar = {.offsetRight = barInside}});
}

// Its digits stand far apart, like those of a counter.
void PopupLeaderboard::showOwnScore() const {
    auto* const field = clips::FindChild::byName<stage::TextField>("txt_lb_score", clip());
    if (!field) return;
    stage::TextFormat format = field->defaultFormat();
    format.letterSpacing = 59;
    field->setDefaultFormat(format);
    field->setText(board_.ownScore);
}

// The drawing has room for one row, where the list begins.
stage::DisplayObject* PopupLeaderboard::listArea(const char* row, double height) const {
    stage::DisplayObject* const area = clips::FindChild::byName(row, clip());
    if (area) area->setHeight(height);
    return area;
}

void PopupLeaderboard::removeConnections() {
    players_.clear();
    prizes_.clear();
}

void PopupLeaderboard::fillPlayer(stage::Container& place, const LeaderboardModel::Player& player) {
    setTextField("txt_player_rank", std::to_string(player.rank), &place);
    setTextField("txt_player_name", player.name, &place);
    setTextField("txt_player_score", player.score, &place);
    showPortrait(context_, player.id, fetchImgCont(&place), true);
}

std::shared_ptr<stage::Clip> PopupLeaderboard::makePrizes(int rank) const {
    const auto row = context_.uiFactory->getNewMovieClip("component_lb_rewards");
    setTextField("txt_reward", std::to_string(rank), row.get());
    const std::vector<std::string> prizes = board_.prizes(rank);
    const std::vector<stage::Clip*> places = clips::FindChild::numbered("lvl_reward", row.get());
    for (std::size_t i = 0; i < places.size(); ++i) {
        places[i]->visible = i < prizes.size();
        if (i >= prizes.size()) continue;
        const content::Scalar prize = content::ScalarUtil::splitScalarString(prizes[i]);
        setTextField("txt_amount", formatted(prize.amount), places[i]);
        setIcon("img_container", context_.scalarUtil->getImageForScalar(prize.uid), places[i]);
    }
    return row;
}

}  // namespace social
