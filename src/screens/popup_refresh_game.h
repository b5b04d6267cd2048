#pragma once
#include "screens/popup.h"

namespace screens {

// Says that the game has lost step with its server. Its one button starts the session anew, in place.
class PopupRefreshGame : public Popup<PopupRefreshGame> {
public:
    explicit PopupRefreshGame(game::CorvaneContext& context);

private:
    void initEveryTime() override;
    void refresh();
};

}  // namespace screens
