#pragma once
#include <string_view>

#include "base/callback.h"

namespace game {

class CorvaneContext;

// Gives what the link or the notification promised with which the game was opened, and goes on when the player has seen it.
void giveLaunchRewards(CorvaneContext& context, base::Callback<void()> goOn);

// Gives what came with a message that the player has tapped: {"ps_hardCash": 3}. Whoever has written it chooses only among the rewards of
// the content, and can't give more than stands there. Throws std::runtime_error when it can't be read.
void giveMessageReward(CorvaneContext& context, std::string_view rewards);

}  // namespace game
