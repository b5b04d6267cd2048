#pragma once

namespace game {
class CorvaneContext;
}

// The player's switches, wherever they stand. The game stays silent as long as he listens to something else.
namespace screens {

void toggleSounds(game::CorvaneContext& context);
void toggleMusic(game::CorvaneContext& context);

}  // namespace screens
