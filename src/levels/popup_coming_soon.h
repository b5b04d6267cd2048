#pragma once
#include "screens/popup.h"

namespace levels {

// On the map, behind the last level: there are no others yet. A picture lets the player peek at them.
class PopupComingSoon : public screens::Popup<PopupComingSoon> {
public:
    explicit PopupComingSoon(game::CorvaneContext& context) : Popup(context, {.id = "popup_map_lastLevel"}) {
        buttons_ = {{"s_back_to_map", {}, {}, "PBS.close"}, {"btn_close", {}, {}, "PBS.close"}};
    }

private:
    void initEveryTime() override {
        addCenteredImage("img_sneak_peek", fetchAndClearImgCont(), 0.87);
        setNextButton("s_back_to_map");
    }
};

}  // namespace levels
