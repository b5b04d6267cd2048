#include "kitchen/rules/level_model.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/level_rows.h"
#include "content/scalar_util.h"
#include "game/corvane_context.h"
#include "kitchen/customers/customer_order.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/hud/kitchen_hud.h"
#include "kitchen/kitchen.h"
#include "kitchen/machines/product.h"
#include "kitchen/rules/level_records.h"
#include "kitchen/rules/settlement.h"
#include "map/locations.h"
#include "platform/platform.h"

namespace kitchen {
namespace {

constexpr int allStars = 3;

int drawHeartGaugeMax(const Kitchen& kitchen) {
    const auto& range = kitchen.levelRow.heartRangeMinMax;
    if (!range) return base::toInt32(kitchen.context.metaData->getConstantsNumber("c_heart_gauge_max", 50));
    return base::toInt32(range->x + kitchen.context.platform->random->next() * (range->y - range->x));
}

OrderGoal makeOrderGoal(const content::MetaData& metaData, const std::string& goal) {
    const content::Scalar wanted = content::ScalarUtil::splitScalarString(goal);
    const auto& ingredient = metaData.get<content::IngredientVO>(wanted.uid);
    const int amount = base::toInt32(wanted.amount);
    return {wanted.uid, amount, base::replaceFirst(ingredient.imagePath, "(" + ingredient.component + ")", ingredient.imagePostFix),
            amount};
}

}  // namespace

std::vector<OrderGoal> orderGoalsOf(const content::LevelsVO& level, const content::MetaData& metaData) {
    std::vector<OrderGoal> goals;
    for (const std::string& goal : level.orderGoal) goals.push_back(makeOrderGoal(metaData, goal));
    return goals;
}

LevelController::LevelController(Kitchen& kitchen)
    : IKitchenObjectController(kitchen),
      equipment(equipmentOf(kitchen)),
      previousStars_(context.mapLocations->starsOf(kitchen.levelRow.uid)),
      heartGaugeMax_(drawHeartGaugeMax(kitchen)),
      orderGoals_(orderGoalsOf(kitchen.levelRow, *context.metaData)) {}

std::vector<std::string> LevelController::buildAssetList() {
    std::vector<std::string> pictures;
    if (previousStars_ == 0)
        for (const std::string& reward : kitchen.levelRow.firstTimeReward)
            pictures.push_back(context.scalarUtil->getImageForScalar(content::ScalarUtil::splitScalarString(reward).uid));
    return pictures;
}

void LevelController::init(reel::AnimList&) {
    twists_ = kitchen.twists->registerTwists(kitchen.levelRow.twistTrigger, kitchen.levelRow.twistEffect, shared_from_this());
    tellPage(kitchen, "level_start");
}

void LevelController::destroy() { kitchen.twists->unregisterTwists(twists_); }

void LevelController::doPostLevelEnd() { settle(kitchen); }

// Goals and stars

const std::vector<double>& LevelController::coinGoals() const { return kitchen.levelRow.goal; }

int LevelController::starsReached() const {
    const int coins = kitchen.lootDrops->getAmount("ps_softCash");
    const auto missed = std::find_if(coinGoals().begin(), coinGoals().end(), [&](double goal) { return coins < goal; });
    return static_cast<int>(missed - coinGoals().begin());
}

void LevelController::cheatOrderGoals() {
    for (OrderGoal& goal : orderGoals_) goal.currRequirementAmount = 0;
}

int LevelController::getOrderGoalAttained() const {
    return static_cast<int>(
        std::count_if(orderGoals_.begin(), orderGoals_.end(), [](const OrderGoal& goal) { return goal.isCompleted(); }));
}

int LevelController::starsToBeat() const { return previousStars_ < allStars ? previousStars_ : 0; }

bool LevelController::getCoinGoalAttained() const { return starsReached() > starsToBeat(); }

double LevelController::coinGoal() const {
    const std::size_t next = starsToBeat();
    return next < coinGoals().size() ? coinGoals()[next] : 0;
}

double LevelController::coinsMissing() const { return std::max(0.0, coinGoal() - kitchen.lootDrops->getAmount("ps_softCash")); }

int LevelController::ordersMissing() const {
    int missing = 0;
    for (const OrderGoal& goal : orderGoals_) missing += std::max(0, goal.currRequirementAmount);
    return missing;
}

bool LevelController::goalsComplete() const {
    if (!kitchen.levelRow.world.empty()) return true;
    return getCoinGoalAttained() && getOrderGoalAttained() == static_cast<int>(orderGoals_.size());
}

int LevelController::starsTokensEarned() const { return std::max(0, starsEarned() - previousStars_); }

std::vector<std::string> LevelController::firstTimeRewards() const {
    return previousStars_ == 0 && starsTokensEarned() > 0 ? kitchen.levelRow.firstTimeReward : std::vector<std::string>();
}

// Serving

void LevelController::customerOrderCompleted(const CustomerOrder& order, const std::string&) {
    chainCount_ = 0;
    for (OrderGoal& goal : orderGoals_) {
        const auto has = [&](const Product* product) { return product && product->containsIngredientOrComponent(goal.currRequirementUID); };
        if (!has(order.mainOrder()) && !has(order.addOnOrder())) continue;
        goal.currRequirementAmount = std::max(0, goal.currRequirementAmount - 1);
        kitchen.hud->doOrderGoalPulse(goal);
    }
    kitchen.hud->updateOrderGoals();
}

int LevelController::getChainBonus(const CustomerOrder& order) const {
    const std::vector<std::string> percentages = base::split(context.metaData->getConstantsString("c_serve_chain_bonus"), "|");
    if (chainCount_ == 0 || percentages.empty()) return 0;
    const std::string& percentage = percentages[std::min<std::size_t>(chainCount_, percentages.size()) - 1];
    return base::toInt32(std::floor(order.totalOrderPrice() * base::leadingReal(percentage) / 100));
}

}  // namespace kitchen
