#include "game/launch_rewards.h"

#include <algorithm>
#include <cmath>

#include "analytics/in_game_bi_tracking.h"
#include "base/encoding.h"
#include "base/log.h"
#include "base/numbers.h"
#include "commands/player_values.h"
#include "content/meta_data.h"
#include "content/rows/reward_rows.h"
#include "content/scalar_util.h"
#include "game/corvane_context.h"
#include "map/map_event_handler.h"
#include "screens/popup_vobi_splash_page.h"
#include "start/startup_sequence.h"

namespace game {
namespace {

constexpr const char* usualPicture = "img_rewards";
constexpr const char* givenRequest = "givenRequest";  // on the device, until the start has ended: one that fails begins anew

struct Reward {
    std::string picture;
    int quantity = 0;  // 0: there is none
};

// Another game of the house sent the player here.
void rememberSender(CorvaneContext& context) {
    const base::Value& parameters = context.systemContext.parameters;
    const std::string game = parameters["xp_game_code"].text(), user = parameters["xp_user_id"].text(), key = "xp_" + game + "_user_id";
    if (game.empty() || user.empty() || context.metaData->getConstantsString("c_" + game).empty()) return;
    commands::IPlayerDataPersistence& values = *context.playerDataPersistence;
    if (values.getPlayerString(key).empty()) values.setPlayerString(key, user, true);
}

const content::VobiRewardsVO* rewardFor(const CorvaneContext& context, std::string_view scalar) {
    for (const auto* row : context.metaData->all<content::VobiRewardsVO>())
        if (row->scalar == scalar) return row;
    return nullptr;
}

// {"ps_softCash": 50}. Only what players can own, and never less than they have.
Reward fromNotification(CorvaneContext& context, const base::Value& rewards, const std::string& rewardId) {
    Reward given;
    for (const auto& [key, value] : rewards.entries()) {
        const double amount = value.number();
        if (!context.metaData->find<content::PlayerScalarVO>(key) || !std::isfinite(amount) || amount <= 0) {
            context.log->warning(".finishFirstTime: no reward: " + key + " " + value.text(), &context);
            continue;
        }
        const double sum = context.playerDataPersistence->getPlayerScalar(key) + amount;
        context.playerDataPersistence->setPlayerScalar(key, sum);
        if (const auto* const row = rewardFor(context, key)) {
            analytics::InGameBITracking(context.systemContext)
                .trackTeakReward({.subtype = rewardId, .currency = key, .amount = base::toInt32(amount), .balance = base::toInt32(sum)});
            return {row->image, base::toInt32(amount)};
        }
        given = {usualPicture, 1};
    }
    return given;
}

Reward fromLink(CorvaneContext& context, const base::Value& request) {
    if (request["status"].text() != "ok" || request["recipientRewardStatus"]["status"].text() != "ok") return {};
    const auto* const row = context.metaData->find<content::VobiRewardsVO>(request["eventName"].text());
    if (!row || row->scalar.empty()) {
        context.log->info(".checkVOBI: no meta data found for the eventName: " + request["eventName"].text(), &context);
        return {};
    }
    const double before = std::max(0.0, context.playerDataPersistence->getPlayerScalar(row->scalar));
    context.playerDataPersistence->setPlayerScalar(row->scalar, before + row->quantity, true);
    return {row->image, row->quantity};
}

Reward promised(CorvaneContext& context, const base::Value& request) {
    if (!request.has("response")) return fromLink(context, request);
    const std::string status = request["response"]["status"].text();
    const bool granted = status == "grant_reward";
    context.log->warning(std::string(".finishFirstTime: the reward is ") + (granted ? "granted: " : "not granted: ") + status, &context);
    if (!granted) return {};
    return fromNotification(context, base::parseJson(request["response"]["reward"].text()),
                            context.systemContext.parameters["teak_reward_id"].text());
}

}  // namespace

void giveLaunchRewards(CorvaneContext& context, base::Callback<void()> goOn) {
    rememberSender(context);
    platform::Store& device = *context.systemContext.sharedObject;
    context.dispatcher->once("startup_finished", [&device] { device.erase(givenRequest); });
    Reward reward;
    try {
        const std::string request = context.systemContext.parameters["vobiRequest"].text();
        context.addClue("finish_2");
        if (request.empty()) device.erase(givenRequest);  // of a start that was broken off
        // Tomorrow's may say the same, but has another id.
        const std::string given = request + context.systemContext.parameters["teak_reward_id"].text();
        if (!request.empty() && device.get(givenRequest).text() != given) {
            reward = promised(context, base::parseJson(request));
            device.set(givenRequest, given);
        }
    } catch (...) {
        context.log->warning(".finishFirstTime: error during VOBI parsing: " + base::exceptionText(), &context);
    }
    if (reward.quantity == 0) return goOn();
    context.systemContext.startupSeq->waitForPlayer();
    screens::PopupVobiSplashPage::show(context, reward.picture, reward.quantity, goOn);
}

void giveMessageReward(CorvaneContext& context, std::string_view rewards) {
    for (const auto& [key, value] : base::parseJson(rewards).entries()) {
        const auto* const row = rewardFor(context, key);
        const int amount = row ? std::min(value.toInt(), row->quantity) : 0;
        if (amount <= 0) {
            context.log->warning(".giveMessageReward: no reward: " + key + " " + value.text(), &context);
            continue;
        }
        context.scalarUtil->addScalar(key, amount, true);
        return context.mapEvents->addMapShownCallback(
            [&context, row, amount] { screens::PopupVobiSplashPage::show(context, row->image, amount, {}); });
    }
}

}  // namespace game
