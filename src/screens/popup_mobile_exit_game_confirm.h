#pragma once
#include "screens/clip_event_handler.h"

namespace screens {

// Asks on the map, after the back key, whether to leave the game.
class PopupMobileExitGameConfirm : public Popup<PopupMobileExitGameConfirm> {
public:
    explicit PopupMobileExitGameConfirm(game::CorvaneContext& context);

    bool isVisible = false;  // until the player stays; the map waits meanwhile

private:
    void initEveryTime() override { isVisible = true; }
    void keepPlaying();
    void quit();
};

}  // namespace screens
