#pragma once
#include "screens/popup.h"
#include "social/leaderboard_model.h"

namespace social {

// A board has ended, and the player was among the best: what he gets for it. Then how all have done.
class PopupLeaderboardWinner : public screens::Popup<PopupLeaderboardWinner> {
public:
    explicit PopupLeaderboardWinner(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context, const LeaderboardModel::Board& board);

private:
    void initEveryTime() override;
    void claim();

    LeaderboardModel::Board board_;
};

}  // namespace social
