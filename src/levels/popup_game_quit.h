#pragma once
#include "screens/clip_event_handler.h"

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
