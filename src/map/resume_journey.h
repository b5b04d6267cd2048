#pragma once

namespace game {
class CorvaneContext;
}

namespace map {

// When player and content have come together: the player stands at the highest level that is open, and all levels before it are open,
// too, whatever older versions of the game or of its content have left behind.
void resumeJourney(game::CorvaneContext& context);

}  // namespace map
