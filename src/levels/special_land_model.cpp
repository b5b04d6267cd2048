#include "levels/special_land_model.h"

#include <algorithm>
#include <numeric>

#include "analytics/zest_bi_events.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/player_values.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/scalar_util.h"
#include "frame/localization_utils.h"
#include "game/corvane_context.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "map/high_scores.h"
#include "map/locations.h"
#include "screens/view_master.h"
#include "social/leaderboard_model.h"

namespace levels {

namespace {

constexpr const char* claimed = "special_land_reward_claimed";
constexpr int forGuest = 10, forOrder = 5, forSecond = 15;  // points; each coin is one, too

std::size_t placeOf(const content::LevelsVO& round) { return std::clamp(base::toInt32(round.roundSeq), 1, SpecialLandModel::rounds) - 1; }

}  // namespace

std::vector<const content::LevelsVO*> SpecialLandModel::chainFrom(const content::LevelsVO& round) const {
    std::vector<const content::LevelsVO*> chain;
    for (const auto* next = &round; next && chain.size() < rounds; next = context_.metaData->find<content::LevelsVO>(next->internalLoad))
        chain.push_back(next);
    return chain;
}

const content::LevelsVO& SpecialLandModel::firstRoundOf(const content::LevelsVO& round) const {
    const auto* const first = context_.mapLocations->findLevelBySeq(round.levelSeq - static_cast<int>(placeOf(round)));
    return first ? *first : round;
}

SpecialLandModel::Target SpecialLandModel::targetOf(const content::LevelsVO& firstRound) const {
    double goals = 0;
    for (const auto* round : chainFrom(firstRound))
        if (!round->goal.empty()) goals += round->goal.front();
    const int best = bestOf(firstRound);
    return best > 0 && best >= goals ? Target{best, true} : Target{base::toInt32(goals), false};
}

int SpecialLandModel::bestOf(const content::LevelsVO& round) const {
    return context_.highScores->getUserSpecialLandHighScore(context_.mapLocations->specialLocation.feastOf(round));
}

int SpecialLandModel::timeOf(const content::LevelsVO& firstRound) const {
    int seconds = 0;
    for (const auto* round : chainFrom(firstRound)) seconds += round->time;
    return seconds;
}

void SpecialLandModel::beginRound(const content::LevelsVO& round) {
    if (round.roundSeq <= 1) {
        scores_ = {};
        seconds_ = 0;
        target_ = targetOf(round).points;
        context_.kitchenController->endTimeExtra = 0;  // it was left by another level
    }
    seconds_ += round.time;
    analytics::ZestBIEvents(context_.systemContext).logSpecialLevel("level_start", round.uid);
}

SpecialLandModel::Points SpecialLandModel::pointsOf(const kitchen::Kitchen& round) {
    const double secondsLeft = static_cast<double>(round.context.kitchenController->endTimeExtra) / 1000;
    return {.coins = round.lootDrops->getAmount("ps_softCash"),
            .guests = round.customers->customersServed() * forGuest + round.customers->totalCustomersOrder() * forOrder,
            .time = base::toInt32(secondsLeft * forSecond)};
}

bool SpecialLandModel::isWorthACheer(const kitchen::Kitchen& round) const {
    const Points points = pointsOf(round);
    const content::LevelsVO& row = round.levelRow;
    return points.coins > 0 && (row.roundSeq < rounds || getRoundScore() + points.all() > toBeat(row));
}

bool SpecialLandModel::endRound(const content::LevelsVO& round, Points points) {
    scores_.at(placeOf(round)) = points;
    if (round.roundSeq < rounds) return false;
    const int best = bestOf(round);
    if (getRoundScore() <= toBeat(round)) return false;
    context_.room<social::LeaderboardModel>().count("serve", "customer", {"special_land"}, getRoundScore() - (best > 0 ? target_ : 0));
    context_.highScores->setUserSpecialLandHighScore(getRoundScore(), context_.mapLocations->specialLocation.feastOf(round));
    return true;
}

int SpecialLandModel::getRoundScore() const {
    return std::accumulate(scores_.begin(), scores_.end(), 0, [](int sum, const Points& round) { return sum + round.all(); });
}

std::string SpecialLandModel::explainScore() const {
    Points sum;
    for (const Points& round : scores_) sum.coins += round.coins, sum.guests += round.guests, sum.time += round.time;
    return fillIn("s_special_land_points", {{"{*coins*}", sum.coins}, {"{*guests*}", sum.guests}, {"{*time*}", sum.time}});
}

std::string SpecialLandModel::explainRules() const {
    const frame::SystemContext& system = context_.systemContext;
    const std::string rules = system.text("s_special_land_lvl_tool_tip_desc") + "\n" +
                              fillIn("s_special_land_rules", {{"{*guest*}", forGuest}, {"{*dish*}", forOrder}, {"{*second*}", forSecond}});
    if (!prizesAwait()) return rules;
    std::vector<std::string> prizes;
    for (const std::string& text : firstRoundOf(*context_.mapLocations->findSpecialWorldFinalLevel()).firstTimeReward) {
        const content::Scalar prize = content::ScalarUtil::splitScalarString(text);
        prizes.push_back(context_.localization->amountOf(context_.scalarUtil->getUnitForScalar(prize.uid), prize.amount));
    }
    return rules + "\n" + base::replaceFirst(system.text("s_special_land_prizes"), "{*prizes*}", base::join(prizes, ", "));
}

std::string SpecialLandModel::fillIn(std::string_view key, std::initializer_list<std::pair<const char*, int>> numbers) const {
    std::string words = context_.systemContext.text(key);
    for (const auto& [place, number] : numbers)
        words = base::replaceFirst(words, place, context_.viewMaster->getNumberFormatter().number(number));
    return words;
}

void SpecialLandModel::logComplete(const content::LevelsVO& round) const { log("level_complete", round, scores_.at(placeOf(round)).all()); }
void SpecialLandModel::logQuit(const content::LevelsVO& round, int coins) const { log("level_quit", round, coins); }

void SpecialLandModel::log(std::string_view action, const content::LevelsVO& round, int points) const {
    analytics::ZestBIEvents(context_.systemContext)
        .logSpecialLevel(action, round.uid, target_, points, seconds_,
                         static_cast<std::int64_t>(context_.kitchenController->gameElapsedTime()));
}

std::vector<std::string> SpecialLandModel::landCompleteReward() const {
    const content::LevelsVO* const last = context_.mapLocations->findSpecialWorldFinalLevel();
    if (!last || context_.playerDataPersistence->getPlayerScalar(claimed) > 0) return {};
    return bestOf(*last) > 0 ? firstRoundOf(*last).firstTimeReward : std::vector<std::string>();
}

bool SpecialLandModel::prizesAwait() const {
    const content::LevelsVO* const last = context_.mapLocations->findSpecialWorldFinalLevel();
    return last && bestOf(*last) == 0 && context_.playerDataPersistence->getPlayerScalar(claimed) == 0;
}

void SpecialLandModel::claimReward() {
    const std::vector<std::string> reward = landCompleteReward();
    if (reward.empty()) return;
    context_.playerDataPersistence->setPlayerScalar(claimed, 1);
    context_.scalarUtil->rewardScalars(reward);
}

}  // namespace levels
