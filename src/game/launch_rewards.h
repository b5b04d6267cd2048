#pragma once
#include "base/callback.h"

namespace game {

class CorvaneContext;

// Gives what the link or the notification promised with which the game was opened, and goes on when the player has seen it.
void giveLaunchRewards(CorvaneContext& context, base::Callback<void()> goOn);

}  // namespace game
