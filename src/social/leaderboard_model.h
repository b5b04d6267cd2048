#pragma once
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "assets/spinner_hold.h"
#include "base/callback.h"
#include "base/object.h"
#include "base/value.h"

namespace content {
struct LeaderboardVO;
}
namespace game {
class CorvaneContext;
}

namespace social {

// Boards on which players compete for some days, each for something else: guests served with all hearts, dishes burned, feasts. The
// best get prizes when the board has ended. Who isn't logged in to a network takes no part.
class LeaderboardModel : public base::Object {
public:
    explicit LeaderboardModel(game::CorvaneContext& context) : context_(context) {}
    void connect();

    const content::LeaderboardVO* activeLeaderboard() const;  // null when none is on, or the player isn't far enough
    bool isOnMap() const;                                     // one is on, and he takes part, or may
    std::string timeLeft() const;                             // of it

    // What the player does in a kitchen counts for the board that asks for it. It is sent when the level has ended, or dropped where
    // only levels count that were won. What a feast brings stays until it is won, or else until the next level ends.
    void count(std::string_view type, std::string_view param, std::initializer_list<std::string_view> subParams = {}, int points = 1);
    int score() const { return score_; }
    void levelEnded(bool won);  // or was quit
    void feastLost();           // likewise

    struct Player {
        std::string id, name;
        int rank = 0;
        std::string score;
    };
    // A board as it was told, for one popup. `players`: the best first.
    struct Board {
        std::shared_ptr<const content::LeaderboardVO> row;  // of its own: the content may be loaded anew before the popup opens
        std::vector<Player> players;
        std::string ownScore = "0";
        int ownRank = 0;  // among the first ten; 0: not there
        std::string playerId;
        std::vector<std::string> prizes(int rank) const;  // "500*ps_softCash", at most three
    };

    void showLeaderboardPopup();              // asks for the board that is on; or whether to log in
    void showLeaderboardWinnerLooserPopup();  // how the last one has ended, once; it also pays the prize

private:
    using ScoreOwner = std::pair<std::string, std::int64_t>;  // the player, and the end of the board

    bool takesPart() const;
    std::int64_t endOf(const content::LeaderboardVO& board) const;
    ScoreOwner ownerOn(const content::LeaderboardVO& board) const;
    void pay(const Board& board) const;
    void ask(const Board& board, base::Callback<void(const Board& named)> ready);
    void lastBoardCame(const std::string& uid);
    void showResult(const base::Value& result);
    Board take(const content::LeaderboardVO& row, const base::Value& entries) const;

    game::CorvaneContext& context_;
    int score_ = 0;
    ScoreOwner scoreOwner_;  // the next one begins at 0
    bool asking_ = false;
    assets::SpinnerHold spinner_;
};

}  // namespace social
