#include "kitchen/machines/machine.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "analytics/open_graph.h"
#include "base/numbers.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "content/rows/kitchen_rows.h"
#include "content/scalar_util.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "guide/grindable_goals_controller.h"
#include "guide/tutorial_controller.h"
#include "kitchen/avatar_controller.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/kitchen.h"
#include "kitchen/machines/machine_controller.h"
#include "kitchen/rules/level_model.h"
#include "kitchen/rules/modifiers.h"
#include "map/worlds.h"
#include "reel/anim_control.h"
#include "reel/task_anim.h"
#include "social/leaderboard_model.h"

namespace kitchen {
namespace {

// The buttons stand for what the level offers to machines of this type, one for each. Where it offers nothing, they are places.
std::vector<MachineButton> createMachineButtons(const Kitchen& kitchen, const content::MachineVO& machineVO) {
    const content::MetaData& metaData = *kitchen.context.metaData;
    const Product::Components offered = kitchen.products->getProductComponentsByLevel(machineVO.type);
    std::vector<MachineButton> buttons;
    for (const std::string& uid : machineVO.buttons) {
        if (!offered.empty() && buttons.size() == offered.size()) break;
        buttons.push_back({metaData.get<content::MachineButtonVO>(uid),
                           offered.empty() ? std::nullopt : std::optional(offered[buttons.size()]),
                           std::make_shared<ModifierList>(metaData)});
    }
    return buttons;
}

}  // namespace

void MachineTimer::start(reel::AnimList& list, std::int64_t length, Ended ended) {
    filled_ = 0;
    isThere_ = length > 0;
    wait(list, length, std::move(ended));
    begun_ = retimed_;
}

void MachineTimer::retime(reel::AnimList& list, std::int64_t timeLeft, Ended ended) {
    filled_ = fill();
    wait(list, timeLeft, std::move(ended));
}

void MachineTimer::wait(reel::AnimList& list, std::int64_t length, Ended ended) {
    if (task_) task_->destroy();
    task_ = length > 0 ? reel::TaskAnim::make(list, {.wait = length})->addTask(std::move(ended)) : nullptr;
    length_ = std::max<std::int64_t>(0, length);
    retimed_ = now();
}

void MachineTimer::postpone(std::int64_t milliseconds) {
    if (!running()) return;
    begun_ += milliseconds;
    retimed_ += milliseconds;
    if (task_->stime != 0) task_->stime += milliseconds;
}

void MachineTimer::stop() {
    if (task_) task_->destroy();
    task_ = nullptr;
    isThere_ = false;
}

bool MachineTimer::running() const { return task_ && !task_->ended(); }
std::int64_t MachineTimer::now() const { return running() ? task_->alist->control->time : retimed_; }
std::int64_t MachineTimer::elapsed() const { return now() - begun_; }
std::int64_t MachineTimer::elapsedSinceRetiming() const { return now() - retimed_; }
std::int64_t MachineTimer::timeLeft() const { return length_ - elapsedSinceRetiming(); }

double MachineTimer::fill() const {
    const double part = length_ > 0 ? std::min(1.0, static_cast<double>(elapsedSinceRetiming()) / static_cast<double>(length_)) : 0;
    return filled_ + (1 - filled_) * part;
}

AbstractMachine::AbstractMachine(Kitchen& kitchen, const content::MachineVO& machineVO)
    : machineVO(machineVO),
      modifierList(std::make_shared<ModifierList>(*kitchen.context.metaData, base::on<&AbstractMachine::modifierActivated>(this))),
      machineButtons(createMachineButtons(kitchen, machineVO)),
      kitchen(kitchen),
      avatar(*kitchen.avatar),
      factory(*kitchen.products),
      animList_(kitchen.context.animControl->attachAnimList(this, nullptr, true)) {}

AbstractMachine::~AbstractMachine() { destroy(); }

void AbstractMachine::begin() {
    twists_ = kitchen.twists->registerTwists(machineVO.twistTrigger, machineVO.twistEffect, shared_from_this());
    reel::TaskAnim::make(*animList_, {.loop = true})->addTask(base::on<&AbstractMachine::keepFromBurning>(this));
}

// What is ready waits for whoever reads what to do with it.
void AbstractMachine::keepFromBurning() {
    const std::int64_t now = animList_->control->time, passed = now - std::exchange(lastFrame_, now);
    if (kitchen.context.tutorials->isShowing()) burning_.postpone(passed);
}

void AbstractMachine::destroy() {
    changed = nullptr;
    animList_->destroy(this);
    stopSound();
    if (!twists_.empty()) kitchen.twists->unregisterTwists(twists_);
}

bool AbstractMachine::isMachineBusy() const { return state_ == STATE_WORKING || operating_.running(); }

const MachineButtonTouchData* AbstractMachine::buttonOf(Tap tap) { return dynamic_cast<const MachineButtonTouchData*>(tap); }

const MachineButtonTouchData* AbstractMachine::plainButtonOf(Tap tap) {
    return dynamic_cast<const FinalProductMachineButtonTouchData*>(tap) ? nullptr : buttonOf(tap);
}

int AbstractMachine::finalProductOf(Tap tap) const {
    const auto* const product = dynamic_cast<const FinalProductMachineButtonTouchData*>(tap);
    return product ? product->finalProductIndex : lastFinalProduct();
}

int AbstractMachine::countFinalProducts() const {
    return static_cast<int>(std::count_if(final_.begin(), final_.end(), [](const auto& product) { return product != nullptr; }));
}

int AbstractMachine::lastFinalProduct() const {
    int place = static_cast<int>(final_.size()) - 1;
    while (place >= 0 && !final_[place]) --place;
    return place;
}

// A modifier can switch off a machine or one of its buttons.
bool AbstractMachine::isMachineUseable(Tap tap) const {
    const auto* const button = buttonOf(tap);
    return kitchen.machines->getMachineServingBonus(machineVO) >= 0 &&
           (!button || kitchen.machines->getMachineButtonServingBonus(machineVO, button->buttonIdx) >= 0);
}

bool AbstractMachine::doAction(Tap tap) {
    if (!isMachineUseable(tap)) return false;
    const auto all = [this] { return std::tuple(isMachineBusy(), pending_, final_, avatar.getAvatarProducts()); };
    const auto before = all();
    if (state_ == STATE_WAITING) {
        doActionWaiting(tap);
    } else if (state_ == STATE_READY) {
        doActionReady(tap);
    } else if (state_ == STATE_BURN) {
        servingsLeft_ = 0;
        tryGiveAvatarProduct(tap);
    }
    return all() != before;
}

// What takes time lay there before the first tap.
void AbstractMachine::doAgain(Tap tap) {
    if (!tap || isMachineBusy()) return;
    const bool isReady = state_ == STATE_READY && !matched_.empty();  // and not put down there, as on a plate
    const bool isNew = isReady && matched_.front()->cookTime <= 0, isBegun = std::ranges::count(pending_, nullptr) < std::ssize(pending_);
    const auto isRaw = [](const Product& carried) { return carried.productVO().defaultWait == 0; };
    if ((isNew || isBegun) && carriesOne(isRaw) && doAction(tap)) return;
    const MachineTouchData whole(machineVO);
    if (isReady) doAction(&whole);
}

AbstractMachine::Products AbstractMachine::nextDishes() const {
    Products dishes = final_;
    std::erase(dishes, nullptr);
    return dishes;
}

AbstractMachine::Use AbstractMachine::useOfNext() const {
    const Products dishes = nextDishes();
    Use use = dishes.empty() && isMachineBusy() ? Use::order : Use::none;
    for (const auto& dish : dishes) {
        const auto carried = std::ranges::count_if(avatar.getAvatarProducts(), [&](const auto& each) { return each->equals(*dish); });
        use = std::max(use, kitchen.customers->countWhoNeed(*dish) > carried ? Use::order : carried == 0 ? Use::stock : Use::none);
    }
    return use;
}

bool AbstractMachine::hasHandFor(Tap) const { return !avatar.areAvatarHandsFull(); }

void AbstractMachine::operate(const Rows& products) {
    matched_ = products;
    if (matched_.empty() || isMachineBusy()) return;
    const auto delay = base::toInt64(machineVO.operateDelay * 1000);
    delay > 0 ? operating_.start(*animList_, delay, base::on<&AbstractMachine::doOperate>(this)) : doOperate();
}

void AbstractMachine::doOperate() {
    stopTimers();  // a dish that is still there doesn't burn meanwhile
    setState(STATE_WORKING);
    if (const int time = kitchen.machines->getMachineCookTime(machineVO); time > 0) {
        playSound();
        cooking_.start(*animList_, time, base::on<&AbstractMachine::operateComplete>(this));
    } else {
        playSoundOnce();
        operateComplete();
    }
    kitchen.context.scalarUtil->setTutScalar("tut_use_machine_" + machineVO.uid, 1);
    kitchen.twists->triggerTwist("machine_start", shared_from_this());
}

void AbstractMachine::operateComplete() {
    cooking_.stop();
    makeFinalProducts();
    for (const auto& product : final_)
        if (product) tellMade(*product);
    kitchen.context.grindableGoals->trackUseMachine(machineVO);
    kitchen.twists->triggerTwist("machine_finish", shared_from_this());
    if (state_ != STATE_WORKING) return;  // what that has set off has burned it
    burning_.start(*animList_, kitchen.machines->getMachineBurnTime(machineVO), base::on<&AbstractMachine::burn>(this));
    setState(STATE_READY);
    ready();
}

void AbstractMachine::ready() {
    stopSound();
    kitchen.context.audio->play("snd_dish_finished");
}

void AbstractMachine::tellMade(const Product& product) const {
    kitchen.context.scalarUtil->setTutScalar("tut_product_made_" + product.productUID(), 1);
    kitchen.context.openGraph->dishMade(product.productUID());
    if (kitchen.context.worlds->isNormalWorld()) kitchen.context.grindableGoals->trackMakeProduct(product);
}

void AbstractMachine::modifierActivated(const std::string& modifierKey) {
    if (modifierKey == "instant_burn" && (state_ == STATE_WORKING || state_ == STATE_READY)) burn();
}

void AbstractMachine::burn() {
    stopTimers();
    stopSound();
    const content::MetaData& metaData = *kitchen.context.metaData;
    const std::vector<std::string> burned =
        base::split(metaData.getConstantsString("c_burned_product"), "|");  // dish, component, ingredient
    const auto* const row = burned.size() < 3 ? nullptr : metaData.find<content::ProductVO>(burned.front());
    if (!row) return reset();

    // What burns before it was a dish becomes as many as it would have been.
    if (countFinalProducts() == 0) final_.assign(matched_.size(), nullptr);
    const bool wasDish = countFinalProducts() > 0;
    for (auto& product : final_) {
        if (wasDish && !product) continue;
        const std::shared_ptr<Product> dish =
            std::exchange(product, factory.createProduct(row->uid, {ProductComponent(metaData, burned[1], burned[2]).filledBy(machineVO)}));
        if (dish) product->showAsBurned(*dish);
        tellMade(*product);
    }
    matched_ = {row};
    kitchen.context.audio->play("snd_dish_spoil");
    setState(STATE_BURN);
    kitchen.level->productBurned();
    kitchen.context.room<social::LeaderboardModel>().count("burn", "product");
}

bool AbstractMachine::canGive(int place) const {
    return place >= 0 && place < static_cast<int>(final_.size()) && final_[place] && !avatar.areAvatarHandsFull();
}

bool AbstractMachine::giveFinalProduct(int place) {
    if (!canGive(place) || !avatar.giveAvatarProduct(final_[place])) return false;
    final_[place] = nullptr;
    collectedProduct();
    return true;
}

void AbstractMachine::tryGiveAvatarProduct(Tap tap) {
    if (tap && !plainButtonOf(tap)) giveFinalProduct(finalProductOf(tap));
}

void AbstractMachine::collectedProduct() {
    kitchen.twists->triggerTwist("machine_collect", shared_from_this());
    countFinalProducts() == 0 ? reset() : tellChanged();
}

void AbstractMachine::reset() {
    matched_.clear();
    final_.clear();
    pending_.clear();
    stopTimers();
    stopSound();
    servingsLeft_ = 1;
    emptied();
    setState(STATE_WAITING);
}

void AbstractMachine::onCookTimeUpdated() {
    if (!cooking_.running()) return;
    const int left = kitchen.machines->getMachineCookTime(machineVO, cooking_.elapsed());
    left > 0 ? cooking_.retime(*animList_, left, base::on<&AbstractMachine::operateComplete>(this)) : operateComplete();
}

void AbstractMachine::onBurnTimeUpdated() {
    if (!burning_.running()) return;
    const int left = kitchen.machines->getMachineBurnTime(machineVO, burning_.elapsedSinceRetiming());
    burning_.retime(*animList_, left, base::on<&AbstractMachine::burn>(this));
}

void AbstractMachine::stopTimers() {
    for (MachineTimer* const timer : {&operating_, &cooking_, &burning_}) timer->stop();
}

void AbstractMachine::setState(State state) {
    state_ = state;
    tellChanged();
}

void AbstractMachine::tellChanged() const {
    if (changed) changed();
}

std::shared_ptr<Product> AbstractMachine::findCarried(const Wanted& wanted) const {
    const auto& carried = avatar.getAvatarProducts();
    const auto found = std::find_if(carried.begin(), carried.end(), [&](const auto& product) { return wanted(*product); });
    return found == carried.end() ? nullptr : *found;
}

std::shared_ptr<Product> AbstractMachine::findSpare(bool forGood) const {
    const auto worth = [this, forGood](const std::shared_ptr<Product>& carried) {
        if (kitchen.customers->countWhoNeed(*carried) > 0) return 2;
        return !forGood || carried->productVO().hasTag("@bene") || factory.isOnMenu(carried->productUID()) ? 1 : 0;
    };
    const auto& carried = avatar.getAvatarProducts();
    const auto isLess = [&](const auto& one, const auto& other) { return worth(one) < worth(other); };
    return carried.empty() ? nullptr : *std::min_element(carried.begin(), carried.end(), isLess);
}

std::shared_ptr<Product> AbstractMachine::takeCarried(const Wanted& wanted) {
    const auto found = findCarried(wanted);
    return found ? avatar.removeAvatarProduct(*found) : nullptr;
}

void AbstractMachine::playSound(double position) {
    if (!machineVO.soundUID.empty()) sound_ = kitchen.context.audio->resume(machineVO.soundUID, 9999, position);
}

// Who pours sauce over many dishes hears it flow on, and not several at a time.
void AbstractMachine::playSoundOnce() {
    if (machineVO.soundUID.empty() || (brief_ && brief_->playing())) return;
    brief_ = kitchen.context.audio->play(machineVO.soundUID);
}

void AbstractMachine::stopSound() {
    if (const auto sound = std::exchange(sound_, nullptr)) sound->stop();
    soundPosition_ = 0;
}

void AbstractMachine::pauseSound(bool pause) {
    if (pause && sound_) {
        const double position = sound_->position();
        stopSound();
        soundPosition_ = position;
    } else if (!pause && state_ == STATE_WORKING && !sound_) {
        playSound(std::exchange(soundPosition_, 0));
    }
}

}  // namespace kitchen
