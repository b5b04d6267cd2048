#pragma once
#include <string>

namespace game {
class CorvaneContext;
}

namespace debug {

// Into a level, as if the player had won all those before it: he owns what the way there gives, and needs no tutorial. Its kitchen opens at
// once, unless the popup before it is wanted. Throws std::runtime_error when there is no such level.
void jumpToLevel(game::CorvaneContext& context, const std::string& uid, bool withStartPopup = false);

}  // namespace debug
