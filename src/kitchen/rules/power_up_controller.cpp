#include "kitchen/rules/power_up_controller.h"

#include <algorithm>

#include "analytics/zest_bi_events.h"
#include "base/has.h"
#include "base/text.h"
#include "commands/player_loader.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/rows/rule_rows.h"
#include "content/scalar_util.h"
#include "frame/key_dispatcher.h"
#include "game/corvane_context.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/rules/power_up_shows.h"
#include "map/worlds.h"
#include "reel/task_anim.h"
#include "social/leaderboard_model.h"
#include "stage/clip.h"

namespace kitchen {
namespace {

constexpr const char *valueEvent = "scalar_updated", *lootEvent = "loot_collected", *lessonEvent = "tut_seq_started";

}  // namespace

PowerUpController::PowerUpController(Kitchen& kitchen)
    : IKitchenObjectController(kitchen), shows_(std::make_unique<PowerUpShows>(kitchen)) {}
PowerUpController::~PowerUpController() = default;

// A level

void PowerUpController::init(reel::AnimList& animList) {
    context.kitchenController->purchasedBoosts.clear();
    context.dispatcher->addKeyListener(valueEvent, base::on<&PowerUpController::valueChanged>(this));
    context.dispatcher->addKeyListener(lootEvent, base::on<&PowerUpController::lootCollected>(this));
    // It allows no tap on a guest, and the kitchen would wait for one.
    context.dispatcher->addKeyListener(lessonEvent, base::on<&PowerUpController::stopAskingForCustomer>(this));
    constexpr std::int64_t onceAllListen = 1;
    reel::TaskAnim::make(animList, {.wait = onceAllListen})->addTask(base::on<&PowerUpController::startBoosts>(this));
}

void PowerUpController::destroy() {
    context.dispatcher->removeKeyListener(valueEvent, base::on<&PowerUpController::valueChanged>(this));
    context.dispatcher->removeKeyListener(lootEvent, base::on<&PowerUpController::lootCollected>(this));
    context.dispatcher->removeKeyListener(lessonEvent, base::on<&PowerUpController::stopAskingForCustomer>(this));
    for (const auto* const powerUp : temporary_) context.scalarUtil->setScalar(powerUp->uid, 0);
    onPowerupCustomerServed();
}

// Who hears of them

void PowerUpController::registerForPowerup(const std::string& modifier, Heard activated, Heard deactivated) {
    listeners_.push_back({modifier, std::move(activated), std::move(deactivated)});
}

void PowerUpController::tell(const content::PowerUpsVO& powerUp, Heard Listener::*happened) const {
    const char* const event = happened == &Listener::activated ? "_activated" : "_deactivated";
    for (const std::string& modifier : powerUp.modifier) {
        for (const Listener& listener : listeners_)
            if (listener.modifier == modifier) (listener.*happened)(modifier, powerUp);
        context.dispatcher->dispatchKeyEvent(modifier + event, powerUp.shared_from_this());
    }
}

double PowerUpController::bonus(std::string_view modifier, std::string_view type) const {
    double product = 1;
    for (const auto* const powerUp : running_)
        if (base::has(powerUp->modifier, modifier) && (type.empty() || powerUp->type == type)) product *= powerUp->bonusAmt;
    return product;
}

bool PowerUpController::isPowerUpActive(std::string_view uid) const {
    return std::any_of(running_.begin(), running_.end(), [&](const auto* each) { return each->uid == uid; });
}

bool PowerUpController::somethingShows() const { return shows_->running(); }
bool PowerUpController::letsTapsThrough() const { return shows_->letsTapsThrough(); }

// Power-ups

bool PowerUpController::activatePowerup(const content::PowerUpsVO& powerUp, const std::map<int, stage::Point>& served) {
    if (!kitchen.playing() || powerUp.type != "powerup" || isPowerUpActive(powerUp.uid) || context.scalarUtil->getScalar(powerUp.uid) < 1)
        return false;
    const bool takesTime = !servesOrFreezes(powerUp);
    // First of all: taking one makes others start that start by themselves.
    if (takesTime) running_.push_back(&powerUp);
    context.scalarUtil->subtractScalar(powerUp.uid, 1);
    if (!powerUp.isTemporary) context.playerLoader->commands.send<commands::PLAYER_ACTIVATE_POWERUP>(powerUp.uid);
    if (takesTime) {
        tell(powerUp, &Listener::activated);
        constexpr std::int64_t second = 1000;
        reel::TaskAnim::make(*kitchen.animList, {.wait = powerUp.duration * second})->addTask(base::guarded(this, [this, &powerUp] {
            end(powerUp);
        }));
    }
    if (!needsCustomer(powerUp)) shows_->playClip(powerUp, served);
    countUse(powerUp, usedPowerups);
    context.dispatcher->dispatchKeyEvent("powerup_activated", powerUp.shared_from_this());
    return true;
}

void PowerUpController::end(const content::PowerUpsVO& powerUp) {
    std::erase(running_, &powerUp);
    tell(powerUp, &Listener::deactivated);
}

void PowerUpController::countUse(const content::PowerUpsVO& powerUp, std::vector<std::string>& used) {
    used.push_back(powerUp.uid);
    analytics::ZestBIEvents(context.systemContext).logUsePowerUp(kitchen.levelRow.uid, powerUp.type, powerUp.uid);
    const auto [kind, counted] =
        powerUp.type == "boost" ? std::pair{"booster", "c_lb_booster_includes"} : std::pair{"powerup", "c_lb_powerup_includes"};
    if (base::has(base::split(context.metaData->getConstantsString(counted), ","), powerUp.uid))
        context.room<social::LeaderboardModel>().count("use", kind);
}

// Some start as soon as the player has them.
void PowerUpController::valueChanged(const std::string&, const base::Value& change) {
    const auto* const powerUp = context.metaData->find<content::PowerUpsVO>(change["uid"].text());
    if (powerUp && powerUp->autoActivate) activatePowerup(*powerUp);
}

// It is a present, also when it is one that others have to buy.
void PowerUpController::lootCollected(const std::string&, const base::Value& loot) {
    const auto* const powerUp = context.metaData->find<content::PowerUpsVO>(loot.text());
    if (!powerUp) return;
    if (powerUp->isTemporary) return void(purchasePowerUp(*powerUp));
    context.scalarUtil->rewardScalars(powerUp->purchaseReward);
    context.dispatcher->dispatchKeyEvent("powerup_purchased", powerUp->shared_from_this());
}

// Boosts help all through the level. They are chosen on its card, and that of a feast has none.

void PowerUpController::startBoosts() {
    if (context.worlds->isSpecialWorld()) return;
    const std::vector<const content::PowerUpsVO*> chosen = context.kitchenController->activeBoosts;
    for (const auto* const boost : chosen) {
        if (!base::has(kitchen.levelRow.powerups, boost->uid) || !useBoost(*boost)) continue;
        running_.push_back(boost);
        tell(*boost, &Listener::activated);
    }
    shows_->playCards(running_);
}

// One serves for several levels. It is taken when the last of them begins.
bool PowerUpController::useBoost(const content::PowerUpsVO& boost) {
    content::ScalarUtil& values = *context.scalarUtil;
    if (boost.type != "boost" || values.getScalar(boost.uid) <= 0) return false;
    const std::string levelsLeft = boost.uid + "_duration";
    const double left = values.getScalar(levelsLeft) > 0 ? values.getScalar(levelsLeft) : boost.duration;
    if (left <= 1) values.subtractScalar(boost.uid, 1);
    values.setScalar(levelsLeft, left <= 1 ? boost.duration : left - 1);
    context.playerLoader->commands.send<commands::PLAYER_ACTIVATE_POWERUP>(boost.uid);
    countUse(boost, usedBoosts);
    return true;
}

}  // namespace kitchen
