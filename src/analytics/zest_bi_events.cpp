/*
 * Turns what happens in the game into tracking records. Loading steps go through loading_, money
 * through records_, and level results are gathered into stats and passed on as actions. initialize
 * creates the tracker if there is none, and this tracker also holds the marks for events that are
 * told only once. Methods that need the game context check for it, as events can come before the
 * game exists.
 */
#include "analytics/zest_bi_events.h"

#include <algorithm>
#include <array>

#include "base/numbers.h"
#include "base/text.h"
#include "commands/player_loader.h"
#include "content/meta_data.h"
#include "content/rows/tutorial_rows.h"
#include "content/scalar_util.h"
#include "frame/system_context.h"
#include "game/corvane_context.h"

namespace analytics {
namespace {

// logClientLoadStarted and logClientLoadEnded must use the same key, or the end finds no start
// time.
constexpr const char* clientTimer = "biEventsTimingClient";

// What was used and dropped: each under its own name.
void count(base::Value::Record& stats, const LevelResult& result) {
    // Uses are counted and loot is added up by name: a boost used twice gives 2, and loot of the
    // same name is added on top. The sums are written last and replace a field of the same name
    // that is already in stats.
    base::OrderedMap<double> sums;
    for (const std::string& boost : result.boostsUsed) sums[boost] += 1;
    for (const std::string& powerUp : result.powerupsUsed) sums[powerUp] += 1;
    for (const auto& [scalar, amount] : result.lootDropped) sums[scalar] += amount;
    for (const auto& [name, sum] : sums) stats[name] = sum;
}

}  // namespace

void ZestBIEvents::initialize(const base::Value& parameters) {
    // A tracker that is already there is kept and only initialized again, so its start times and
    // once-only marks aren't lost with a new object.
    if (!context_.tracker) context_.tracker = context_.own(std::make_unique<BITrack>(context_));
    const std::string browser = parameters["biViewNetworkBrowser"].textOr("f");
    context_.log->info(browser);
    context_.tracker->initialize({.userID = parameters["authId"].textOr("12345"),
                                  .appString = parameters["biTag"].textOr("dev_zestoria"),
                                  .networkID = "f",
                                  .appVersion = parameters["buildClientDistroVersion"].text(),
                                  .flushInterval = 1000,
                                  .language = parameters["locale"].textOr("en_US"),
                                  .viewNetworkBrowserID = browser});
}

void ZestBIEvents::logClientLoadStarted() {
    // Once the end was told, no timing is started, since nothing would take it out of startTimes
    // again. The step below is recorded all the same.
    if (context_.tracker && !context_.tracker->clientLoadEnded) loading_.startTiming(clientTimer);  // its end is told once
    loading_.trackPageLoadStep("client_load_initialized");
}

void ZestBIEvents::logClientLoadEnded() {
    // The tracker is tested before the exchange, so a call without a tracker doesn't use up the
    // mark. The first call with one sets it and takes the time; later calls do nothing.
    if (context_.tracker && !std::exchange(context_.tracker->clientLoadEnded, true))
        loading_.trackPageLoadStep("client_load_ended", loading_.getElapsedTimeMS(clientTimer));
}

void ZestBIEvents::logCanvasStepTiming(std::int64_t elapsed) {
    loading_.trackPageLoadStep("canvasStart");
    loading_.trackPageLoadStep("canvasEnd", elapsed);
}

void ZestBIEvents::logLevelComplete(Text level, const LevelResult& result) {
    Stats stats{{"level", level},
                {"level_seq", result.levelSeq},
                {"score", result.score},
                {"orderGoalAttained", result.orderGoalAttained},
                {"orderGoalNeeded", result.orderGoalNeeded},
                {"attempts", result.attempts},
                {"equipment", result.playerInventory}};
    count(stats, result);
    // The stars become part of the action: 3 stars give "level_complete_3star".
    engage(level, "level_complete_" + std::to_string(result.stars) + "star", std::move(stats));
}

void ZestBIEvents::logLevelFail(Text level, const LevelResult& result, bool notEnoughScore, bool notEnoughOrder, int starTokensEarned,
                                int previousStars) {
    // Both flags set give "both", a single one gives its own name, and none gives "unknown".
    const char* const reason = notEnoughOrder ? (notEnoughScore ? "both" : "order") : (notEnoughScore ? "score" : "unknown");
    Stats stats{{"level", level},
                {"level_seq", result.levelSeq},
                {"message", std::string("reason:") + reason},
                {"orderGoalAttained", result.orderGoalAttained},
                {"orderGoalNeeded", result.orderGoalNeeded},
                {"attempts", result.attempts},
                {"equipment", result.playerInventory}};
    count(stats, result);
    constexpr std::array<const char*, 4> subtypes = {"1", "2", "3", "pass"};
    // The subtype is picked by the stars the player had before: 0 gives "1", 2 gives "3", and 3
    // gives "pass". starTokensEarned only decides whether there is a subtype at all: a negative
    // number leaves it out, as do previousStars outside 0 to 3.
    if (starTokensEarned >= 0 && previousStars >= 0 && previousStars < static_cast<int>(subtypes.size()))
        stats["subtype"] = subtypes[static_cast<std::size_t>(previousStars)];
    engage(level, "level_complete_fail", std::move(stats));
}

void ZestBIEvents::logQuitLevel(Text level, const LevelResult& result) {
    Stats stats{{"orderGoalAttained", result.orderGoalAttained},
                {"orderGoalNeeded", result.orderGoalNeeded},
                {"coinGoalAttained", result.coinGoalAttained},
                {"attempts", result.attempts}};
    count(stats, result);
    act(level, "level_complete_quit", std::move(stats));
}

void ZestBIEvents::logSpecialLevel(Text action, Text level, int pointsNeeded, int points, int seconds, std::int64_t played) {
    // With 90 seconds and 45 played the message is "special_land_90_45"; without a positive number
    // of seconds it stays empty.
    const std::string times = "special_land_" + std::to_string(seconds) + "_" + std::to_string(played);
    logSpecialLandEvent(GAME_ACTION, {.type = "special_land",
                                      .action = std::string(action),
                                      .context = std::string(level),
                                      .message = seconds > 0 ? times : "",
                                      .orderGoalNeeded = pointsNeeded,
                                      .orderGoalAttained = points});
}

void ZestBIEvents::logGrindableGoalComplete(Text goal) {
    // A missing game context, content or row only costs the reward field; the completed goal is
    // reported anyway.
    const auto* metaData = context_.gameContext ? context_.gameContext->metaData : nullptr;
    const auto* row = metaData ? metaData->find<content::GrindableGoalVO>(goal) : nullptr;
    engage(goal, "gg_complete", row ? Stats{{"reward", base::join(row->completeReward, ",")}} : Stats{});
}

void ZestBIEvents::logNppDisplay() {
    // As with the client load, the mark is only used up when a tracker exists, so an early call
    // doesn't swallow the event.
    if (context_.tracker && !std::exchange(context_.tracker->nppDisplayed, true)) act("npp_ingame_button", "load");
}

void ZestBIEvents::logConnectToFB() { context_.log->info("User logged into facebook"); }

// Adds the level as an extra pair for money and returns records_, so that the money call can be
// chained directly behind it. Nothing else about money should be tracked in between, or the pair
// may end up in the wrong record.
InGameBITracking& ZestBIEvents::at(int maxLevel) {
    records_.addVariableToMoney("level", maxLevel);
    return records_;
}

void ZestBIEvents::logBuyPowerUpForCash(Text powerUp, int cash, int newBalance, int maxLevel, Text maxLevelId) {
    records_.addVariableToMoney("levelID", maxLevelId);
    at(maxLevel).trackBuyPowerUp(hard(powerUp, cash, newBalance));
}

void ZestBIEvents::logBuySuppliesForCash(Text currency, int cash, int newBalance, int amount, int newSupplies, int maxLevel) {
    at(maxLevel).trackPurchaseSupplies({"ps_supplies", std::string(currency), cash, newBalance});
    // The second record is the other side of the trade. trackPurchaseSupplies treats its amount as
    // paid, with sign -1, so supplies gained are passed negated: 5 new ones go in as -5.
    records_.trackPurchaseSupplies({"", "ps_supplies", -amount, newSupplies});
}

void ZestBIEvents::logBuyTokensForCash(int cash, int newBalance, int amount, int newTokens, int levelSeq, Text type) {
    // Without a game context or player loader the world counts as normal, and the tokens are
    // "ps_star_tokens".
    const bool normal =
        !context_.gameContext || !context_.gameContext->playerLoader || context_.gameContext->playerLoader->game.isNormalWorld();
    const std::string tokens = normal ? "ps_star_tokens" : "ps_special_tokens";
    // Again two records: the cash paid, with the tokens as its subtype, then the tokens gained as
    // a negated payment. Both carry the same type and levelSeq.
    records_.trackPurchaseTokens({tokens, "ps_hardCash", cash, newBalance, levelSeq}, type);
    records_.trackPurchaseTokens({"", tokens, -amount, newTokens, levelSeq}, type);
}

void ZestBIEvents::logBuyLastChance(Text level, Text currency, int cash, int newBalance, int numStars, const LevelResult& soFar,
                                    Text levelType) {
    records_.trackBuyLastChance({std::string(level), std::string(currency), cash, newBalance});
    constexpr std::array<const char*, 3> reasons = {"reason:fail", "reason:2star", "reason:3star"};
    // The payment above is recorded for any numStars, but the action and the popup record need a
    // reason, which exists only for 0 to 2: 0 gives "reason:fail", 1 gives "reason:2star".
    if (numStars < 0 || numStars > 2) return;
    const std::string reason = reasons[static_cast<std::size_t>(numStars)];
    act(level, "buy_last_chance",
        {{"message", reason},
         {"orderGoalAttained", soFar.orderGoalAttained},
         {"orderGoalNeeded", soFar.orderGoalNeeded},
         {"coinGoalAttained", soFar.coinGoalAttained},
         {"levelType", levelType},
         {"levelNumber", soFar.levelSeq}});
    logPopupInteraction(ACTION_MODAL_BUY_DIRECT, "last_chance_modal", "Last Chance is Accpted" + reason);
}

void ZestBIEvents::logSkipLevel(Text level, Text currency, int cash, int newBalance, int maxLevel, int attempts) {
    // The extra pairs have to be added before trackSkipLevel, which writes the money record.
    records_.addVariableToMoney("attempts", attempts);
    at(maxLevel).trackSkipLevel({std::string(level), std::string(currency), cash, newBalance});
}

void ZestBIEvents::logRewards(const std::vector<std::string>& rewards, Text level, int levelSeq) {
    const auto* values = context_.gameContext ? context_.gameContext->playerDataPersistence : nullptr;
    // The balances come from the player's values, so without them no reward is recorded.
    if (!values) return;
    for (const std::string& text : rewards) {
        const content::Scalar reward = content::ScalarUtil::splitScalarString(text);
        // The balance is read at the time of this call and not computed from the reward, so it
        // includes the reward only if that was credited before. Two rewards of the same uid show
        // the same balance.
        records_.trackReward(
            {std::string(level), reward.uid, base::toInt32(reward.amount), base::toInt32(values->getPlayerScalar(reward.uid)), levelSeq});
    }
}

}  // namespace analytics
