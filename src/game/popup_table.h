#pragma once
#include <functional>
#include <map>
#include <string>

namespace screens {
struct IPopup;
}

namespace game {

class CorvaneContext;

// All popups that can be asked for by the names of their classes: by the content, the server, the offers that greet the player, and by
// the command line (`debug/popup_preview.h`). Each needs nothing else to know than that it is wanted.
std::map<std::string, screens::IPopup, std::less<>> popupTable(CorvaneContext& context);

}  // namespace game
