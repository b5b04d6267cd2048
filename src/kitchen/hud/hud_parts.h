#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "stage/clip.h"

namespace game {
class CorvaneContext;
}
namespace reel {
class AnimList;
}

// What the parts of the kitchen's display share.
namespace kitchen {

// A button on top of the layer, at this place of the upper edge of the screen. Null when there is no such clip.
std::shared_ptr<stage::Clip> showAtTop(const game::CorvaneContext& context, std::string_view clip, std::string_view name,
                                       stage::Container& layer, double x);

// Plays "coin_hit" or "heart_beating" around the middle of an object. The list is null when there is no such effect.
std::shared_ptr<reel::AnimList> playAround(const stage::DisplayObject& object, const std::string& effect, const stage::Container& layer,
                                           const game::CorvaneContext& context);

}  // namespace kitchen
