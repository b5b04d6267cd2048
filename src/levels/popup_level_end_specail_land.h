#pragma once
#include "levels/popup_level_base.h"

namespace levels {

// After the last round of a feast: the points of each, and all together, or how many were missing. Its button leads back to the map.
class PopupLevelEndSpecailLand : public screens::Popup<PopupLevelEndSpecailLand, PopupLevelBase> {
public:
    explicit PopupLevelEndSpecailLand(game::CorvaneContext& context);

private:
    void initEveryTime() override;
    std::string explainVictory() const;
    std::string explainDefeat() const;
    void leave();
};

}  // namespace levels
