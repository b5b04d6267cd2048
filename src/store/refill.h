#pragma once
#include "store/purchase.h"

namespace store {

// All the energy that is missing now, or in a special land the tickets. A larger store of energy makes each unit of it cheaper.
Pack makeRefill(const game::CorvaneContext& context);
// False when nothing is missing, or the player can't pay: a popup tells him so.
bool buyRefill(game::CorvaneContext& context, const stage::DisplayObject* source = nullptr);

}  // namespace store
