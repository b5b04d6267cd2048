#pragma once
#include <string_view>

#include "content/scalar_util.h"

namespace game {
class CorvaneContext;
}
namespace stage {
class Container;
}

namespace store {

// So much of one of the player's values, and what it costs: 46 energy for 10 gems.
struct Pack {
    content::Scalar item, cost;
};

// At the price that the row of this value names, or at a share of it. Parts of a gem are rounded up.
Pack makePack(const game::CorvaneContext& context, std::string_view value, int amount, double share = 1);

// False when the player can't pay: a popup tells him what he lacks. The price flies up from `source`.
bool buy(game::CorvaneContext& context, const Pack& pack, const stage::DisplayObject* source = nullptr);

// On a button that sells: the picture of what it takes, and how much of it.
void showPrice(const game::CorvaneContext& context, stage::Container* button, const content::Scalar& cost);

// What something costs, on the parts "soft_currency" and "hard_currency" of a panel: side by side in the middle of `room`, if it is given,
// and smaller where it is narrow.
void showCost(const game::CorvaneContext& context, const std::vector<std::string>& cost, stage::Container* panel,
              const stage::DisplayObject* room);

}  // namespace store
