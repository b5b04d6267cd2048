// What power-ups, modifiers and the rules of a level do to the guests.
#include <algorithm>

#include "base/hold.h"
#include "base/random.h"
#include "content/meta_data.h"
#include "content/rows/customer_rows.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/rule_rows.h"
#include "frame/gtimer_manager.h"
#include "game/corvane_context.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/customer_model.h"
#include "kitchen/customers/customer_view.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/kitchen.h"
#include "kitchen/machines/product_factory.h"
#include "kitchen/object_effects.h"
#include "kitchen/rules/level_model.h"
#include "kitchen/rules/power_up_controller.h"
#include "reel/task_anim.h"

namespace kitchen {
namespace {

constexpr const char* hearts = "ps_customerHearts";

bool isFrozen(const CustomerModel& customer) { return customer.heartStatus() == "freeze"; }

}  // namespace

// In the order of their seats
CustomerController::Guests CustomerController::guestsThat(const std::function<bool(const CustomerModel&)>& wanted) const {
    Guests guests;
    for (const Seat& seat : seats_)
        if (seat.model && wanted(*seat.model)) guests.push_back(seat.model);
    return guests;
}

// More patience, and more gems

void CustomerController::patienceBought(std::string_view, const content::PowerUpsVO& powerUp) {
    patienceMultiplier_ = kitchen.powerUps->bonus("patience");
    for (const Seat& seat : seats_) {
        if (seat.model && isFrozen(*seat.model)) continue;
        seat.bubble->activatePowerUp(powerUp);
        if (seat.model) seat.model->multiplyPatience(patienceMultiplier_);
    }
}

// Whoever has lost hearts meanwhile keeps the patience that he was given.
void CustomerController::patienceEnds(std::string_view, const content::PowerUpsVO& powerUp) {
    patienceMultiplier_ = kitchen.powerUps->bonus("patience");
    for (const Seat& seat : seats_) {
        seat.bubble->deactivatePowerUp(powerUp);
        if (seat.model && seat.model->numberHearts() == seat.model->maxHearts()) seat.model->multiplyPatience(patienceMultiplier_);
    }
    // A full gauge tells that everybody waits for ever.
    if (powerUp.bonusAmt >= endlessPatience && patienceMultiplier_ < endlessPatience) kitchen.lootDrops->setLootDropAmount(hearts, 0);
    rewardFullHearts();  // they may have become so while this one ran
}

void CustomerController::lootCollected(const std::string&, const base::Value& loot) {
    if (loot.text() == hearts) rewardFullHearts();
}

// They are worth a power-up, unless one of the kind runs. A boost doesn't count: it runs all the time.
void CustomerController::rewardFullHearts() {
    const int full = kitchen.level->heartGaugeMax();
    if (kitchen.powerUps->bonus("patience", "powerup") != 1 || full <= 0 || kitchen.lootDrops->getAmount(hearts) < full) return;
    const std::string reward = context.metaData->getConstantsString("c_heart_gauge_max_powerup", "pu_heart_meter_fill");
    if (const auto* const powerUp = context.metaData->find<content::PowerUpsVO>(reward)) kitchen.powerUps->purchasePowerUp(*powerUp);
}

void CustomerController::postPowerUpAnim() {
    if (patienceMultiplier_ >= endlessPatience) kitchen.lootDrops->setLootDropAmount(hearts, kitchen.level->heartGaugeMax());
}

void CustomerController::gemChanceChanged() {
    gemChance_ = kitchen.powerUps->bonus("heart_drop_chance");
    for (const Seat& seat : seats_)
        if (seat.model) seat.model->heartDropChanceMult = gemChance_;
}

// The player chooses a guest

bool CustomerController::isHeartFreezePowerUpApplicable() const { return !guestsThat(&CustomerModel::canBeFrozen).empty(); }

// They blink while the kitchen stands still.
void CustomerController::blinkCustomers(MayBeChosen mayBeChosen, base::Callback<void()> someoneIsThere) {
    mayBeChosen_ = mayBeChosen;
    someoneCanBeChosen_ = std::move(someoneIsThere);
    constexpr std::int64_t interval = 100;
    if (blinkTimer_ < 0)
        blinkTimer_ = context.gtimerManager->timerCreateStarted(interval, true, base::on<&CustomerController::blink>(this));
    blink();
}

void CustomerController::blink() {
    const Guests guests = guestsThat(mayBeChosen_);
    if (!guests.empty() && someoneCanBeChosen_) someoneCanBeChosen_();
    for (const auto& guest : guests) {
        OrderBubbleView& bubble = *seats_[guest->slot].bubble;
        bubble.changeOrderBubbleBorder(!bubble.getOrderBubbleBorderVisibility());
    }
}

void CustomerController::stopBlinkCustomers() {
    if (blinkTimer_ < 0) return;
    context.gtimerManager->timerDestroy(std::exchange(blinkTimer_, -1));
    for (const Seat& seat : seats_) seat.bubble->changeOrderBubbleBorder(false);
}

void CustomerController::startMagicWandAnim(const CustomerTouchData& customer, const content::PowerUpsVO& wand) {
    if (const auto view = getCustomerView(customer.slot)) view->orderBubble->showOrderBubbleAnim(wand.clipAnim);
}

// The dish appears when the wand has done its work. Until then the guest stays, but the chef may be quicker.
void CustomerController::startCustomerServeAction(const CustomerTouchData& customer, base::Callback<void(bool served)> swung) {
    const auto serve = [bubble = seats_[customer.slot].bubble, swung = std::move(swung),
                        guest = std::weak_ptr(getCustomer(customer.slot))] {
        bubble->hideOrderBubbleAnim();
        const auto present = guest.lock();
        swung(present && !present->ended() && present->serveOrder());
    };
    constexpr std::int64_t asLongAsItsClip = 1800;
    getCustomer(customer.slot)->keepHeart(asLongAsItsClip);
    reel::TaskAnim::make(*kitchen.animList, {.wait = asLongAsItsClip})->addTask(base::guarded(this, serve));
}

std::map<int, stage::Point> CustomerController::serveCustomersFirstOrder() {
    std::map<int, stage::Point> served;
    for (const auto& customer : guestsThat([](const CustomerModel& each) { return each.isWaiting(); })) {
        const stage::Point dish = seats_[customer->slot].bubble->middle();
        if (customer->serveOrder()) served[customer->slot] = dish;
    }
    return served;
}

// Other orders

void CustomerController::changeCustomerOrder(int slot, std::unique_ptr<Product> mainOrder, std::unique_ptr<Product> addOnOrder) {
    const auto mayOrder = [](const CustomerModel& each) { return each.customerOrderState() < STATE_CELEBRATE; };
    const auto customer = slot < 0 ? context.platform->random->randomElement(guestsThat(mayOrder)) : getCustomer(slot);
    if (!customer || !mayOrder(*customer)) return;
    CustomerOrder& order = customer->currOrder();
    if (mainOrder) {
        order.changeMainOrder(std::move(mainOrder));
        order.changeAddOnOrder(std::move(addOnOrder));
    } else {
        const auto other = kitchen.products->createCustomerOrders(customer->customerVO.uid, {order.orderUID()});
        order.changeMainOrder(other->changeMainOrder(nullptr));
        order.changeAddOnOrder(other->changeAddOnOrder(nullptr));
    }
    customer->orderChanged();
    customer->setCustomerPatience(customer->getCustomerPatience(), true);
}

void CustomerController::forceOrderGoalProduct(int slot) {
    std::vector<std::string> missing;
    for (const OrderGoal& goal : kitchen.level->orderGoals())
        if (!goal.isCompleted()) missing.push_back(goal.currRequirementUID);
    const std::vector<std::string> orders = kitchen.products->getProductsContainingIngredients(missing);
    if (orders.empty()) return;
    auto products = kitchen.products->createProductFromIngredients(orders.front(), missing);
    if (!products.empty()) changeCustomerOrder(slot, std::move(products[0]), products.size() > 1 ? std::move(products[1]) : nullptr);
}

// Modifiers

CustomerController::Guests CustomerController::targetsOf(const Modifier& modifier) const {
    const auto* const caller = dynamic_cast<const CustomerModel*>(modifier.callerObject);
    const std::string& target = modifier.target;
    const auto reachable = [](const CustomerModel& each) { return !each.isServed() && !isFrozen(each); };
    if (target == "self" && caller) return guestsThat([&](const CustomerModel& each) { return &each == caller && reachable(each); });
    if (target == "rand" || target == "rand_other") {
        const Guests all = guestsThat([&](const CustomerModel& each) { return reachable(each) && (target == "rand" || &each != caller); });
        return all.empty() ? all : Guests{context.platform->random->randomElement(all)};
    }
    return guestsThat([&](const CustomerModel& each) {
        if (!reachable(each)) return false;
        if (modifier.modifierKey == "product_wait") {
            const Product* const dish = each.currOrder().mainOrder();
            return dish && (dish->productUID() == target || dish->productVO().hasTag(target));
        }
        return target == "any" || (target == "other" && &each != caller) ||
               (target == "adjacent" && caller && std::abs(each.slot - caller->slot) == 1) || each.customerVO.uid == target ||
               each.customerVO.hasTag(target) || each.modifierList->hasModifier(target);
    });
}

// How the guest's hearts look from now on, and the clip that lies on his bubble as long as somebody holds it.
base::Hold CustomerController::showModifier(const Modifier& modifier, CustomerModel& customer) {
    std::string clip = modifier.modifierAnimID;
    const bool heartColour = clip == "green_heart_meter" || clip == "heart_meter";
    if (customer.modifierList->hasModifier(modifier.modifierKey) && !(modifier.modifierKey == "patience" && heartColour)) return nullptr;
    if (clip == "green_heart_meter" && isBaronessCustomerPresent()) {
        if (customer.heartStatus() != "glass") customer.setHeartStatus("green");
        return nullptr;
    }
    if (clip == "heart_meter" && !isBaronessCustomerPresent()) {
        customer.setHeartStatus("");
        return nullptr;
    }
    if (modifier.modifierKey.find("glass") != std::string::npos) {
        customer.setHeartStatus("glass");
        clip = "glass_heart_anim_loop";
    }
    const auto effect = clip.empty() ? nullptr : kitchen.effects->applyEffect(clip, seats_[customer.slot].bubble->displayObj());
    if (!effect) return nullptr;
    return base::whenAllLetGo([effects = std::weak_ptr(kitchen.effects), effect] {
        if (const auto present = effects.lock()) present->removeEffect(effect);
    });
}

void CustomerController::modifierActivated(const Modifier& modifier, ModifierData& modifierExtraData) {
    for (const auto& customer : targetsOf(modifier)) {
        base::Hold effect = showModifier(modifier, *customer);
        const Product* const dish = customer->currOrder().mainOrder();
        modifierExtraData.add(modifier.modifierKey == "product_wait" ? dish->modifierList : customer->modifierList, modifier,
                              std::move(effect));
    }
}

void CustomerController::modifierDeactivated(const Modifier& modifier, ModifierData& modifierExtraData) {
    modifierExtraData.removeFromAll(modifier);
}

// For the console

void CustomerController::abortCustomers() {
    constexpr double all = -3;
    for (const auto& customer : guestsThat([](const CustomerModel& each) { return !each.isServed(); }))
        customer->modifierList->addModifier("customer_heart", all);
}

void CustomerController::logCustomersOrders() const {
    for (const auto& guest : guestsThat([](const CustomerModel&) { return true; })) guest->logProductsOrdered();
}

void CustomerController::cheatHeartGem() {
    constexpr double certain = 100;
    for (const Seat& seat : seats_) {
        if (!seat.model) continue;
        seat.model->heartDropChanceMult = certain;
        seat.model->cheatHeartGem();
    }
}

}  // namespace kitchen
