#pragma once
#include <string_view>
#include <vector>

#include "clips/upgrade_util.h"
#include "store/pay.h"

namespace content {
class MetaData;
struct LandVO;
struct LevelsVO;
struct UpgradeSetVO;
struct UpgradeVO;
}  // namespace content

// Better machines and ingredients for the kitchens, bought one after the other. The player's value under the uid of a set counts those
// that he has.
namespace store {

// "MACHINE" or "INGREDIENT", of this land or the one that the player is in: first those that still get better.
std::vector<const content::UpgradeSetVO*> upgradeSetsOf(const game::CorvaneContext& context, std::string_view type,
                                                        const content::LandVO* land = nullptr);
bool isUnlocked(const game::CorvaneContext& context, const content::UpgradeSetVO& set);
const content::UpgradeVO* nextUpgradeOf(const game::CorvaneContext& context, const content::UpgradeSetVO& set);   // null: he has all
const content::UpgradeVO& shownUpgradeOf(const game::CorvaneContext& context, const content::UpgradeSetVO& set);  // that one, or the last
bool isUsedIn(const content::LevelsVO& level, const content::UpgradeVO& upgrade, const content::MetaData& content);

std::vector<std::string> picturesOf(const game::CorvaneContext& context, const std::vector<const content::UpgradeSetVO*>& sets);
std::vector<Cost> pricesOf(const content::UpgradeVO& upgrade);  // one, or two to choose from: first coins, then gems
// What gets better, and what comes with it.
std::vector<clips::UpgradeStat> statsOf(const game::CorvaneContext& context, const content::UpgradeSetVO& set,
                                        const content::UpgradeVO& upgrade);

// The next one of the set, at one of its prices. False when nothing was bought; a popup tells what is missing.
// Without `doBiTracking` the caller records what was spent.
bool buyUpgrade(game::CorvaneContext& context, const content::UpgradeSetVO& set, const Cost& cost, const stage::DisplayObject* source,
                bool doBiTracking = true);

// The picture of what was just bought.
void makeJump(const game::CorvaneContext& context, stage::DisplayObject* picture);

}  // namespace store
