#include "kitchen/rules/level_records.h"

#include "analytics/amplitude_logger.h"
#include "analytics/zest_bi_events.h"
#include "base/has.h"
#include "base/numbers.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/rows/upgrade_rows.h"
#include "content/scalar_util.h"
#include "game/corvane_context.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/rules/level_model.h"
#include "kitchen/rules/power_up_controller.h"
#include "map/locations.h"
#include "store/upgrades.h"

namespace kitchen {
namespace {

// What the player has of one set of upgrades: the last one's result when he has bought all, else what the next one would replace.
std::vector<std::string> ownedOf(const content::UpgradeSetVO& set, const game::CorvaneContext& context) {
    const content::UpgradeVO* const next = store::nextUpgradeOf(context, set);
    if (!next) return store::shownUpgradeOf(context, set).nextItem;
    return store::isUnlocked(context, set) ? next->baseItem : std::vector<std::string>();
}

}  // namespace

std::string equipmentOf(const Kitchen& kitchen) {
    const game::CorvaneContext& context = kitchen.context;
    const content::LandVO* const land = context.mapLocations->getLocationByLevel(kitchen.levelRow.uid);
    if (!land || !context.metaData->getConstantsBoolean("c_log_player_inventory_end_level", true)) return "";
    std::vector<std::string> equipment;
    for (const auto* const set : context.metaData->all<content::UpgradeSetVO>()) {
        if (!base::has(set->land, land->uid)) continue;
        for (const std::string& text : ownedOf(*set, context)) {
            const content::Scalar item = content::ScalarUtil::splitScalarString(text);
            equipment.push_back(set->type == "INGREDIENT" ? item.uid + "_l" + base::numberToText(item.amount + 1) : item.uid);
        }
    }
    return base::join(equipment, ",");
}

analytics::LevelResult resultOf(const Kitchen& kitchen) {
    const LevelController& level = *kitchen.level;
    const int coins = kitchen.lootDrops->getAmount("ps_softCash");
    analytics::LevelResult result{.levelSeq = kitchen.levelRow.levelSeq,
                                  .stars = level.starsEarned(),
                                  .score = coins,
                                  .coinGoalAttained = coins,
                                  .orderGoalAttained = level.getOrderGoalAttained(),
                                  .orderGoalNeeded = static_cast<int>(level.orderGoals().size()),
                                  .attempts = kitchen.context.kitchenController->attemptCount,
                                  .boostsUsed = kitchen.powerUps->usedBoosts,
                                  .powerupsUsed = kitchen.powerUps->usedPowerups,
                                  .playerInventory = level.equipment};
    for (const auto& [type, amount] : kitchen.lootDrops->getAllLoopDrops()) result.lootDropped[type] = amount;
    return result;
}

void tellPage(const Kitchen& kitchen, std::string_view action, const std::string& words) {
    const content::LandVO* const land = kitchen.context.mapLocations->getLocationByLevel(kitchen.levelRow.uid);
    analytics::Analytics::trackTeakEvent(kitchen.context.systemContext, action, land ? land->uid : "",
                                         words.empty() ? std::to_string(kitchen.levelRow.levelSeq) : words);
}

}  // namespace kitchen
