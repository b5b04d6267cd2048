#pragma once
#include "base/callback.h"

namespace content {
struct PowerUpsVO;
}
namespace game {
class CorvaneContext;
}

namespace newspaper {

// Offers what hangs on the bulletin board: a machine ("app_…"), a power-up ("pow_…") or a premium ingredient ("pi_…"), at the price of
// its own in its row. All others are sold as in the store. `bought` comes when the player has taken it.
void sellFromBoard(game::CorvaneContext& context, const content::PowerUpsVO& item, base::Callback<void()> bought);

}  // namespace newspaper
