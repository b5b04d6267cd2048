#pragma once
#include <algorithm>
#include <cstddef>
#include <string_view>

namespace commands {

// A command that the game server knows.
struct ServerApiCall {
    std::string_view action;
    std::string_view arguments = "";  // their names, in the order in which a sender gives the values
    enum class Sent {
        now,              // with the queue's next tick, unless commands are held
        batched,          // when enough others wait, or after a while
        byPlayers,        // now, but never from a device that is only simulated
        withoutPlayerId,  // now; all others carry the player's id as one more argument
    } sent = Sent::now;

    constexpr std::size_t argumentCount() const {
        return arguments.empty() ? 0 : 1 + static_cast<std::size_t>(std::count(arguments.begin(), arguments.end(), ' '));
    }
};

// All commands that the game sends after its login:
//
//     commands.send<PLAYER_PAY_TOLL>(gate->uid, tokens);
//
// The compiler counts the values.
using Sent = ServerApiCall::Sent;

// clang-format off
inline constexpr ServerApiCall
    // Levels, energy and the map
    PLAYER_START_LEVEL{"player.startLevel", "level"},
    PLAYER_SKIP_LEVEL{"player.skipLevel", "level", Sent::byPlayers},
    PLAYER_MAKE_PRODUCT{"player.makeProduct", "level customerOrder customer chainCount"},
    PLAYER_THROW_AWAY{"player.throwAway", "moneyLost"},
    PLAYER_END_LEVEL{"player.endLevel", "stars softCashEarned highScoresKey highScoresValue highScoresUpdated"},
    PLAYER_UPDATE_SUPPLIES{"player.updateSupplies", "supplies", Sent::byPlayers},
    PLAYER_ACTIVATE_LOCATION{"player.activateLocation", "locationName", Sent::byPlayers},
    PLAYER_UNLOCK_LOCATION{"player.unlockLocation", "locationUID"},
    PLAYER_LEVEL_SET_UNLOCK_STATUS{"player.level.setUnlockStatus", "levelUID unlockStatus"},
    PLAYER_PAY_TOLL{"player.payToll", "gateId subStarTokens", Sent::byPlayers},
    PLAYER_TIME_GATE_START{"player.startTimeGate", "staffUID", Sent::byPlayers},
    PLAYER_TIME_GATE_END{"player.endTimeGate", "staffUID speedUp", Sent::byPlayers},
    PLAYER_COMPLETE_GOAL{"player.completeGoal", "goalId rewardScalar rewardAmount", Sent::byPlayers},
    PLAYER_BUY_LAST_CHANCE{"player.buyLastChance", "subHardCash", Sent::byPlayers},
    PLAYER_USE_BOOST{"player.useBoost", "boostId", Sent::byPlayers},
    PLAYER_TOGGLE_POWERUP{"player.togglePowerUp", "powerup flag", Sent::byPlayers},
    PLAYER_RECEIVE_GIFT{"player.receiveGift", "giftId", Sent::byPlayers},
    PLAYER_REWARD_VOBI{"player.rewardVobi", "vobiRewardId rewardScalar rewardAmount", Sent::byPlayers},

    // The goals of a land, and the tutorial
    PLAYER_SET_ACTIVE_GOAL{"player.setActiveGrindableGoal", "locationUID activeGoals", Sent::batched},
    PLAYER_TRACK_GOAL{"player.trackGrindableGoal", "grindableGoalUID newAmount", Sent::batched},
    PLAYER_COMPLETE_LAND_GOAL{"player.completeGrindableGoal", "grindableGoalUID"},
    PLAYER_COLLECT_GOAL{"player.collectGrindableGoal", "grindableGoalUID"},
    PLAYER_TUT_START_SEQ{"player.startTutorialSeq", "tutorialSeqUID", Sent::batched},
    PLAYER_TUT_END_SEQ{"player.endTutorialSeq", "tutorialSeqUID", Sent::batched},
    PLAYER_TUT_START_STEP{"player.startTutorialStep", "tutorialStepUID", Sent::batched},
    PLAYER_TUT_END_STEP{"player.endTutorialStep", "tutorialStepUID", Sent::batched},

    // Purchases, power-ups and boosts
    PLAYER_PURCHASE{"player.purchaseScalar", "addAmount addScalar subAmount subScalar type doLogging", Sent::byPlayers},
    PLAYER_PURCHASE_POWERUP{"player.purchasePowerup", "powerupUID"},
    PLAYER_ACTIVATE_POWERUP{"player.activatePowerup", "powerupUID"},
    PLAYER_PURCHASE_UPGRADE{"player.purchaseUpgrade", "upgradeSetUID costScalars"},
    PLAYER_ACTIVATE_BOOST{"player.activateBoost", "powerupUID"},
    PLAYER_DEACTIVATE_BOOST{"player.endTimeEnergyRegenBoost", "powerupUID"},
    PLAYER_INCENTIVE_AD_REWARD{"player.incentiveAds.reward", "incentiveAdPrizeTableUID isMobile"},
    PLAYER_GET_MONEY_SPENT{"player.money.spent", "startDate endDate", Sent::byPlayers},
    PLAYER_VERIFY_STORE_RECEIPT{"player.moneyReceipt.verify", "vendorKey receipt transactionId productIdentifier purchaseItem app_locale"},
    PLAYER_VERIFY_RECEIPT{"player.moneyReceipt.verify", "vendorKey receipt extraParams"},
    PLAYER_GACHA_TURN{"player.gachaMachine.turn.get"},
    PALYER_GACHA_REWARDS{"player.gachaMachine.rewards.get", "turnNumber turnKey value"},

    // Staffing, gifts and friends
    PLAYER_STAFFING_GET_DATA{"player.getStaffing"},
    PLAYER_STAFFING_BUY{"player.buyStaffing", "subHardCash staffRewardId templateId", Sent::byPlayers},
    PLAYER_STAFFING_SEND_REQUEST{"player.staffing.sendRequests", "staffingUid templateId staff message rewardKey isMobile", Sent::byPlayers},
    PLAYER_STAFFING_ACCEPT_REQUEST{"player.staffing.acceptRequest", "requestId isMobile"},
    PLAYER_STAFFING_IGNORE_REQUEST{"player.staffing.ignoreRequest", "requestId isMobile"},
    PLAYER_KLV_EVENT_NOTIFIY{"klv.player.event.notify", "user_id events"},
    PLAYER_NEIGHBORS_GET_HIGHSCORES{"player.neighbors.getHighScores", "friendIds"},
    STRANGER_GIFT_REQUEST{"player.mobile.giftRequest", "giftUid"},
    STRANGER_GIFT_ACCEPT_ALL{"player.mobile.acceptAndSendAllRequests"},
    ACCEPT_GIFT_OR_REQUEST{"player.mobile.acceptGiftOrRequest", "requestId"},
    DECLINE_GIFT_OR_REQUEST{"player.mobile.declineGiftOrRequest", "requestId"},
    AWARD_PENDING_REQUEST{"player.mobile.awardPendingRequest", "requestId"},
    PLAYER_FACEBOOK_DESYNC{"player.mobile.facebookDesync"},
    PLAYER_REDEEM_CREATE{"player.redeem.create", "redeemUid"},
    PLAYER_REDEEM_CLAIM{"player.redeem.claim", "redeemCode"},
    PLAYER_TOS_RESPOND{"player.tos.respond", "accepted"},

    // Leaderboards
    LEADERBOARD_ADD_SCORE{"leaderboard.increment.user.score", "leaderboardId amount"},
    LEADERBOARD_TOP{"leaderboard.get.top.ranked.user", "leaderboardId"},
    LEADERBOARD_SCORE{"leaderboard.score", "leaderboardId", Sent::withoutPlayerId},
    LEADERBOARD_WINNERS{"leaderboard.winners", "leaderboardId"},
    LEADERBOARD_LAST_PARTICIPATED{"leaderboard.get.last.participated"},
    LEADERBOARD_REWARDS{"leaderboard.rewards"},

    // The player's values, and the content
    PLAYER_SET_STRINGS{"player.setStrings", "kvPairs"},
    PLAYER_SETSTRING{"player.setString", "scalar value"},
    PLAYER_GET_STATUS{"player.getScalars", "", Sent::byPlayers},
    PLAYER_CONTENT_GET{"player.content.get", "", Sent::batched},
    PLAYER_CONTENT_GET_MOBILE{"player.content.get.mobile", "", Sent::batched},
    PLAYER_NOTIFICATIONS_GET{"player.notifications.get", "force"},
    PLAYER_MULTIPURPOSE_DISPLAY{"player.multipurpose.display"},
    REGISTER_DEVICE_TOKEN{"notifications.registerDeviceToken", "applicationName deviceToken"},

    // Servers for tests
    TEST_PLAYER_INIT{"test.player.init", "createPlayer"},
    TEST_CONTENT_RESET{"test.player.content.reset"},
    TEST_CONTENT_ADD{"test.player.content.patches.add", "includeDefaultBaseContent patch"};
// clang-format on

// Asked before the login, when there is no queue yet.
inline constexpr const char *GET_SERVER_TIME = "auth.preauth.getServerTime",
                            *REGISTER_PLAYER = "auth.preauth.registerPlayerAndGetAuthToken",
                            *GET_PLAYER_SECRET = "auth.preauth.getPlayerSecret", *GET_AUTH_TOKEN = "auth.getAuthToken",
                            *MOBILE_FACEBOOK_INIT = "player.mobile.facebookInit";

// What PLAYER_PURCHASE buys: its "type". The newspaper's machines are "Appliances".
inline constexpr const char *PURCH_TYPE_PLAYER_SCALAR = "PlayerScalar", *PURCH_TYPE_POWERUPS = "PowerUps",
                            *PURCH_TYPE_PREM_INGS = "PremiumIngredients";

}  // namespace commands
