#pragma once
#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <string_view>

#include "analytics/bi_track.h"

namespace analytics {

// Money that came or went. `currency` is one of the player's values, `subtype` what it was about, `balance` what is there now.
struct Money {
    static constexpr std::int32_t noBalance = std::numeric_limits<std::int32_t>::min();

    std::string subtype, currency;
    std::int32_t amount = 0, balance = noBalance, levelSeq = -1;
};

// What a player did with a popup.
struct PopupStepEnum {
    static constexpr const char *POPUP_STEP_SHOW = "show", *POPUP_STEP_CONTINUE = "continue", *POPUP_STEP_CANCEL = "cancel";
};

// What the records of a login tell about the device: "os", and "brand" and "product" of a phone, or "browser" and "http_referer".
struct BiDeviceParams {
    static std::optional<NameValuesContainer> getDeviceBiParams(frame::SystemContext& context);  // nothing for what isn't known
};

// The records about what happens in the game, a line for each:
//
//     InGameBITracking(context).trackStarGate({gate->uid, "ps_star_tokens", 5, balance});
//
// Money is told at once, everything else with the next delivery. Before the tracker exists nothing happens.
class InGameBITracking {
public:
    using Text = std::string_view;
    static constexpr const char *IN_APP_PURCHASE = "in_app_purchase", *IN_APP_PURCHASE_RECEIVED = "in_app_purchase_received",
                                *PAYMENT_TYPE = "payment";

    explicit InGameBITracking(frame::SystemContext& context) : context_(context) {}

    void addVariableToMoney(Text key, const base::Value& value);  // one more pair for the next money record

    // What the player pays for
    void trackSkipLevel(const Money& money) { pay("skip_level", money); }
    void trackSuppliesTimer(const Money& money) { pay("energy_timer", money); }
    void trackPurchaseSupplies(const Money& money) { pay("purchase_supplies", money); }
    void trackPurchaseTokens(const Money& money, Text type = "") { pay(typed(type, "buy_fuel"), money); }
    void trackBuyLastChance(const Money& money) { pay("buy_last_chance", money); }
    void trackStaffing(const Money& money) { pay("staffing", money); }
    void trackTimeGateSpeedUp(const Money& money) { pay("staffing_timed_speedup", money); }
    void trackStarGate(const Money& money) { pay("star_gate", money); }
    void trackBuyMachine(const Money& money) { pay("buy_machine", money); }
    void trackBuyPremiumItem(const Money& money) { pay("buy_pi", money); }
    void trackBuySocialGiftItem(const Money& money) { pay("buy_social_gift", money); }
    void trackBuyPowerUp(const Money& money) { pay("buy_pow", money); }
    void trackBuyBoost(const Money& money, int level, Text levelId, Text type = "") {
        pay(typed(type, "buy_boost"), money, level, levelId);
    }
    void trackUpgradeIngredient(const Money& money, int level, Text levelId) { pay("upgrade_ingredient", money, level, levelId); }
    void trackUpgradeMachine(const Money& money, int level, Text levelId) { pay("upgrade_machine", money, level, levelId); }

    // What the player gets
    void trackReward(const Money& money) { earn("reward", money); }
    void trackLocationGoalCollected(const Money& money) { earn("location_goal", money); }
    void trackLevelComplete(const Money& money) { earn("level_complete", money); }
    void trackTeakReward(const Money& money) { earn("teak.rewarditem", money); }
    void trackIncentiveInviteRedeemSender(const Money& money) { earn("invite_code_sender", money); }
    void trackIncentiveInviteRedeemReceiver(const Money& money) { earn("invite_code_enter", money); }

    // Purchases with real money
    void trackMobilePayment(const Money& money, Text location = "");
    void trackMobilePurchase(const Money& money, Text location = "");

    // What the player does
    void trackGameAction(Text context, Text action, const base::Value& stats = {}, bool engaged = false);
    void trackPopupInteraction(Text action, Text context, Text message, Text affordable = "") {
        act({{"action", action}, {"context", context}, {"message", message}, {"affordable", affordable}});
    }
    void trackNewspaperAction(Text action, Text message = "") { act({{"context", "newspaper"}, {"action", action}, {"message", message}}); }
    void trackNewspaperOpen() { trackNewspaperAction("newspaper_open"); }
    void trackNewspaperPurchase(Text message) { trackNewspaperAction("newspaper_purchase", message); }
    void trackIncentiveAdAction(Text action, Text message) {
        act({{"context", "vungleIncentiveAd"}, {"action", action}, {"message", message}});
    }
    void trackIncentiveAdButtonClicked(Text message, int maxLevel);
    void trackTapjoyAction(Text action, Text message = "") { act({{"context", "tapjoy"}, {"action", action}, {"message", message}}); }
    void trackTajoyIASuccess(Text reward) { trackTapjoyAction("tapjoyIA_success", reward); }
    void trackTajoyIAFail() { trackTapjoyAction("tapjoyIA_fail"); }
    void trackHeyZapRewardIAFail() { trackTapjoyAction("HeyZap_Reward_Fail"); }

    // Games of chance, the newspaper and special lands: an action, or its money, which may be no value of the player. `tag` is
    // "game_action" or "money", for special lands "game_action" or "money_action".
    void trackGameActionGachaMachine(Text context, Text action, const Money& money) {
        act({{"context", context}, {"action", action}, {"currency", money.currency}, {"subtype", money.subtype}, {"amount", money.amount}});
    }
    void trackGachaMachineMoney(Text context, Text type, const Money& money) {
        record(BITrack::MONEY, {{"context", context}, {"type", type}, {"currency", money.currency}, {"amount", money.amount}});
    }
    void trackGachaReward(Text context, const Money& money);
    void trackIncentiveAdRewarded(const Money& money) {
        record(BITrack::MONEY, {{"type", "ia_reward"}, {"currency", money.currency}, {"amount", money.amount}});
    }
    void trackFirstLoginStats(int coins, int cash, int tokens);
    void trackGameActionMoneyEvents(Text context, Text action, Text type, Text tag = "game_action", const Money& money = {});
    void trackNewsPaperEvents(Text context, Text action, Text tag = "game_action", const Money& money = {}) {
        trackGameActionMoneyEvents(context, action, "newspaper", tag, money);
    }
    struct SpecialLand {
        std::string type, action, context, message;
        std::int32_t orderGoalNeeded = 0, orderGoalAttained = 0;
    };
    void trackSpecialLandGameAction(Text tag, const SpecialLand& event, const Money& money = {});

    // Who plays, on what, and what went wrong
    void trackError(Text reason, Text context, Text message = "") {
        record(BITrack::ERROR, {{"reason", reason}, {"context", context}, {"message", message}});
    }
    void trackWarning(Text reason, Text context, Text message) {
        record(BITrack::WARNING, {{"reason", reason}, {"context", context}, {"message", message}});
    }
    void trackClickedLink(bool isNewUser = false, Text viewNetwork = "", Text app = "", Text trackingCode = "", Text refId = "");
    void trackNetworkMappingInfo(Text secondaryUser, Text secondaryNetwork = "f") {
        record(BITrack::NETWORK_MAPPING_INFO, {{"secondary_user_id", secondaryUser}, {"secondary_network", secondaryNetwork}});
    }
    struct Device {
        std::int64_t timestamp = 0;
        std::string machine, model, osVersion, network, viewNetwork;
        std::string odin{}, openUdid{}, iosVendorId{}, iosAdvertisingId{}, mToken{}, imei{}, deviceId{};
    };
    void trackDeviceInfo(const Device& device);
    struct Login {
        std::string lastLogin{}, country{}, demographic{}, email{}, lastPaymentDate{}, deviceID{}, source{};
    };
    void trackSession(const Login& login, bool isNewUser = false);
    void trackPageview(Text context, bool engaged = false) {
        record(BITrack::PAGEVIEW, {{"location", context}, {"engaged", flag(engaged)}});
    }
    void trackPopup(Text step, Text trackingCode, bool engaged = false) {  // the step is one of PopupStepEnum
        record(BITrack::POPUP, {{"tracking_code", trackingCode}, {"step", step}, {"engaged", flag(engaged)}});
    }
    void trackStatChange(Text stat, double amount, Text context, Text action, bool engaged = false);

private:
    static std::string typed(Text type, Text plain) { return (type.empty() ? "" : std::string(type) + "_") + std::string(plain); }
    static const char* flag(bool engaged) { return engaged ? "1" : "0"; }

    void pay(Text type, const Money& money) { trackMoney(BITrack::MONEY, type, money, -1); }
    void pay(Text type, const Money& money, int level, Text levelId);
    void earn(Text type, const Money& money) { trackMoney(BITrack::MONEY, type, money, 1); }
    void trackMoney(BITrack::Tag tag, Text type, const Money& money, int sign);
    void act(const NameValuesContainer& pairs) { record(BITrack::GAME_ACTION, pairs); }
    void record(BITrack::Tag tag, const NameValuesContainer& pairs, bool now = false);

    frame::SystemContext& context_;
};

}  // namespace analytics
