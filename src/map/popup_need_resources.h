#pragma once
#include "screens/popup.h"

namespace map {

// A small offer: the star tokens that are missing for the gate where the player stands. `PopupTollGate` opens after them.
class PopupNeedResources : public screens::Popup<PopupNeedResources> {
public:
    explicit PopupNeedResources(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context);  // nothing while none are missing

private:
    void initEveryTime() override;
    void buyTokens();
};

}  // namespace map
