#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace game {
class CorvaneContext;
}

namespace content {

class MetaData;
class ScalarUtil;
struct LevelsVO;
struct PowerUpsVO;

// Which power-ups are offered, and for how much.

bool isAvailableForLevel(const PowerUpsVO& powerUp, const ScalarUtil& scalars, std::string_view limitType);
// What a level sells to this player, in its order: those of the type "boost" or "powerup". And super rewards, where they are wanted.
std::vector<const PowerUpsVO*> powerUpsFor(const game::CorvaneContext& context, const LevelsVO& level, std::string_view type,
                                           bool superRewards = false);
std::string getRewardQuantity(const PowerUpsVO& powerUp, const ScalarUtil& scalars);  // how many a purchase brings, "3"

// The sale of boosters. `now` is the server's time in milliseconds.
bool isPowerUpBoosterSaleAvailable(const game::CorvaneContext& context);
bool isPowerUpBoosterSaleAvailable(const MetaData& metaData, int highestLevel, std::int64_t now);
const std::string& effectivePrice(const PowerUpsVO& powerUp, bool boosterSale);  // "3*ps_hardCash"; "" when it isn't sold
// At this moment. Who shows it sells for it, also when the sale ends meanwhile.
const std::string& priceNow(const game::CorvaneContext& context, const PowerUpsVO& powerUp);

}  // namespace content
