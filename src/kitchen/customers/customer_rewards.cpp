// What a guest leaves when he has been served.
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "base/weighted_table.h"
#include "content/meta_data.h"
#include "content/power_ups.h"
#include "content/rows/customer_rows.h"
#include "content/rows/level_rows.h"
#include "content/rows/reward_rows.h"
#include "content/rows/rule_rows.h"
#include "content/scalar_util.h"
#include "game/corvane_context.h"
#include "kitchen/customers/customer_model.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "map/worlds.h"

namespace kitchen {
namespace {

std::string draw(const std::vector<content::WeightedUid>& entries, base::Random& random) {
    base::WeightedTable table;
    for (const auto& [uid, weight] : entries) table.addItem(uid, weight);
    return table.getRandomItem(random);
}

}  // namespace

void CustomerModel::dropRewards() { kitchen_.lootDrops->dropRewards(rewards(), slot); }

std::vector<std::string> CustomerModel::rewards() const {
    const bool normal = context_.worlds->isNormalWorld();
    int coins = normal ? mysteryBonus() : 0;
    for (const auto& order : orders_) coins += order->totalOrderPrice() + (normal ? order->tip() + order->frustrationShare() : 0);

    std::vector<std::string> rewards{content::ScalarUtil::buildScalarString(std::max(0.0, numberHearts_), "ps_customerHearts")};
    if (coins > 0) rewards.push_back(content::ScalarUtil::buildScalarString(coins, "ps_softCash"));
    if (normal) {
        addHeartGem(rewards);
        addFortuneCookie(rewards);
    }
    return rewards;
}

// Who wants to be surprised pays more for his favourite dish. A power-up always guesses right.
int CustomerModel::mysteryBonus() const {
    if (!currOrder().isMysteryOrder() || customerVO.secretPref.empty()) return 0;
    base::Random& random = *context_.platform->random;
    const std::string wanted = draw(customerVO.secretPref, random);
    const std::vector<std::string> range = base::split(customerVO.tipPercent, "-");
    if ((!servedProduct_.empty() && wanted != servedProduct_) || range.size() != 2) return 0;
    const double least = base::leadingReal(range[0]), most = base::leadingReal(range[1]);
    const double bonus = std::floor(random.next() * (most - least + 1)) + least;
    return std::max(0, base::toInt32(bonus * context_.metaData->getConstantsNumber("c_secret_order_multiplier", 0)));
}

// "0.12|1*pu_heart_gem": a chance, and what there is to win when no heart was lost.
void CustomerModel::addHeartGem(std::vector<std::string>& rewards) const {
    const std::vector<std::string> rule = base::split(context_.metaData->getConstantsString("c_heart_gem_drop_chance_reward"), "|");
    if (rule.size() < 2) return;
    const auto* const gem = context_.scalarUtil->checkScalarType<content::PowerUpsVO>(rule[1]);
    if (!gem || !content::isAvailableForLevel(*gem, *context_.scalarUtil, kitchen_.levelRow.limitType)) return;
    if (cheatHeartGem_)
        rewards.push_back(content::ScalarUtil::buildScalarString(1, gem->uid));
    else if (numberHearts_ >= maxHearts() && context_.platform->random->next() <= base::leadingReal(rule[0]) * heartDropChanceMult)
        rewards.insert(rewards.end(), rule.begin() + 1, rule.end());
}

void CustomerModel::addFortuneCookie(std::vector<std::string>& rewards) const {
    base::Random& random = *context_.platform->random;
    if (random.next() >= customerVO.fortuneProb) return;
    const std::string prize = draw(customerVO.specialProb, random);
    const auto* const row = context_.metaData->find<content::PrizesVO>(prize);
    if (!row || !base::contains(prize, "fortune")) return;
    context_.kitchenController->addToFortuneCookie(*row, slot);
    rewards.push_back(content::ScalarUtil::buildScalarString(0, "pu_fortune_cookie"));
}

}  // namespace kitchen
