#pragma once
#include "levels/popup_level_entry.h"

namespace levels {

// Before a level, on the map: what the next star takes, and what the player takes along. Its button starts the level.
class PopupLevelStart : public screens::Popup<PopupLevelStart, PopupLevelEntry> {
public:
    explicit PopupLevelStart(game::CorvaneContext& context);

private:
    void initEveryTime() override;
    void showStars();
    void play();
    void skip() override;
};

}  // namespace levels
