#pragma once
#include <string>

#include "base/callback.h"

namespace game {
class CorvaneContext;
}
namespace stage {
class DisplayObject;
}

// The way past the newest level, for those who have lost there too often: it costs something, and counts as won.
namespace levels {

bool offersSkip(const game::CorvaneContext& context);
std::string skipPrice(const game::CorvaneContext& context);  // "25*ps_hardCash"

// Pays for it: the level has its star and its first reward, and what comes next is open as soon as the map shows. False when the player
// lacks the money: a popup tells him so, and calls `left` when he has read it. What he gets rises from `source`.
bool skipLevel(game::CorvaneContext& context, const stage::DisplayObject* source, base::Callback<void()> left = {});

}  // namespace levels
