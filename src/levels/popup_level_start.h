#pragma once
#include "levels/popup_level_base.h"
#include "levels/power_up_row.h"

namespace levels {

// Before a level, on the map: what the next star takes, and what the player takes along. Its button starts the level.
class PopupLevelStart : public screens::Popup<PopupLevelStart, PopupLevelBase> {
public:
    explicit PopupLevelStart(game::CorvaneContext& context);
    bool selectItem(std::string_view name) override;

private:
    void initEveryTime() override;
    void showStars();
    void valueChanged(const std::string& key, const base::Value& change);
    void play();
    void skip();

    PowerUpRow boosts_;
};

}  // namespace levels
