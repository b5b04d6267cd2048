#pragma once

namespace game {
class CorvaneContext;
}
namespace stage {
class Clip;
}

namespace map {

// Somebody has tapped a level or gate that is still shut. For a moment it is said above it what comes first.
void explainWhyShut(game::CorvaneContext& context, const stage::Clip& stop);

}  // namespace map
