#pragma once
#include <string>
#include <vector>

#include "base/callback.h"

namespace game {
class CorvaneContext;
}
namespace stage {
class DisplayObject;
}

// Whatever costs something is paid here:
//
//     store::pay(context, {"25*ps_hardCash"}, button, [&] { giveTheGoodsAndTellTheServer(); });
namespace store {

using Cost = std::vector<std::string>;  // all of it, or nothing

// False when the player lacks some of it: a popup tells him what. The price flies up from `source`.
bool pay(game::CorvaneContext& context, const Cost& cost, const stage::DisplayObject* source, const base::Callback<void()>& paid);

// Its halves, for those who ask somebody in between: the prize machine waits for the server. `left` comes when the player can't pay and
// has closed the popup that says so.
bool canPay(game::CorvaneContext& context, const Cost& cost, base::Callback<void()> left = {});
void take(game::CorvaneContext& context, const Cost& cost, const stage::DisplayObject* source = nullptr);

}  // namespace store
