#pragma once
#include "levels/popup_level_entry.h"

namespace levels {

// Before a level, on the map: what the next star takes, and what the player takes along. Its button starts the level.
class PopupLevelStart : public screens::Popup<PopupLevelStart, PopupLevelEntry> {
public:
    explicit PopupLevelStart(game::CorvaneContext& context);
    std::vector<std::string> getAssetList() override;

private:
    void initEveryTime() override;
    std::shared_ptr<reel::AnimList> slideIn(std::int64_t fadeDuration) override;
    void showStars();
    std::vector<stage::Clip*> showOrderGoals() const;
    void play();
    void skip() override;
};

}  // namespace levels
