#pragma once
#include "levels/popup_level_base.h"

namespace levels {

// Before a feast of the special land: its three rounds, what they ask for, and the tickets. Its button takes them and starts the first
// round.
class PopupLevelStartSpecailLand : public screens::Popup<PopupLevelStartSpecailLand, PopupLevelBase> {
public:
    explicit PopupLevelStartSpecailLand(game::CorvaneContext& context);

private:
    void initEveryTime() override;
    void showRounds();
    void showTickets();
    void tryToPlay();
    void explain() const;
};

}  // namespace levels
