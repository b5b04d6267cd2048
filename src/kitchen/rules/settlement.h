#pragma once

namespace kitchen {

class Kitchen;

// The level is over, and the chef has cheered or sulked, or the player has left meanwhile: he gets what he has earned, the server and all
// others who want to know hear of it, and the result shows. Once for each level.
void settle(Kitchen& kitchen);

}  // namespace kitchen
