#pragma once
#include <string>

namespace game {
class CorvaneContext;
}
namespace stage {
class Clip;
class Container;
}  // namespace stage

namespace map {

// Says something above a stop of the map, for a moment. `picture`: the frame of the sign, "shut" or "gift".
void showHint(game::CorvaneContext& context, const stage::Container& stop, const char* picture, const std::string& words);
// Somebody has tapped a level or gate that is still shut. For a moment it is said above it what comes first.
void explainWhyShut(game::CorvaneContext& context, const stage::Clip& stop);

}  // namespace map
