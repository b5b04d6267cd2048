#pragma once
#include "levels/popup_level_base.h"

namespace levels {

// What is left in the player's bag when the special land has closed: tickets, and one thing more. Who is still there goes home.
class PopupSpecialLandInventroy : public screens::Popup<PopupSpecialLandInventroy, PopupLevelBase> {
public:
    explicit PopupSpecialLandInventroy(game::CorvaneContext& context);

private:
    void initEveryTime() override;
    std::vector<content::Scalar> things() const;
    void leave();
};

}  // namespace levels
