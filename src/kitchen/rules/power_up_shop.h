#pragma once
#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "base/callback.h"

namespace content {
struct LevelsVO;
struct PowerUpsVO;
}  // namespace content
namespace game {
class CorvaneContext;
}
namespace stage {
class Clip;
class DisplayObject;
}  // namespace stage

// Power-ups are bought and boosts chosen on the map as well as in a level. What was bought is the player's; which boosts come along
// stands in the `KitchenController`.
namespace kitchen {

// Buys what one purchase of it brings, for the price that the player has seen. One that is temporary is free, and there only in an open
// level. False when nothing was bought: a popup tells the player what he lacks.
bool purchasePowerUp(game::CorvaneContext& context, const content::PowerUpsVO& powerUp, const std::string& price, bool doBiTracking = true);

// False when a tap on it would start it and help nobody, such as more guests while all seats are taken. Its button is pale then.
bool isOfUseNow(const game::CorvaneContext& context, const content::PowerUpsVO& powerUp);
void showWhetherOfUse(const game::CorvaneContext& context, const content::PowerUpsVO& powerUp, stage::DisplayObject& button);

// Offers it to the player, unless it is of no use now. `bought` comes when he has taken it.
void sellPowerUp(game::CorvaneContext& context, const content::PowerUpsVO& powerUp, base::Callback<void()> bought = {});

// One of the places for boosts or power-ups, of which this level has fewer. Whoever has never had so many finds it locked, and reads from
// which level on something lies there.
void showLocked(const game::CorvaneContext& context, std::string_view type, std::size_t place, stage::Clip& button);

// The boosts for a level, in its order. Those that were chosen for it before, or bought after a defeat, are chosen again as long
// as there is one left; all others are not.
std::vector<const content::PowerUpsVO*> offerBoosts(game::CorvaneContext& context, const content::LevelsVO& level);

// Chooses it, or leaves it behind after all. True: it comes along.
bool toggleBoost(game::CorvaneContext& context, const content::PowerUpsVO& boost);

}  // namespace kitchen
