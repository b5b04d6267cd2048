#include "kitchen/kitchen_mode.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <stdexcept>

#include "base/numbers.h"
#include "content/rows/level_rows.h"
#include "content/rows/rule_rows.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "guide/tutorial_controller.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/hud/kitchen_hud.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/rules/power_up_controller.h"
#include "kitchen/rules/twists.h"
#include "reel/anim_control.h"

namespace kitchen {
namespace {

constexpr std::int64_t noLimit = std::numeric_limits<std::int32_t>::max();
constexpr std::int64_t second = 1000;
constexpr const char* alarmSound = "snd_timer_alarm";
const std::vector<std::string> modifierKeys{"customer_spawn", "game_time"};

}  // namespace

KitchenModeTimer::KitchenModeTimer(Kitchen& kitchen) : kitchen_(kitchen), context_(kitchen.context) {}

void KitchenModeTimer::connect() {
    PowerUpController& powerUps = *kitchen_.powerUps;
    powerUps.registerForPowerup("customer_spawn", base::on<&KitchenModeTimer::customersBought>(this));
    powerUps.registerForPowerup("game_time", base::on<&KitchenModeTimer::timeBought>(this),
                                base::on<&KitchenModeTimer::boughtTimeEnds>(this));
    kitchen_.modifiers->registerModifierListeners(modifierKeys, this);
}

KitchenModeTimer::~KitchenModeTimer() { kitchen_.modifiers->unregisterModifierListeners(modifierKeys, this); }

void KitchenModeTimer::modifierActivated(const Modifier& modifier, ModifierData&) {
    if (modifier.modifierKey == "game_time") gainTime(modifier.modifierValue);
    if (modifier.modifierKey == "customer_spawn") spawnAtOnce(modifier.modifierValue, 0, modifier.target == "any" ? "" : modifier.target);
}

void KitchenModeTimer::customersBought(std::string_view, const content::PowerUpsVO& powerUp) {
    spawnAtOnce(powerUp.bonusAmt, base::toInt32(powerUp.bonusAmt));
}

void KitchenModeTimer::timeBought(std::string_view, const content::PowerUpsVO& powerUp) {
    extraTime_ = base::toInt32(powerUp.bonusAmt * second);
    kitchen_.hud->updateExtraGameTimeAnim(true);
}

bool KitchenModeTimer::isNormalGame() const { return !context_.practiceMode && !context_.tutorials->isShowing(); }

int KitchenModeTimer::levelTotalTime() const { return kitchen_.levelRow.time; }

void KitchenModeTimer::startGame() {
    if (!isNormalGame()) return;
    constexpr int shortLevel = 20;  // seconds, for whoever tests
    const int seconds = context_.shortenLevelDuration ? std::min(levelTotalTime(), shortLevel) : levelTotalTime();
    totalTime_ = seconds * second;
    currentTime_ = 0;
    previousTime_ = context_.animControl->time;
    if (!kitchen_.levelRow.world.empty()) totalTime_ += std::exchange(context_.kitchenController->endTimeExtra, 0);
    if (totalTime_ == 0) totalTime_ = noLimit;
}

bool KitchenModeTimer::timeIsUp() {
    const std::int64_t now = context_.animControl->time;
    const std::int64_t passed = now - std::exchange(previousTime_, now);
    if (context_.tutorials->isShowing()) return false;
    currentTime_ += passed;
    if (currentTime_ > nextTick_) {
        nextTick_ = currentTime_ + second;
        updateClock();
        kitchen_.twists->triggerTwist("level_time", shared_from_this());
    }
    if (!isNormalGame() || currentTime_ < gameTotalTime()) return false;
    timeLeft_ = currentTime_ - gameTotalTime();
    return true;
}

void KitchenModeTimer::updateClock() {
    timeLeft_ = gameTotalTime() - currentTime_;
    if (timeLeft_ > totalTime_) return;  // bought time runs first
    kitchen_.hud->updateExtraGameTimeAnim(false);
    if (!alarmSounded_ && timeLeft_ <= context_.audio->getSoundLength(alarmSound)) {
        alarmSounded_ = true;
        context_.audio->play(alarmSound);
    }
    kitchen_.hud->updateHudTimerPercentage(totalTime_ > 0 ? static_cast<double>(currentTime_ - extraTime_) / totalTime_ : 1);
}

void KitchenModeTimer::gainTime(double seconds) {
    currentTime_ = std::max<std::int64_t>(0, currentTime_ - base::toInt32(seconds * second));
    nextTick_ = currentTime_;
}

bool KitchenModeTimer::seatsUsed() const { return kitchen_.customers->customerSlotsUsed() > 0; }

bool KitchenModeTimer::hasSeatAmong(int seats) const {
    return kitchen_.customers->customerSlotsUsed() < seats && kitchen_.customers->hasFreeSlot();
}

// In a tutorial the guests come one by one, and the first one, who may bring a lesson along, waits for the cards of the boosts.
bool KitchenModeTimer::mayAskForCustomer() const {
    return hasSeatAmong(kitchen_.levelRow.openSeats) && (!context_.tutorials->isShowing() || !seatsUsed()) &&
           !kitchen_.powerUps->somethingShows();
}

bool KitchenModeTimer::isGameAlmostFinished() { return timeIsUp(); }
void KitchenModeTimer::onGameAlmostFinished() { kitchen_.customers->spawnWaitingCustomers(1); }
bool KitchenModeTimer::failedLevel() const { return !kitchen_.level->goalsComplete(); }

bool KitchenModeTimer::updateGame() {
    if (timeIsUp()) return !seatsUsed();
    if (mayAskForCustomer()) kitchen_.customers->makeCustomer();
    return false;
}

void KitchenModeTimer::startLastChance() {
    if (kitchen_.level->getOrderGoalAttained() < static_cast<int>(kitchen_.level->orderGoals().size()))
        kitchen_.customers->forceOrderGoalProduct();
}

void KitchenModeTimer::spawnAtOnce(double count, int atLeast, const std::string& preferred) {
    if (!kitchen_.playing()) return;
    kitchen_.customers->spawnWaitingCustomers();
    for (int i = 0; i < std::ceil(count); ++i)
        if (hasSeatAmong(std::max(kitchen_.levelRow.openSeats, atLeast))) kitchen_.customers->makeCustomer(true, {}, preferred);
}

KitchenModeSeat::KitchenModeSeat(Kitchen& kitchen, bool isTimed) : KitchenModeTimer(kitchen), isTimed_(isTimed) { showCustomersToCome(); }

int KitchenModeSeat::levelTotalTime() const { return isTimed_ ? kitchen_.levelRow.time : 0; }

void KitchenModeSeat::showCustomersToCome() {
    appeared_ = kitchen_.customers->customersAppearTotal();
    kitchen_.hud->updateHudCustomerAmount(std::max(0, kitchen_.levelRow.limit - appeared_));
}

Closing KitchenModeSeat::closedBy() const {
    return kitchen_.customers->customersAppearTotal() >= kitchen_.levelRow.limit ? Closing::guests : Closing::time;
}

bool KitchenModeSeat::isGameAlmostFinished() {
    return ranOutOfTime_ || (kitchen_.customers->customersAppearTotal() >= kitchen_.levelRow.limit && seatsUsed());
}

bool KitchenModeSeat::updateGame() {
    CustomerController& customers = *kitchen_.customers;
    if (timeIsUp()) {
        ranOutOfTime_ = true;
        if (!seatsUsed()) return true;
    } else if (customers.customerCreatedTotal() >= kitchen_.levelRow.limit) {
        if (!seatsUsed()) {
            context_.kitchenController->endTimeExtra = isTimed_ ? timeLeft_ : 0;
            return true;
        }
    } else if (mayAskForCustomer()) {
        customers.makeCustomer();
    }
    if (customers.customersAppearTotal() != appeared_) showCustomersToCome();
    return false;
}

KitchenModeLose::KitchenModeLose(Kitchen& kitchen, bool isCustomerLimited)
    : KitchenModeTimer(kitchen), isCustomerLimited_(isCustomerLimited) {
    showCounters();
}

void KitchenModeLose::showCounters() {
    const content::LevelsVO& level = kitchen_.levelRow;
    kitchen_.hud->updateHudCustomerAmount(std::max(0, level.limit - kitchen_.customers->customersFailed()));
    if (isCustomerLimited_) kitchen_.hud->updateHudCustomerLimit(std::max(0, level.limitMax - kitchen_.customers->customersServed()));
}

Closing KitchenModeLose::closedBy() const {
    if (kitchen_.customers->customersFailed() >= kitchen_.levelRow.limit) return Closing::lostGuests;
    return isCustomerLimited_ && kitchen_.customers->customersServed() >= kitchen_.levelRow.limitMax ? Closing::guests : Closing::time;
}

bool KitchenModeLose::isGameAlmostFinished() { return ranOutOfTime_ || (endReached() && seatsUsed()); }

bool KitchenModeLose::updateGame() {
    if (timeIsUp()) {
        ranOutOfTime_ = true;
        return !seatsUsed();
    }
    showCounters();
    if (endReached()) return !seatsUsed();
    if (mayAskForCustomer()) kitchen_.customers->makeCustomer(false, base::on<&KitchenModeLose::customerCame>(this));
    return false;
}

// Each so-manieth guest brings less patience along than those before.
void KitchenModeLose::customerCame(int slot) {
    constexpr double leastPatience = 0.001;
    CustomerController& customers = *kitchen_.customers;
    const double patience = customers.getCustomerPatience(slot) * decay_;
    if (++spawnCount_ >= kitchen_.levelRow.impDecayRate) {
        spawnCount_ = 0;
        decay_ = std::max(leastPatience, decay_ * kitchen_.levelRow.impDecay);
    }
    customers.setCustomerPatience(slot, patience, true);
}

std::shared_ptr<KitchenModeTimer> makeGameMode(Kitchen& kitchen) {
    using Make = std::shared_ptr<KitchenModeTimer> (*)(Kitchen&);
    static const std::map<std::string_view, Make> types{
        {"timer", [](Kitchen& k) { return std::make_shared<KitchenModeTimer>(k); }},
        {"seat", [](Kitchen& k) -> std::shared_ptr<KitchenModeTimer> { return std::make_shared<KitchenModeSeat>(k, false); }},
        {"timer_seat", [](Kitchen& k) -> std::shared_ptr<KitchenModeTimer> { return std::make_shared<KitchenModeSeat>(k, true); }},
        {"lose", [](Kitchen& k) -> std::shared_ptr<KitchenModeTimer> { return std::make_shared<KitchenModeLose>(k, false); }},
        {"lose_timer", [](Kitchen& k) -> std::shared_ptr<KitchenModeTimer> { return std::make_shared<KitchenModeLose>(k, false); }},
        {"lose_limit", [](Kitchen& k) -> std::shared_ptr<KitchenModeTimer> { return std::make_shared<KitchenModeLose>(k, true); }},
    };
    const auto type = types.find(kitchen.levelRow.limitType);
    if (type == types.end())
        throw std::runtime_error("KitchenStateMachine._initStartState unsupported limit type: " + kitchen.levelRow.limitType);
    const auto mode = type->second(kitchen);
    mode->connect();
    return mode;
}

}  // namespace kitchen
