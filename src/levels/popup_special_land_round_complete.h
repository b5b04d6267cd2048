#pragma once
#include "levels/popup_level_base.h"

namespace levels {

// Between two rounds of a feast: the points until now, and the time that the next round has. There is no way out, only on.
class PopupSpecialLandRoundComplete : public screens::Popup<PopupSpecialLandRoundComplete, PopupLevelBase> {
public:
    explicit PopupSpecialLandRoundComplete(game::CorvaneContext& context);

private:
    void initEveryTime() override;
    const content::LevelsVO* nextLevel() const;  // null only where the content forgot it
    void tryToPlay();
};

}  // namespace levels
