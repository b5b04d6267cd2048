#pragma once

namespace game {
class CorvaneContext;
}

// The player's switches, wherever they stand. Each says which way it turns: what it shows may have changed since, when a call or other
// music has ended. The game stays silent as long as he listens to something else.
namespace screens {

void switchSounds(game::CorvaneContext& context, bool on);
void switchMusic(game::CorvaneContext& context, bool on);

}  // namespace screens
