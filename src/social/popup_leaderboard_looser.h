#pragma once
#include "screens/popup.h"
#include "screens/scroll_list.h"
#include "social/leaderboard_model.h"

namespace social {

// How a board has ended for all who were on it.
class PopupLeaderboardLooser : public screens::Popup<PopupLeaderboardLooser> {
public:
    explicit PopupLeaderboardLooser(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context, const LeaderboardModel::Board& board);

private:
    void initEveryTime() override;
    void removeConnections() override { list_.clear(); }
    void fill(stage::Container& place, const LeaderboardModel::Player& player) const;

    LeaderboardModel::Board board_;
    screens::ScrollList list_;
};

}  // namespace social
