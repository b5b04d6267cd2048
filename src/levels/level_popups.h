#pragma once
#include "base/callback.h"

namespace game {
class CorvaneContext;
}

// The popups around a level, as the kitchen asks for them.
namespace levels {

void showStart(game::CorvaneContext& context);  // what the level wants; its button starts it
void showGoals(game::CorvaneContext& context);  // pauses the kitchen until the player has read them
void showPause(game::CorvaneContext& context);  // unless another popup waits for the player
void offerLastChance(game::CorvaneContext& context, base::Callback<void(bool taken)> answered);  // after a level that is nearly lost
void showResult(game::CorvaneContext& context);
void suggestStart(game::CorvaneContext& context);  // on the map, after a defeat: the player can take another run-up
void offerStore(game::CorvaneContext& context);    // on the map, after some levels, or when the player wants it
void leaveForStore(game::CorvaneContext& context, const char* tab = "");
void showComingSoon(game::CorvaneContext& context);  // on the map, behind the last level

}  // namespace levels
