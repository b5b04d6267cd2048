#pragma once
#include "screens/popup.h"

namespace levels {

// Asks before a level is left.
class PopupGameQuit : public screens::Popup<PopupGameQuit> {
public:
    explicit PopupGameQuit(game::CorvaneContext& context);

private:
    void initEveryTime() override;
    void quit();
};

}  // namespace levels
