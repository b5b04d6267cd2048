#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "analytics/in_game_bi_tracking.h"
#include "analytics/load_bi_tracking.h"
#include "base/ordered_map.h"

namespace analytics {

// How a level went.
struct LevelResult {
    std::int32_t levelSeq = 0, stars = 0, score = 0, coinGoalAttained = 0;
    std::int32_t orderGoalAttained = 0, orderGoalNeeded = 0, attempts = 0;
    std::vector<std::string> boostsUsed{}, powerupsUsed{};
    base::OrderedMap<double> lootDropped{};  // by the player's value
    std::string playerInventory{};
};

// The events of the game. Whoever lets one happen calls its line here, and knows nothing of records and tags:
//
//     ZestBIEvents(context).logNotEnoughSupplies(level->uid);
class ZestBIEvents {
public:
    using Text = std::string_view;
    static constexpr const char *ACTION_MODAL_ACCEPTED = "modal_accepted", *ACTION_MODAL_ASK_FRIENDS = "modal_askFriends",
                                *ACTION_MODAL_CLOSED = "modal_closed", *ACTION_MODAL_BUY_DIRECT = "modal_purchase",
                                *ACTION_MODAL_SHOWN = "modal_shown", *ACTION_MODAL_WATCH_AD = "modal_watch";
    static constexpr const char *GAME_ACTION = "game_action", *MONEY_ACTION = "money_action";  // kinds of special land events

    explicit ZestBIEvents(frame::SystemContext& context) : context_(context), records_(context), loading_(context) {}

    // Starts the tracker of a game in a page; phones and desktops start their own.
    void initialize(const base::Value& parameters);

    // Loading
    void logClientLoadStarted();
    void logClientLoadEnded();  // once in a run
    void logGameLoadStart(Text key) { loading_.trackGameLoadingStart(key); }
    void logGameLoadEnd(Text key) { loading_.trackGameLoadingEnd(key); }
    void forgetGameLoad(Text key) { loading_.forgetGameLoading(key); }
    void logDataLoadStart(Text key) { loading_.trackDataLoadingStart(key); }
    void logDataLoadEnd(Text key) { loading_.trackDataLoadingEnd(key); }
    void logCanvasStepTiming(std::int64_t elapsed);

    // Levels
    void logLevelStart(Text level, int levelNumber, bool replay, bool boostUsed) {
        engage(level, "level_start", {{"level", levelNumber}, {"replay", replay}, {"boostUsed", boostUsed}});
    }
    void logLevelComplete(Text level, const LevelResult& result);
    // `starTokensEarned` in this attempt, `previousStars` before it
    void logLevelFail(Text level, const LevelResult& result, bool notEnoughScore, bool notEnoughOrder, int starTokensEarned = 0,
                      int previousStars = 0);
    void logQuitLevel(Text level, const LevelResult& result);
    // A round of a feast has begun ("level_start"), has been cooked ("level_complete") or left ("level_quit"). `seconds` are those of all
    // rounds until now, `played` the milliseconds of this one.
    void logSpecialLevel(Text action, Text level, int pointsNeeded = 0, int points = 0, int seconds = 0, std::int64_t played = 0);
    void logScoreValue(Text level, int coins) { engage(level, "score_value", {{"coins", coins}, {"level", level}}); }
    void logNewHighScore(Text level) { engage(level, "new_high_score", {{"level", level}}); }
    void logLeaderboardPass(Text level) { engage(level, "leaderboard_pass", {{"level", level}}); }
    void logPowerUpUsed(Text level) { engage(level, "power_up_used", {{"level", level}}); }
    void logUsePowerUp(Text level, Text type, Text uid) {
        engage(level, "power_up_used", {{"level", level}, {"type", type}, {"uid", uid}});
    }
    void logPremiumIngredientUsed(Text level) { engage(level, "prem_ing_used", {{"level", level}}); }
    void logDooberDropped(Text level, Text type) { engage(level, "collection_" + std::string(type) + "_dropped"); }
    void logOysterClicked(Text level, Text reward) {
        engage(level, "twist_oyster_clicked", {{"message", "reward:" + std::string(reward)}});
    }
    void logFortuneCookieClicked(Text level, int reward) {
        engage(level, "twist_fortune_clicked", {{"message", "reward:" + std::to_string(reward)}});
    }
    void logRateGameResponse(Text level, Text choice, int numTimesShown = 0) {
        engage(level, "rate_game_" + std::string(choice) + "_selected", {{"numTimesShown", numTimesShown}});
    }
    void logPracticeModePlay() { engage("", "practice_mode_play", {{"level", "na"}}); }
    void logPracticeModeSkip() { act("", "practice_mode_skip", {{"level", "na"}}); }
    void logPracticeModePlayFirst() { act("", "practice_mode_play_1st", {{"level", "na"}}); }
    void logPracticeModeSkipFirst() { act("", "practice_mode_skip_1st", {{"level", "na"}}); }

    // Map, gates, goals and stories
    void logNotEnoughSupplies(Text level) { act(level, "not_enough_energy"); }
    void logNotEnoughSpecialToken(Text level) { act(level, "not_enough_specialToken"); }
    void logStaffingGatePopupShown(Text gate) { act(gate, "modal_shown"); }
    void logStaffingRequest(Text request) { engage(request, "staffing_request", {{"level", "na"}}); }
    void logStaffingComplete(Text location) { engage(location, "staffing_complete", {{"locationId", location}}); }
    void logTimeGateWaitComplete(Text location) { engage(location, "time_gate_wait_complete", {{"locationId", location}}); }
    void logTimeGateSpeedupComplete(Text location) { engage(location, "time_gate_speedup_complete", {{"locationId", location}}); }
    void logFuelGate(Text gate, int newBalance) { act(gate, "gate", {{"gateId", gate}, {"newBalance", newBalance}}); }
    void logGrindableGoalComplete(Text goal);
    void logTutorialStepComplete(Text step) { act(step, "tutorial_step_complete", {{"level", "na"}}); }
    void logTutorialGroupComplete(Text step) { act(step, "tutorial_group_complete", {{"level", "na"}}); }
    void logStoryStepComplete(Text story) { act(story, "story_step_complete", {{"level", "na"}}); }
    void logStorySkip(Text story) { act(story, "story_skip", {{"level", "na"}}); }
    void logSpecialLandEvent(Text kind, const InGameBITracking::SpecialLand& event, const Money& money = {}) {
        records_.trackSpecialLandGameAction(kind, event, money);
    }

    // Popups, offers and friends
    void logPopupInteraction(Text action, Text context, Text message = "", Text affordable = "") {
        records_.trackPopupInteraction(action, context, message, affordable);
    }
    void logNppDisplay();  // once in a run
    void logNppClick() { act("npp_ingame_button", "click"); }
    void logNewspaperOpen() { records_.trackNewspaperOpen(); }
    void logBuyFromNewspaper(Text type, Text item) {
        records_.trackNewspaperPurchase("purchase: " + std::string(type) + "_" + std::string(item));
    }
    void logIncentiveInviteShare() { act("incent_clipboard", "button_click"); }
    void logCollectFinalSocialGift(Text item) { act(item, "gifting_reward_collect"); }
    void logFriendCount(int count) { engage(std::to_string(count), "friend_count", {{"level", "na"}}); }
    void logConnectToFB();
    void logIncentiveAd(Text action, Text message = "") { records_.trackIncentiveAdAction(action, message); }
    void logIncentiveAdRewarded(Text currency, int amount) { records_.trackIncentiveAdRewarded({"", std::string(currency), amount}); }
    void logTapjoyIASuccess(Text reward = "") { records_.trackTajoyIASuccess(reward); }
    void logTapjoyIAFail() { records_.trackTajoyIAFail(); }
    void logHeyZapRewardIAFail() { records_.trackHeyZapRewardIAFail(); }

    // Money. `newBalance`: what is left of it
    void logBuyApplianceForCash(Text appliance, int cash, int newBalance, int maxLevel) {
        at(maxLevel).trackBuyMachine(hard(appliance, cash, newBalance));
    }
    void logBuyApplianceForCoin(Text appliance, int coins, int newBalance, int maxLevel) {
        at(maxLevel).trackBuyMachine(soft(appliance, coins, newBalance));
    }
    void logUpgradeApplianceForCash(Text appliance, int cash, int newBalance, int maxLevel) {
        logBuyApplianceForCash(appliance, cash, newBalance, maxLevel);
    }
    void logUpgradeApplianceForCoin(Text appliance, int coins, int newBalance, int maxLevel) {
        logBuyApplianceForCoin(appliance, coins, newBalance, maxLevel);
    }
    void logBuyPowerUpForCash(Text powerUp, int cash, int newBalance, int maxLevel, Text maxLevelId);
    void logBuyPremiumIngredientForCash(Text item, int cash, int newBalance) { records_.trackBuyPremiumItem(hard(item, cash, newBalance)); }
    void logBuyPremiumIngredientForCoin(Text item, int coins, int newBalance, int maxLevel) {
        at(maxLevel).trackBuyPremiumItem(soft(item, coins, newBalance));
    }
    void logBuyTimeGateSpeedUp(Text location, int cash, int newBalance) { records_.trackTimeGateSpeedUp(hard(location, cash, newBalance)); }
    void logBuyStaffingSlotForCash(Text location, int cash, int newBalance) { records_.trackStaffing(hard(location, cash, newBalance)); }
    void logBuySocialGift(Text item, int cash, int newBalance) { records_.trackBuySocialGiftItem(hard(item, cash, newBalance)); }
    void logBuySuppliesForCash(Text currency, int cash, int newBalance, int amount, int newSupplies, int maxLevel);
    void logBuyTokensForCash(int cash, int newBalance, int amount, int newTokens, int levelSeq = -1, Text type = "");
    void logBuyLastChance(Text level, Text currency, int cash, int newBalance, int numStars, const LevelResult& soFar, Text levelType);
    void logSkipLevel(Text level, Text currency, int cash, int newBalance, int maxLevel, int attempts);
    void logTollBoothPaid(Text gate, int tokens, int newBalance) {
        records_.trackStarGate({std::string(gate), "ps_star_tokens", tokens, newBalance});
    }
    void logEarnCoins(Text level, int coins, int newBalance) { records_.trackLevelComplete(soft(level, coins, newBalance)); }
    void logSuppliesEarned(Text reason, int delta, int newBalance) {
        records_.trackSuppliesTimer({std::string(reason), "ps_supplies", delta, newBalance});
    }
    void logLevelRewardsSupplies(Text level, int amount, int newBalance) {
        records_.trackReward({std::string(level), "ps_supplies", amount, newBalance});
    }
    void logRewards(const std::vector<std::string>& rewards, Text level = "", int levelSeq = -1);  // "5*ps_softCash"
    void logGrindableGoalCollected(Text goal, Text currency, int amount, int newBalance) {
        records_.trackLocationGoalCollected({std::string(goal), std::string(currency), amount, newBalance});
    }
    void logFirstLoginStats(int coins, int cash, int tokens) { records_.trackFirstLoginStats(coins, cash, tokens); }

private:
    using Stats = base::Value::Record;

    void act(Text context, Text action, Stats stats = {}) { records_.trackGameAction(context, action, std::move(stats)); }
    void engage(Text context, Text action, Stats stats = {}) { records_.trackGameAction(context, action, std::move(stats), true); }
    static Money hard(Text subtype, int amount, int balance) { return {std::string(subtype), "ps_hardCash", amount, balance}; }
    static Money soft(Text subtype, int amount, int balance) { return {std::string(subtype), "ps_softCash", amount, balance}; }
    InGameBITracking& at(int maxLevel);

    frame::SystemContext& context_;
    InGameBITracking records_;
    LoadBITracking loading_;
};

}  // namespace analytics
