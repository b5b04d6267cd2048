#pragma once

namespace game {
class CorvaneContext;
}

namespace screens {

// Answers what the shell asks of the screens: who takes the back key, what shows when the game comes back to the front, and the
// switches for music and sounds. Call it once the context has its `viewMaster`.
void connectShell(game::CorvaneContext& context);

// Enter: taps the button of a lesson that leads on, or else that of the popup on top. Whatever lies over it keeps the tap,
// and whoever types the key.
void goOn(const game::CorvaneContext& context);

}  // namespace screens
