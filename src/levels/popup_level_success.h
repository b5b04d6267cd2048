#pragma once
#include "levels/popup_level_base.h"

namespace levels {

// The level is won: its stars land one by one, and the player sees what he has earned.
class PopupLevelSuccess : public screens::Popup<PopupLevelSuccess, PopupLevelBase> {
public:
    explicit PopupLevelSuccess(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context);

private:
    void initEveryTime() override;
    void showStars();
    void landStar(stage::Clip& star, int place);
    std::vector<Slot> rewards() const;
};

}  // namespace levels
