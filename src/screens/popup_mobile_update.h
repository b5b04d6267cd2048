#pragma once
#include <string>

namespace game {
class CorvaneContext;
}

namespace screens::PopupMobileUpdate {

enum Type {
    FORCED_UPDATE,     // stays until the player has a newer version of the game
    PASSIVE_UPDATE,    // offers one
    MESSAGE,           // of the server
    BLOCKING_MESSAGE,  // likewise; ends with the back key only
};

void show(game::CorvaneContext& context, Type type = FORCED_UPDATE, const std::string& title = "s_update_popup_title",
          const std::string& body = "s_update_popup_body", const std::string& storeAddress = "");

}  // namespace screens::PopupMobileUpdate
