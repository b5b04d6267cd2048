#include "kitchen/rules/settlement.h"

#include <algorithm>
#include <string>
#include <vector>

#include "analytics/zest_bi_events.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/player_loader.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/scalar_util.h"
#include "frame/clock.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "guide/grindable_goals_controller.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/rules/level_model.h"
#include "kitchen/rules/level_records.h"
#include "kitchen/rules/player_frustration.h"
#include "kitchen/rules/power_up_controller.h"
#include "levels/level_popups.h"
#include "levels/special_land_model.h"
#include "map/high_scores.h"
#include "map/locations.h"
#include "map/worlds.h"
#include "services/adjust_controller.h"
#include "shell/inative_shell.h"
#include "social/achievements_controller.h"
#include "social/leaderboard_model.h"

namespace kitchen {
namespace {

constexpr const char *coinsType = "ps_softCash", *tokensType = "ps_star_tokens", *suppliesType = "ps_supplies";

class Settlement {
public:
    explicit Settlement(Kitchen& kitchen)
        : kitchen_(kitchen),
          context_(kitchen.context),
          row_(kitchen.levelRow),
          level_(*kitchen.level),
          coins_(kitchen.lootDrops->getAmount(coinsType)) {}

    void settleLevel() {
        level_.levelWon = level_.goalsComplete();  // the last coins may have come after the end
        tellServer(level_.starsEarned(), isHighScoreUpdated(), "ps_highs", false);
        level_.isNewLevel = level_.previousStars() == 0 && level_.starsEarned() > 0;
        payRewards();
        storeStars();
        tellTutorials();
        log();
        tellAchievements();
        context_.room<social::LeaderboardModel>().levelEnded(level_.goalsComplete());
        if (level_.levelWon) context_.room<services::AdjustController>().trackLevelEvent(row_.levelSeq);
        tellPageHowItWent();
        context_.grindableGoals->trackCompleteLevel(kitchen_);  // before the next land may open: it counts for this one
        if (!level_.levelWon) countDefeat();
        showResult();
    }

    // Rounds pay nothing: the feast does, when all three are over.
    void settleRound() {
        const bool record = context_.kitchenController->feasts->endRound(row_, levels::SpecialLandModel::pointsOf(kitchen_));
        constexpr int passed = 1;
        tellServer(passed, record, "ps_special_highs", record);
        level_.isNewLevel = level_.previousStars() == 0 && level_.starsEarned() > 0;
        storeStars();
        level_.levelWon = record || row_.roundSeq < levels::SpecialLandModel::rounds;
        social::LeaderboardModel& boards = context_.room<social::LeaderboardModel>();
        if (record) boards.levelEnded(true);
        if (!level_.levelWon) boards.feastLost();
        if (record || !level_.levelWon) tellPageHowItWent();
        showResult();
    }

private:
    void tellServer(int stars, bool record, const char* highScoresKey, bool highScoresUpdated) {
        const auto scores = record ? base::Value(context_.scalarUtil->getString(highScoresKey)) : base::Value();
        context_.playerLoader->kitchenCommands.endLevelCommand(stars, coins_, record ? base::Value(highScoresKey) : base::Value(), scores,
                                                               highScoresUpdated);
    }

    bool isHighScoreUpdated() {
        const int index = row_.levelSeq - 1, best = context_.highScores->getUserHighScore(index);
        if (index < 0 || best >= coins_) return false;
        level_.isNewBest = best > 0;
        context_.highScores->setUserHighScore(coins_, index);
        return true;
    }

    void payRewards() {
        using content::ScalarUtil;
        std::vector<std::string> rewards = level_.besides = level_.firstTimeRewards();
        for (const auto& [type, amount] : kitchen_.lootDrops->getAllLoopDrops())
            rewards.push_back(ScalarUtil::buildScalarString(amount, type));
        if (level_.starsTokensEarned() > 0) {
            const content::MetaData& metaData = *context_.metaData;
            const double room = std::max(0.0, metaData.getConstantsNumber("c_supplies_max") - context_.scalarUtil->getScalar(suppliesType));
            rewards.push_back(ScalarUtil::buildScalarString(level_.starsTokensEarned(), tokensType));
            const double supplies = std::min(metaData.getConstantsNumber("c_supplies_awarded"), room);
            rewards.push_back(ScalarUtil::buildScalarString(supplies, suppliesType));
            if (supplies > 0) level_.besides.push_back(rewards.back());
        }
        context_.scalarUtil->rewardScalars(rewards);

        std::erase_if(rewards, [](const std::string& reward) {
            const auto isAbout = [&](const char* type) { return base::contains(reward, type); };
            return !isAbout(coinsType) && !isAbout("ps_hardCash") && !isAbout(suppliesType) && !isAbout(tokensType);
        });
        analytics::ZestBIEvents(context_.systemContext).logRewards(rewards, row_.uid, row_.levelSeq);
    }

    void storeStars() { context_.scalarUtil->setScalar(row_.uid + "_stars", level_.previousStars() + level_.starsTokensEarned()); }

    void tellTutorials() {
        const std::string flag = level_.levelWon ? "tut_level_won" : "tut_level_fail";
        context_.scalarUtil->setTutScalar(flag + "_" + row_.uid, 1);
        context_.scalarUtil->setTutScalar(flag, 1);
        if (!level_.levelWon && maySkip()) context_.scalarUtil->setTutScalar("tut_level_fail_skip_level", 1);
    }

    // This defeat isn't counted yet.
    bool maySkip() const {
        const content::MetaData& metaData = *context_.metaData;
        return metaData.getConstantsBoolean("c_skip_level_enabled") && row_.levelSeq == context_.mapLocations->highestLevel() &&
               context_.scalarUtil->getScalar("ps_fails") >= metaData.getConstantsNumber("c_level_fail_attempt") - 1;
    }

    void countDefeat() const {
        if (context_.mapLocations->starsOf(row_.uid) < 1) context_.scalarUtil->addScalar("ps_fails", 1, true);
        PlayerFrustration(context_).addLevelLosses(row_.uid);
    }

    void log() {
        const analytics::LevelResult result = resultOf(kitchen_);
        analytics::ZestBIEvents events(context_.systemContext);
        if (level_.levelWon) return events.logLevelComplete(row_.uid, result);
        const bool notEnoughCoins = !level_.coinGoals().empty() && coins_ < level_.coinGoals().front();
        events.logLevelFail(row_.uid, result, notEnoughCoins, result.orderGoalAttained < result.orderGoalNeeded, result.stars,
                            level_.previousStars());
    }

    void tellAchievements() {
        constexpr int allStars = 3;
        social::AchievementsController& achievements = *context_.nativeShell->achievementsController;
        const auto* const land = context_.mapLocations->getLocationByLevel(row_.uid);
        if (land && level_.starsEarned() == allStars) achievements.landThreeStarsAllLevels(*land);
        if (const auto boosts = kitchen_.powerUps->usedBoosts.size()) achievements.poweredUp(static_cast<int>(boosts));
    }

    void tellPageHowItWent() const {
        if (level_.levelWon) return tellPage(kitchen_, "level_complete_" + std::to_string(level_.starsEarned()) + "star");
        std::vector<std::string> missing;
        for (const OrderGoal& goal : level_.orderGoals())
            if (!goal.isCompleted()) missing.push_back(goal.currRequirementUID);
        const bool lacksOrders = level_.getCoinGoalAttained() && !missing.empty();
        tellPage(kitchen_, "level_complete_fail", "reason:" + (lacksOrders ? base::join(missing, ",") : "score"));
    }

    // In the next frame: a phone may be out of sight, and the fanfare waits until the player is back.
    void showResult() {
        if (level_.levelWon) context_.mapLocations->unlockNextLevel();
        const auto show = [&context = context_, fanfare = level_.levelWon ? "snd_end_passed" : "snd_end_failed"] {
            context.kitchenController->playKitchenMusic(false);  // the fanfare stands alone
            context.audio->play(fanfare);
            levels::showResult(context);
        };
        context_.clock->schedule(base::guarded(&kitchen_, show), 0);
    }

    Kitchen& kitchen_;
    game::CorvaneContext& context_;
    const content::LevelsVO& row_;
    LevelController& level_;
    const int coins_;
};

}  // namespace

void settle(Kitchen& kitchen) {
    Settlement settlement(kitchen);
    kitchen.context.worlds->isNormalWorld() ? settlement.settleLevel() : settlement.settleRound();
}

}  // namespace kitchen
