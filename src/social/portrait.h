#pragma once
#include <string_view>

namespace game {
class CorvaneContext;
}
namespace stage {
class Container;
}

namespace social {

class SOMAUser;

// Somebody's face in the frame that the art has for it. A helper's stands there until the network has sent it, and stays where it has none.
void showPortrait(game::CorvaneContext& context, std::string_view id, stage::Container* frame);
void showPortrait(game::CorvaneContext& context, const SOMAUser& user, stage::Container* frame);  // strangers show what they came with

}  // namespace social
