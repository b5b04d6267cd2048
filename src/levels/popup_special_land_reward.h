#pragma once
#include "levels/popup_level_base.h"

namespace levels {

// What the special land gives to whoever has mastered its last feast. Both buttons take it.
class PopupSpecialLandReward : public screens::Popup<PopupSpecialLandReward, PopupLevelBase> {
public:
    explicit PopupSpecialLandReward(game::CorvaneContext& context);

private:
    void initEveryTime() override;
    void claim();
};

}  // namespace levels
