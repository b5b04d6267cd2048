#include "kitchen/customers/customer_model.h"

#include <algorithm>
#include <utility>

#include "content/meta_data.h"
#include "content/rows/customer_rows.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/level_rows.h"
#include "content/scalar_util.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "guide/grindable_goals_controller.h"
#include "guide/tutorial_controller.h"
#include "kitchen/avatar_controller.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/customer_view.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_view.h"
#include "kitchen/machines/machine_controller.h"
#include "kitchen/rules/level_model.h"
#include "kitchen/rules/modifiers.h"
#include "map/worlds.h"
#include "reel/task_anim.h"
#include "social/leaderboard_model.h"

namespace kitchen {
namespace {

constexpr double heartStep = 0.5;
constexpr double second = 1000;

// While a guest with "@baroness" is there, all who come bring this twist along, and nobody else does.
struct SelfSpawn {
    const char* uid;
    void adjust(std::vector<std::string>& twists, bool wanted) const {
        const auto found = std::find(twists.begin(), twists.end(), uid);
        if (wanted && found == twists.end()) twists.emplace_back(uid);
        if (!wanted && found != twists.end()) twists.erase(found);
    }
};
constexpr SelfSpawn selfSpawnTrigger{"trig_customer_spawn_self"}, selfSpawnEffect{"eff_customer_spawn_self"};

}  // namespace

CustomerModel::CustomerModel(Kitchen& kitchen, const content::CustomerVO& customerVO, Orders orders, int slot,
                             std::shared_ptr<CustomerView> view)
    : customerVO(customerVO),
      slot(slot),
      modifierList(std::make_shared<ModifierList>(*kitchen.context.metaData, base::on<&CustomerModel::modifierActivated>(this),
                                                  base::on<&CustomerModel::modifierDeactivated>(this))),
      kitchen_(kitchen),
      context_(kitchen.context),
      view_(std::move(view)),
      orders_(std::move(orders)),
      numberHearts_(maxHearts()),
      patience_(customerDefaultPatience()) {}

// Life

void CustomerModel::start() {
    CustomerController& customers = *kitchen_.customers;
    std::vector<std::string> triggers = customerVO.twistTrigger, effects = customerVO.twistEffect;
    if (customerVO.hasTag("@baroness")) {
        customers.addToBaronessCustomer(*this);
    } else {
        const bool baronessIsHere = customers.isBaronessCustomerPresent();
        selfSpawnTrigger.adjust(triggers, baronessIsHere);
        selfSpawnEffect.adjust(effects, baronessIsHere);
        if (baronessIsHere) heartStatus_ = "green";
    }
    twists_ = kitchen_.twists->registerTwists(triggers, effects, shared_from_this());
}

bool CustomerModel::step() {
    if (isWaiting() && context_.tutorials->isEnabled() && context_.tutorials->isShowing()) return false;
    if (time() < nextUpdate_) return false;
    // What he does when the time of a state is over. Whoever is gone only waits for his drops to be collected.
    static constexpr void (CustomerModel::*next[])() = {&CustomerModel::decide,    &CustomerModel::order,      &CustomerModel::wait,
                                                        &CustomerModel::wait,      &CustomerModel::celebrated, &CustomerModel::leaveServed,
                                                        &CustomerModel::leaveAngry};
    if (state_ == STATE_LEAVING) return !kitchen_.lootDrops->isDropInSlot(slot);
    const auto action = next[state_];
    try {
        (this->*action)();
    } catch (...) {
        nextUpdate_ = 0;  // once more in the next frame; who fails again is gone
        throw;
    }
    return false;
}

void CustomerModel::finish() {
    kitchen_.twists->unregisterTwists(twists_);
    kitchen_.customers->removeFromBaronessCustomer(*this);
    if (alist && !alist->ended()) kitchen_.customers->destroyCustomer(slot);  // when the level ends, everybody stays where he is
}

void CustomerModel::enter(CustomerState state) {
    state_ = state;
    view_->setState(state, heartStatus_);
}

void CustomerModel::triggerTwist(const char* trigger) { kitchen_.twists->triggerTwist(trigger, shared_from_this()); }

void CustomerModel::decide() {
    nextUpdateTime(customerVO.decisiveness * second);
    enter(STATE_PREORDER);
    context_.scalarUtil->setTutScalar("tut_customer_" + customerVO.uid, 1);
    triggerTwist("customer_spawn");
}

void CustomerModel::order() {
    context_.audio->play("snd_customer_order");
    nextUpdateTime(heartTickTime());
    tellTutorials();
    if (context_.productDebuggingOn) logProductsOrdered();
    enter(STATE_POSTORDER);
}

// They wait for a certain order.
void CustomerModel::tellTutorials() const {
    std::string dish = currOrder().mainOrder()->productUID();
    for (const ProductComponent& component : currOrder().mainOrder()->components()) dish += "|" + component.ingredientUID();
    context_.scalarUtil->setTutScalar("tut_customer_order_" + currOrder().orderUID(), 1);
    context_.scalarUtil->setTutScalar("tut_customer_order_" + dish, 1);
}

void CustomerModel::wait() {
    nextUpdateTime(heartTickTime());
    numberHearts_ -= heartStep;
    renderHearts();
    if (state_ == STATE_POSTORDER && isAngry()) {
        enter(STATE_ANGRY);
        context_.audio->play("snd_customer_angry");
        triggerTwist("customer_angry");
    } else if (state_ == STATE_ANGRY && numberHearts_ <= 0) {
        nextUpdateTime(context_.metaData->getConstantsNumber("c_customer_fade_angry", 500));
        enter(STATE_LEAVING_FAILURE);
    }
}

void CustomerModel::celebrated() {
    countForLeaderboard();
    nextUpdateTime(context_.metaData->getConstantsNumber("c_customer_fade_celebrate", 500));
    enter(STATE_LEAVING_SUCCESS);
}

void CustomerModel::leaveServed() {
    kitchen_.customers->updateCustomersServed();
    enter(STATE_LEAVING);
}

void CustomerModel::countForLeaderboard() const {
    social::LeaderboardModel& boards = context_.room<social::LeaderboardModel>();
    constexpr const char* hearts[] = {"1_heart", "2_heart", "3_heart"};
    boards.count("serve", "customer", {"normal_land"});
    for (int least = 1; least <= 3; ++least)
        if (least < 3 ? numberHearts_ >= least : numberHearts_ == 3) boards.count("serve", "customer", {hearts[least - 1]});
}

void CustomerModel::leaveAngry() {
    view_->disconnectElement();
    kitchen_.customers->removeFromBaronessCustomer(*this);
    kitchen_.customers->updateCustomersFailed();
    context_.grindableGoals->trackCustomerAngry(*this);
    triggerTwist("customer_fail");
    enter(STATE_LEAVING);
}

// Patience

double CustomerModel::maxHearts() const { return context_.metaData->getConstantsNumber("c_customer_max_heart", 3); }

bool CustomerModel::isAngry() const {
    return numberHearts_ / maxHearts() * 100 <= context_.metaData->getConstantsNumber("c_angry_percent", 30);
}

double CustomerModel::customerDefaultPatience() const { return customerVO.patienceMulti * kitchen_.levelRow.patienceMod; }

double CustomerModel::totalWait() const {
    int seconds = 0;
    for (const auto& each : orders_)
        seconds = static_cast<int>(seconds + (each->mainOrder() ? each->mainOrder()->productVO().defaultWait : 0));
    return seconds;
}

double CustomerModel::heartTickTime() const {
    const double wait = totalWait() * patience_ * patienceFactor_;
    const double all = wait > 0 ? wait : context_.metaData->getConstantsNumber("c_customer_min_patience_secs", 10);
    return all * second * heartStep / maxHearts();
}

void CustomerModel::setCustomerPatience(double patience, bool resetOrderTime) {
    if (state_ >= STATE_CELEBRATE) return;
    const double left = static_cast<double>(nextUpdate_ - time()) / heartTickTime();  // of the half heart that he is losing
    const double least = context_.metaData->getConstantsNumber("c_customer_min_patience_secs", 10), wait = totalWait() * patienceFactor_;
    patience_ = wait > 0 ? std::max(patience, least / wait) : patience;
    if (resetOrderTime) {
        numberHearts_ = maxHearts();
        if (state_ == STATE_ANGRY) enter(STATE_POSTORDER);
        renderHearts();
    }
    if (isWaiting()) restartHeartTick(resetOrderTime ? 1 : left);
}

void CustomerModel::multiplyPatience(double factor) {
    if (state_ >= STATE_CELEBRATE) return;  // whoever is saved while he leaves still has his own
    patienceFactor_ = factor;
    setCustomerPatience(patience_, true);
}

// What was bought to freeze the hearts isn't lost by it.
void CustomerModel::restartHeartTick(double left) {
    if (heartStatus_ != "freeze") nextUpdateTime(heartTickTime() * left);
}

void CustomerModel::renderHearts() { view_->renderCustomerHearts(numberHearts_, heartStatus_); }

void CustomerModel::setHeartStatus(const std::string& status) {
    heartStatus_ = status;
    renderHearts();
}

void CustomerModel::freezeHearts(double seconds) {
    if (heartStatus_ == "freeze") return;
    statusBeforeFreeze_ = heartStatus_;
    setHeartStatus("freeze");
    nextUpdateTime(heartTickTime() + seconds * second);
    reel::TaskAnim::make(*kitchen_.animList, {.wait = static_cast<std::int64_t>(seconds * second)})
        ->addTask(base::on<&CustomerModel::thaw>(this));
}

// His patience may have changed meanwhile.
void CustomerModel::thaw() {
    if (ended()) return;
    setHeartStatus(statusBeforeFreeze_);
    if (isWaiting()) restartHeartTick();
}

// Serving

void CustomerModel::doAction() {
    const std::vector<std::shared_ptr<Product>> carried = kitchen_.avatar->getAvatarProducts();
    if (isServed() || state_ == STATE_LEAVING) return;
    bool giftGiven = false, taken = false;
    for (const auto& product : carried) {
        if (product->productVO().hasTag("@bene")) {
            if (std::exchange(giftGiven, true)) continue;
            giveGift(*product);
            kitchen_.avatar->removeAvatarProduct(*product);
            taken = true;
        } else if (handOver(product)) {
            taken = true;
            if (currOrder().allOrdersCompleted()) return orderCompleted();
            applyOnce(context_.metaData->getConstantsString("c_addon_reward"));
        }
    }
    if (taken) return;
    context_.audio->play("snd_error");
    view_->orderBubble->refuse();
    canBeServed() ? kitchen_.machines->showReadyFor(currOrder()) : kitchen_.view->showDropped(view_->orderBubble->middle());
    context_.log->info("----- No valid products to serve -----", this);
    logProductsOrdered();
    kitchen_.avatar->logAvatarProducts();
}

// The dish itself takes the place of the one that was ordered.
bool CustomerModel::handOver(const std::shared_ptr<Product>& product) {
    const Product* const ordered = currOrder().handleOrder(*product);
    if (!ordered) return false;
    kitchen_.avatar->removeAvatarProduct(*product);
    currOrder().swapOrder(ordered, product, true);
    servedProduct_ = product->productUID();
    orderChanged();
    return true;
}

void CustomerModel::giveGift(const Product& gift) {
    context_.grindableGoals->trackServeBene(gift, *this);
    if (const double hearts = gift.heartRewards(); hearts > 0)
        reel::TaskAnim::make(*kitchen_.animList, {.wait = 1})->addTask(base::guarded(this, [this, hearts] {
            applyOnce(content::ScalarUtil::buildScalarString(hearts, "customer_heart"));
        }));
}

bool CustomerModel::serveOrder() {
    if (isServed() || state_ == STATE_LEAVING || !currOrder().mainOrder()) return false;
    const Product& wanted = *currOrder().mainOrder();
    if (wanted.productVO().hasTag("@bene")) {
        giveGift(wanted);
        return true;
    }
    if (!currOrder().handleOrder(wanted)) return false;
    servedProduct_.clear();
    orderChanged();
    orderCompleted();
    return true;
}

void CustomerModel::orderChanged() { view_->orderBubble->updateCustomerOrder(currOrder()); }

void CustomerModel::orderCompleted() {
    kitchen_.level->customerOrderCompleted(currOrder(), customerVO.uid);
    context_.grindableGoals->trackServeCustomer(*this);
    current_ + 1 < orders_.size() ? nextOrder() : allServed();
}

void CustomerModel::nextOrder() {
    applyOnce(context_.metaData->getConstantsString("c_order_reward", "0.5*customer_heart"));
    ++current_;
    view_->orderBubble->nextOrder(currOrder());
    tellTutorials();
}

void CustomerModel::allServed() {
    for (const auto& each : orders_) each->generateTip(customerVO.tipPercent, numberHearts_ / maxHearts());
    nextUpdateTime(context_.metaData->getConstantsNumber("c_customer_celebrate_time", 4000));
    view_->disconnectElement();
    if (numberHearts_ > 0)
        context_.audio->play(numberHearts_ > 2 ? "snd_hearts_x5" : numberHearts_ > 1 ? "snd_hearts_x34" : "snd_hearts_x12");
    enter(state_ == STATE_LEAVING_FAILURE ? STATE_LEAVING_SUCCESS : STATE_CELEBRATE);
    if (state_ == STATE_CELEBRATE && context_.worlds->isNormalWorld()) view_->showTip(orders_.back()->tip());

    kitchen_.customers->countOrder(*orders_.front());
    context_.scalarUtil->setTutScalar("tut_customer_served_" + customerVO.uid, 1);
    kitchen_.customers->removeFromBaronessCustomer(*this);
    triggerTwist("customer_serve");
    reel::TaskAnim::make(*kitchen_.animList, {.wait = 1})->addTask(base::on<&CustomerModel::dropRewards>(this));
    modifierList = nullptr;
    kitchen_.twists->unregisterTwists(twists_);
}

void CustomerModel::logProductsOrdered() const {
    std::string text = "CUSTOMER: " + customerVO.uid + ", SLOT: " + std::to_string(slot) + " ordered: ";
    for (const Product* const product : {currOrder().mainOrder(), currOrder().addOnOrder()})
        if (product) text += "\n" + product->productLog();
    context_.log->info(text, this);
}

// Modifiers

// A modifier that begins and ends at once.
void CustomerModel::applyOnce(const std::string& reward) {
    if (!modifierList || reward.empty()) return;
    const auto list = modifierList;
    const content::Scalar item = content::ScalarUtil::splitScalarString(reward);
    list->addModifier(item.uid, item.amount);
    list->removeModifier(item.uid, item.amount);
}

void CustomerModel::modifierActivated(const std::string& modifierKey) {
    if (modifierKey == "customer_heart") addHearts(modifierList->getModifierValue(modifierKey, 0));
    if (modifierKey == "change_order" && isWaiting()) kitchen_.customers->changeCustomerOrder(slot);
    if (modifierKey == "patience") changePatience();
}

void CustomerModel::modifierDeactivated(const std::string& modifierKey) {
    if (modifierKey == "patience") changePatience();
}

void CustomerModel::addHearts(double hearts) {
    if (!isWaiting() && state_ != STATE_LEAVING_FAILURE) return;
    const double before = numberHearts_;
    numberHearts_ = std::clamp(before + hearts, 0.0, maxHearts());
    if (numberHearts_ <= 0) {
        if (state_ == STATE_LEAVING_FAILURE) return;
        if (state_ != STATE_ANGRY) {
            enter(STATE_ANGRY);
            triggerTwist("customer_angry");
        }
        constexpr double soon = 200;
        nextUpdateTime(soon);
    } else {
        const bool angry = isAngry();
        if (numberHearts_ > before && state_ != (angry ? STATE_ANGRY : STATE_POSTORDER)) {
            if (angry) triggerTwist("customer_angry");
            enter(angry ? STATE_ANGRY : STATE_POSTORDER);
        }
        restartHeartTick();
    }
    renderHearts();
}

void CustomerModel::changePatience() {
    const double own = customerDefaultPatience(), patience = modifierList ? modifierList->getModifierValue("patience", own) : own;
    setCustomerPatience(patience, patience >= CustomerController::endlessPatience);
}

}  // namespace kitchen
