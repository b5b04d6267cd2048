#pragma once

namespace game {
class CorvaneContext;
}

namespace screens {

// Answers what the shell asks of the screens: who takes the back key, what shows when the game comes back to the front, and the
// switches for music and sounds. Call it once the context has its `viewMaster`.
void connectShell(game::CorvaneContext& context);

}  // namespace screens
