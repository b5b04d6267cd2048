#pragma once
#include "screens/popup.h"
#include "screens/scroll_list.h"
#include "social/leaderboard_model.h"

namespace social {

// The board that is on: the best ten, the player's own place, and what each place is worth.
class PopupLeaderboard : public screens::Popup<PopupLeaderboard> {
public:
    explicit PopupLeaderboard(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context, const LeaderboardModel::Board& board);

private:
    void initEveryTime() override;
    void removeConnections() override;
    void showOwnScore() const;
    void fillPlayer(stage::Container& place, const LeaderboardModel::Player& player);
    std::shared_ptr<stage::Clip> makePrizes(int rank) const;
    stage::DisplayObject* listArea(const char* row, double height) const;

    LeaderboardModel::Board board_;
    screens::ScrollList players_, prizes_;
};

}  // namespace social
