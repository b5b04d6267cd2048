#pragma once
#include <string>

namespace game {
class CorvaneContext;
}

namespace debug {

// As if the player had won all levels before this one: he owns what the way there gives, and needs no tutorial. Throws
// std::runtime_error when there is no such level.
void openLevelsBefore(game::CorvaneContext& context, const std::string& uid);

// And into it. Its kitchen opens at once, unless the popup before it is wanted.
void jumpToLevel(game::CorvaneContext& context, const std::string& uid, bool withStartPopup = false);

}  // namespace debug
