#pragma once

namespace game {
class CorvaneContext;
}

// The player's switches, wherever they stand. Each says which way it turns. The game stays silent as long as he listens to something else.
namespace screens {

// Tells on the bus that sounds or music are on or off now: by a switch, or since a call or other music has begun or ended.
inline constexpr const char* soundSwitched = "sound_switched";

// What a switch shows. A phone gives the sound back with the player's next tap: he has it on meanwhile.
bool soundsAreOn(const game::CorvaneContext& context);
bool musicIsOn(const game::CorvaneContext& context);

void switchSounds(game::CorvaneContext& context, bool on);
void switchMusic(game::CorvaneContext& context, bool on);

}  // namespace screens
