#pragma once
#include "levels/popup_level_base.h"

namespace levels {

// The level is won: its stars and then the rewards land one by one.
class PopupLevelSuccess : public screens::Popup<PopupLevelSuccess, PopupLevelBase> {
public:
    explicit PopupLevelSuccess(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context);

private:
    void initEveryTime() override;
    std::vector<stage::Clip*> setupEarnedStars();  // gives those of this play
    void land(stage::Clip* thing, std::int64_t wait, const char* sound);
    std::vector<Slot> rewards(std::vector<std::string>& besides) const;
};

}  // namespace levels
