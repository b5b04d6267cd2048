/*
 * Gathers a player's score for the board that is on, sends it when a level ends, and shows the
 * popups for the running and the ended board. `count` adds to `score_` and `levelEnded` sends it;
 * both look up the active board anew from the content and the server clock. Replies about a board
 * pass through `take`, which builds a `Board`, and as a rule through `ask`, which fills in names,
 * before a popup opens. An ended board is paid first and then stored under `unseenResult`, so its
 * popup can still come after a restart.
 */
#include "social/leaderboard_model.h"

#include <algorithm>

#include "analytics/in_game_bi_tracking.h"
#include "base/numbers.h"
#include "base/text.h"
#include "base/time_window.h"
#include "commands/player_loader.h"
#include "content/meta_data.h"
#include "content/rows/platform_rows.h"
#include "content/scalar_util.h"
#include "frame/awaited.h"
#include "frame/timer_util.h"
#include "game/corvane_context.h"
#include "map/hud_view.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "map/worlds.h"
#include "screens/popup_controller.h"
#include "screens/popup_system_feedback.h"
#include "screens/view_master.h"
#include "shell/inative_shell.h"
#include "social/isocial_networks.h"
#include "social/popup_leaderboard.h"
#include "social/popup_leaderboard_fb.h"
#include "social/popup_leaderboard_looser.h"
#include "social/popup_leaderboard_winner.h"
#include "social/social_screens.h"
#include "social/soma/soma_user.h"

namespace social {
namespace {

constexpr std::size_t winners = 10;
constexpr const char* unseenResult = "leaderboard_result";  // how a board has ended, until its popup has shown
const auto nobodyMinds = [](const base::Value&) { return false; };

// A board comes back again and again.
std::optional<base::TimeWindow> windowOf(const content::LeaderboardVO& board, std::int64_t now) {
    // The window depends on `now` as well as on the row, so the same board has another end when it
    // comes back. The result is empty when the dates give no window, and callers must expect that.
    return base::TimeWindow::parse(base::presentWindow(board.startDateTime + "-" + board.endDateTime, now));
}

}  // namespace

// Rank 1 reads `reward[0]`. A rank below 1 or beyond the list gives no prizes, so `pay` may pass
// the 0 of somebody who isn't among the winners. Empty pieces go before the cut to three, so that
// they don't take a prize's place.
std::vector<std::string> LeaderboardModel::Board::prizes(int rank) const {
    if (!row || rank < 1 || rank > static_cast<int>(row->reward.size())) return {};
    std::vector<std::string> all = base::split(row->reward[static_cast<std::size_t>(rank) - 1], "|");
    std::erase(all, "");
    if (all.size() > 3) all.resize(3);
    return all;
}

void LeaderboardModel::connect() {
    context_.hudView->lead("btn_leaderboard", {.tap = base::on<&LeaderboardModel::showLeaderboardPopup>(this),
                                               .open = [this] { return isOnMap(); },
                                               .text = [this] { return timeLeft(); }});
    auto& popups = context_.room<screens::PopupController>().popups;
    popups["PopupLeaderboard"] = {"popup_leaderboard", [this](const base::Value&) { showLeaderboardWinnerLooserPopup(); }};
}

std::int64_t LeaderboardModel::endOf(const content::LeaderboardVO& board) const {
    const auto window = windowOf(board, context_.serverClock->curServerTimeMS());
    return window ? window->end : 0;
}

// Player and end together tell whose score `score_` holds: another account differs in the first,
// the next run of the same board in the second.
LeaderboardModel::ScoreOwner LeaderboardModel::ownerOn(const content::LeaderboardVO& board) const {
    return {context_.systemContext.playerId, endOf(board)};
}

// Who takes part sees it everywhere. At home it invites the others, too, but for a computer, which knows nobody.
bool LeaderboardModel::isOnMap() const {
    const bool mayJoin = context_.worlds->isNormalWorld() && context_.room<SocialScreens>().hasNetworks();
    return (takesPart() || mayJoin) && activeLeaderboard();
}

std::string LeaderboardModel::timeLeft() const {
    const content::LeaderboardVO* const board = activeLeaderboard();
    return board ? frame::TimerUtil::calculateRemainingTimeDayOrHMS(context_.systemContext, endOf(*board)) : "";
}

// Null unless boards are enabled, the level constant is filled in and the player has reached it:
// with a level of 12, a highest level of 11 gives null and 12 goes on to the search. Where windows
// overlap, the first row wins.
const content::LeaderboardVO* LeaderboardModel::activeLeaderboard() const {
    const content::MetaData& metaData = *context_.metaData;
    constexpr const char* level = "c_leaderboard_unlock_level";
    if (!metaData.getConstantsBoolean("c_leaderboard_enabled") || metaData.getConstantsString(level).empty() ||
        metaData.getConstantsNumber(level) > context_.mapLocations->highestLevel())
        return nullptr;
    const std::int64_t now = context_.serverClock->curServerTimeMS();
    for (const auto* board : metaData.all<content::LeaderboardVO>())
        if (const auto window = windowOf(*board, now); window && window->contains(now)) return board;
    return nullptr;
}

// Off the web, this hangs on the Facebook login, which can change while the game runs. Hence it is
// asked at each use and not kept.
bool LeaderboardModel::takesPart() const { return context_.webVersion || context_.nativeShell->social->isFacebookLoggedIn(); }

// Type and param must match the board's. `subParams` lists what the deed may count as: the board's
// own must be among them, but an empty list matches whatever the board has.
void LeaderboardModel::count(std::string_view type, std::string_view param, std::initializer_list<std::string_view> subParams, int points) {
    const content::LeaderboardVO* const board = takesPart() ? activeLeaderboard() : nullptr;
    if (!board || board->type != type || board->param != param ||
        (subParams.size() > 0 && std::ranges::count(subParams, board->subParam) == 0))
        return;
    const ScoreOwner owner = ownerOn(*board);
    // The new owner is stored in any case, and a change of owner clears the score before the
    // points are added. With 7 left from the last run, the first point of a new one gives 1, not
    // 8.
    if (std::exchange(scoreOwner_, owner) != owner) score_ = 0;
    score_ += points;
}

void LeaderboardModel::levelEnded(bool won) {
    const content::LeaderboardVO* const board = activeLeaderboard();
    // A score that was gathered for another player or another run must not go to this board. It
    // stays where it is until `count` finds the new owner and clears it.
    if (!board || !takesPart() || ownerOn(*board) != scoreOwner_) return;
    // Emptied before the question whether to send, so a lost level drops its points where success
    // is required. With a score of 5, losing sends nothing on such a board and 5 on another;
    // `score_` is 0 after both.
    const int score = std::exchange(score_, 0);
    if (won || !board->islevelSuccessRequired) context_.playerLoader->leaderboardCommands.addPlayerScoreCommand(board->uid, score);
}

void LeaderboardModel::feastLost() {
    const content::LeaderboardVO* const board = activeLeaderboard();
    // Where success isn't required, the points stay and go out with the next `levelEnded`.
    if (board && board->islevelSuccessRequired) score_ = 0;
}

// The board that is on

void LeaderboardModel::showLeaderboardPopup() {
    const content::LeaderboardVO* const row = activeLeaderboard();
    if (!row || asking_) return;
    analytics::InGameBITracking analytics(context_.systemContext);
    if (!takesPart()) {
        analytics.trackGameActionMoneyEvents("fb login pop up", "modal_shown", "leaderboard");
        return context_.mapEvents->addMapShownCallback([this] { PopupLeaderboardFB::show(context_); });
    }
    analytics.trackGameActionMoneyEvents("leaderboard", "hud_icon_click", "hud_icon_click");
    // Further taps do nothing until an answer, a failure, the time limit or the player's leaving
    // clears this.
    asking_ = true;
    spinner_.show(context_, {.leave = [this] {
                      asking_ = false;
                      spinner_.hide();
                  }});
    // Success and failure both end here, and `asking_` lets the first through and turns away what
    // follows. A `Board` without a row stands for failure and brings the problem message.
    const auto show = [this](const Board& board) {
        if (!std::exchange(asking_, false)) return;  // nobody waits for it any more
        spinner_.hide();
        if (board.row) return PopupLeaderboard::show(context_, board);
        screens::PopupSystemFeedback::show(context_, "s_lb_problem");
    };
    const frame::Awaited<Board> answer(*context_.platform->timers, assets::SpinnerHold::usualLimit, base::guarded(this, show), Board());
    const auto failed = base::guarded(this, [this, answer](const base::Value& reply) {
        context_.log->info("Failure : " + base::writeJson(reply), this);
        answer({});
        return false;
    });
    // The own score must be on the board before `ask`, which hands on a copy of what it was given.
    const auto ownScoreCame = [this, answer](Board board, const base::Value& own) {
        board.ownScore = own["result"].text();
        ask(board, answer);
    };
    const auto playersCame = [this, row, answer, failed, ownScoreCame](const base::Value& entry) {
        const Board board = take(*row, entry["result"]);
        // With nobody on the board yet, there are no names to ask for, and the popup opens at once
        // with the own score at its "0".
        if (board.players.empty()) return answer(board);
        context_.playerLoader->leaderboardCommands.getLeaderboardScore(
            row->uid, base::guarded(this, [ownScoreCame, board](const base::Value& own) { ownScoreCame(board, own); }), failed);
    };
    // Three requests follow one another from here: the players, the own score, the names.
    context_.playerLoader->leaderboardCommands.getTopRankedPlayer(row->uid, base::guarded(this, playersCame), failed);
}

LeaderboardModel::Board LeaderboardModel::take(const content::LeaderboardVO& row, const base::Value& entries) const {
    Board board{.row = std::make_shared<content::LeaderboardVO>(row), .playerId = context_.systemContext.playerId};
    const base::NumberFormatter& numbers = context_.viewMaster->getNumberFormatter();
    for (const base::Value& entry : entries.items())
        board.players.push_back(
            {entry["_id"].text(), entry["_name"].text(), entry["rank"].toInt(), numbers.number(entry["value"].number())});
    // Only the first ten are searched, or fewer if the list is shorter. A player who comes twelfth
    // in a list of fifteen keeps `ownRank` 0, and so counts as not having won.
    const auto end = board.players.begin() + static_cast<std::ptrdiff_t>(std::min(winners, board.players.size()));
    const auto own = std::find_if(board.players.begin(), end, [&](const Player& player) { return player.id == board.playerId; });
    if (own != end) board.ownRank = own->rank;
    return board;
}

// Names, as the network knows them. Whom it doesn't know keeps the one that the server has told.
void LeaderboardModel::ask(const Board& board, base::Callback<void(const Board&)> ready) {
    std::vector<std::string> ids;
    for (const Player& player : board.players) ids.push_back(player.id);
    // The board is captured by value, since the caller's may be gone when the users arrive. Names
    // are matched by Facebook id.
    context_.nativeShell->social->getUsersByIDs(ids, base::guarded(this, [board, ready = std::move(ready)](const SOMAUsers& users) {
                                                    Board named = board;
                                                    for (Player& player : named.players)
                                                        for (const auto& user : users)
                                                            if (user->getID(SOMASocialNetwork::FACEBOOK) == player.id)
                                                                player.name = getPreferredName(*user);
                                                    ready(named);
                                                }));
}

// The board that has ended

void LeaderboardModel::showLeaderboardWinnerLooserPopup() {
    if (!takesPart())  // yet: a phone logs in while the map opens
        return context_.dispatcher->once("social_friends_changed", base::on<&LeaderboardModel::showLeaderboardWinnerLooserPopup>(this));
    // A stored result has been paid already, as `lastBoardCame` stores it after `pay`. It is only
    // shown here, and the server isn't asked.
    if (const std::string before = context_.scalarUtil->getString(unseenResult); !before.empty())
        return showResult(base::parseJson(before));
    context_.playerLoader->leaderboardCommands.getLastParticipatedLeaderboard(
        base::guarded(this, [this](const base::Value& entry) { lastBoardCame(entry["result"].text()); }), nobodyMinds);
}

// Once the answer is there, the prize is the player's, and the server doesn't tell of this board again: all in one turn. The game may
// end before that, and asks anew at the next start; or before the popup, which comes then.
void LeaderboardModel::lastBoardCame(const std::string& uid) {
    const auto* const row = context_.metaData->find<content::LeaderboardVO>(uid);
    if (!row) return;
    const auto winnersCame = [this, row](const base::Value& entry) {
        const Board board = take(*row, entry["result"]);
        // An empty list pays nothing and leaves the server untold, so the board can still be asked
        // for at the next start.
        if (board.players.empty()) return;
        // The raw entries are kept rather than the `Board`, so `showResult` takes the same path
        // whether the result is fresh or read back from storage.
        const base::Value result = base::Value::record({{"board", row->uid}, {"entries", entry["result"]}});
        pay(board);
        context_.playerLoader->leaderboardCommands.distributeReward({}, nobodyMinds);
        context_.scalarUtil->setString(unseenResult, base::writeJson(result), true);
        showResult(result);
    };
    context_.playerLoader->leaderboardCommands.getLeaderboardWinnerList(uid, base::guarded(this, winnersCame), nobodyMinds);
}

void LeaderboardModel::showResult(const base::Value& result) {
    const auto* const row = context_.metaData->find<content::LeaderboardVO>(result["board"].text());
    // The content no longer has this board. Its result must be cleared, or it would be found at
    // each start and keep the next ended board from being asked for.
    if (!row) return context_.scalarUtil->setString(unseenResult, "", true);
    const auto show = [this](const Board& board) {
        // The stored result is cleared only when the map is there and the popup opens. The
        // callback captures the context and the board, not this model.
        context_.mapEvents->addMapShownCallback([&context = context_, board] {
            context.scalarUtil->setString(unseenResult, "", true);
            board.ownRank > 0 ? PopupLeaderboardWinner::show(context, board) : PopupLeaderboardLooser::show(context, board);
        });
    };
    ask(take(*row, result["entries"]), base::guarded(this, show));
}

// With `ownRank` 0 the list is empty, and no event is tracked. Otherwise the prizes are credited
// in one call and tracked one by one.
void LeaderboardModel::pay(const Board& board) const {
    const std::vector<std::string> prizes = board.prizes(board.ownRank);
    context_.scalarUtil->rewardScalars(prizes);
    for (const std::string& prize : prizes) {
        const content::Scalar item = content::ScalarUtil::splitScalarString(prize);
        constexpr std::string_view currencies[] = {"ps_softCash", "ps_hardCash", "ps_supplies", "ps_star_tokens"};
        // One of the four currencies is tracked as currency, with an empty subtype; another item
        // has its uid as subtype and an empty currency. So "500*ps_softCash" is reported with the
        // currency "ps_softCash".
        const bool isCurrency = std::ranges::count(currencies, std::string_view(item.uid)) > 0;
        analytics::InGameBITracking(context_.systemContext)
            .trackGameActionMoneyEvents(
                board.row->uid, "", "leaderboard_reward", "money",
                {.subtype = isCurrency ? "" : item.uid, .currency = isCurrency ? item.uid : "", .amount = base::toInt32(item.amount)});
    }
}

}  // namespace social
