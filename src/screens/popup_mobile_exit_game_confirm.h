#pragma once
#include "screens/popup.h"

namespace screens {

// Asks on the map, after the back key, whether to leave the game. The map waits while it is visible.
class PopupMobileExitGameConfirm : public Popup<PopupMobileExitGameConfirm> {
public:
    explicit PopupMobileExitGameConfirm(game::CorvaneContext& context);

private:
    void keepPlaying();
    void quit();

    base::Hold spinner_;  // until the end
};

}  // namespace screens
