#pragma once
#include "screens/clip_event_handler.h"

namespace levels {

// On the map, behind the last level: there are no others yet.
class PopupComingSoon : public screens::Popup<PopupComingSoon> {
public:
    explicit PopupComingSoon(game::CorvaneContext& context) : Popup(context, {.id = "popup_map_lastLevel"}) {
        buttons_ = {{"s_back_to_map", {}, {}, "PBS.close"}, {"btn_close", {}, {}, "PBS.close"}};
    }
};

}  // namespace levels
