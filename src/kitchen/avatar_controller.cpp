#include "kitchen/avatar_controller.h"

#include <algorithm>
#include <utility>

#include "base/log.h"
#include "base/numbers.h"
#include "clips/geom_utils.h"
#include "content/meta_data.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/rule_rows.h"
#include "content/scalar_util.h"
#include "frame/key_dispatcher.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "guide/tutorial_controller.h"
#include "kitchen/avatar_view.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_view.h"
#include "kitchen/machines/machine_controller.h"
#include "kitchen/machines/product.h"
#include "kitchen/rules/power_up_controller.h"
#include "reel/path.h"
#include "reel/task_anim.h"
#include "stage/stage.h"
#include "stage/tap.h"

namespace kitchen {

// What he is told to do

void ActionQueue::addGoToAction(TouchData touchData, stage::Point loc, stage::Point checkGlobalPos, std::optional<stage::Point> finger) {
    // A guest is one place, however wide, and so is a machine without buttons.
    const auto* const machine = dynamic_cast<const MachineTouchData*>(touchData.get());
    if (machine) kitchen_.context.scalarUtil->setTutScalar("tut_told_" + machine->appVO.type, 1);
    const bool isSame = last_ && last_->touchData == touchData && (!machine || machine->appVO.buttons.empty());
    if (finger && (isSame ? mayRepeat() : isTold(*finger) && stage::Tap::areNear(last_->loc, loc)))
        last_->isDoubleTap = kitchen_.context.stage->repeatsTap();
    else
        last_ = std::make_shared<ActionData>(ActionData{std::move(touchData), loc, checkGlobalPos, finger});
    const guide::TutorialController& lessons = *kitchen_.context.tutorials;
    const TouchData meant = kitchen_.machines->meaningOf(*last_);
    const auto before =
        std::ranges::find_if(aside_, [&](const Errand& each) { return meant && kitchen_.machines->meaningOf(*each) == meant; });
    const bool waits = lessons.holdsChef(), isInLine = before != aside_.end();
    if (isInLine && !waits) aside_.erase(before);
    // What he was told before keeps its place, also if the lesson has asked for it.
    if (!isInLine || !lessons.isEnding()) (waits ? aside_ : actions_).push_back(last_);
    tryNextAction();
}

bool ActionQueue::isTold(stage::Point finger) const {
    return last_ && last_->finger && stage::Tap::areNear(*last_->finger, finger) && mayRepeat();
}

bool ActionQueue::mayRepeat() const {
    const std::int64_t pressed = kitchen_.context.platform->time->sinceStart() - kitchen_.context.stage->sincePress();
    return !last_->done || pressed - last_->doneThen < stage::doubleTap;
}

// Only the very next one may go before a dish that no guest needs yet: what comes later may be planned for that dish.
bool ActionQueue::mayPass(const Errand& next, const Errand& dish) const {
    const MachineController& machines = *kitchen_.machines;
    return machines.isForStock(*dish) && machines.timeToWait(*dish) > avatar_.timeTo(next->loc) &&
           (kitchen_.customers->getsSomething(*next) || machines.isUrgent(*next));
}

void ActionQueue::tryNextAction() {
    if (avatar_.action() && !actions_.empty() && mayPass(actions_.front(), avatar_.action())) actions_.push_front(avatar_.stop());
    while (!avatar_.isAvatarBusy() && !actions_.empty()) {
        if (actions_.size() > 1 && mayPass(actions_[1], actions_[0])) std::swap(actions_[0], actions_[1]);
        const Errand next = actions_.front();
        actions_.pop_front();
        avatar_.performAvatarAction(next);  // at once, where he stands there already
    }
    refreshCheckMarks();
}

void ActionQueue::clearAllActions() {
    actions_.clear();
    aside_.clear();
    kitchen_.view->clearAllCheckmarks();
}

void ActionQueue::forget(const TouchData& guest) {
    const auto isForHim = [&](const Errand& each) { return each && each->touchData == guest; };
    std::erase_if(actions_, isForHim);
    std::erase_if(aside_, isForHim);
    if (isForHim(last_)) last_ = nullptr;  // whoever sits there next is somebody else
    if (!isForHim(avatar_.action())) return refreshCheckMarks();
    avatar_.stop();
    tryNextAction();
}

void ActionQueue::setAllAside(const Errand& inProgress) {
    aside_.insert(aside_.begin(), actions_.begin(), actions_.end());
    if (inProgress) aside_.push_front(inProgress);
    actions_.clear();
    last_ = nullptr;  // what the lesson asks for is new
    refreshCheckMarks();
}

void ActionQueue::takeUpAgain() {
    actions_.insert(actions_.end(), aside_.begin(), aside_.end());
    aside_.clear();
    tryNextAction();
}

// The first mark belongs to what he is doing, the others to what waits, also for the end of a lesson.
Errand ActionQueue::marked(std::size_t idx) const {
    if (avatar_.action() && idx-- == 0) return avatar_.action();
    if (idx < actions_.size()) return actions_[idx];
    idx -= actions_.size();
    return idx < aside_.size() ? aside_[idx] : nullptr;
}

// Several actions at one place share the mark of the first. A single action needs no number.
void ActionQueue::refreshCheckMarks() {
    for (int i = 0; i < limit_; ++i) {
        kitchen_.view->refreshCheckMark(i);
        const Errand action = marked(i);
        if (!action) continue;
        int first = 0;
        while (first < i && !(marked(first) && marked(first)->checkGlobalPos == action->checkGlobalPos)) ++first;
        kitchen_.view->refreshCheckMark(first, marked(1) != nullptr, action->checkGlobalPos, first < i);
    }
}

// The chef

AvatarController::AvatarController(Kitchen& kitchen)
    : IKitchenObjectController(kitchen),
      carryLimit_(std::max(0, base::toInt32(context.metaData->getConstantsNumber("c_carry_limit", 2)))),
      view_(std::make_unique<AvatarView>(context)),
      queue_(kitchen, *this, base::toInt32(context.metaData->getConstantsNumber("action_queue_limit", 10))) {}

AvatarController::~AvatarController() = default;

std::vector<std::string> AvatarController::buildAssetList() { return view_->getAssetList(); }

void AvatarController::init(reel::AnimList& animList) {
    idle_ = animList.addNested();
    kitchen.powerUps->registerForPowerup("avatar_speed", base::on<&AvatarController::hurry>(this),
                                         base::on<&AvatarController::slowDown>(this));
    context.dispatcher->addKeyListener("tut_seq_started", base::on<&AvatarController::stopForLesson>(this));
}

void AvatarController::render(stage::Container* layer) {
    view_->render(*layer, *kitchen.animList);
    walk_ = kitchen.animList->addNested(view_->displayObj());
    if (context.tutorials->isShowing()) stopForLesson();  // the level has begun anew meanwhile
}

void AvatarController::connectElement(IKitchenUserControl& userControl) { view_->connectElement(userControl); }

void AvatarController::destroy() {
    context.dispatcher->removeKeyListener("tut_seq_started", base::on<&AvatarController::stopForLesson>(this));
    queue_.clearAllActions();
}

// Walking

void AvatarController::performAvatarAction(Errand action) {
    walk_->clearAnims();
    idle_->clearAnims();
    context.audio->play("snd_chef_move");
    action_ = std::move(action);
    if (!walkTo(action_->loc, base::on<&AvatarController::arrived>(this))) act();
}

Errand AvatarController::stop() {
    walk_->clearAnims();
    view_->stand();
    waitForWork();
    return std::exchange(action_, nullptr);
}

std::int64_t AvatarController::timeTo(stage::Point target) const {
    constexpr int nearEnough = 15;
    const int distance = base::toInt32(clips::GeomUtils::DistanceTwoPoints(view_->avatarPos(), target));
    if (distance < nearEnough) return 0;
    const double speed = context.metaData->getConstantsNumber("c_avatar_walk_speed", 2) * kitchen.powerUps->bonus("avatar_speed");
    const double forced = context.metaData->getConstantsNumber("c_force_avatar_dur", 0);
    return std::max<std::int64_t>(1, base::toInt64(forced != 0 ? forced : distance * speed));
}

// False when he is there already.
bool AvatarController::walkTo(stage::Point target, base::Callback<void()> arrived) {
    const std::int64_t dur = timeTo(target);
    if (dur == 0) return false;
    reel::Path::make(*walk_, target, {.dur = dur});
    // He arrives even if the way there fails.
    reel::TaskAnim::make(*walk_, {.wait = dur})->addTask(std::move(arrived));
    view_->walk(target);
    return true;
}

void AvatarController::arrived() {
    act();
    queue_.tryNextAction();
}

// For a dish he waits until it is done.
void AvatarController::act() {
    if (const std::int64_t wait = kitchen.machines->timeToWait(*action_); wait > 0) {
        action_->done = nullptr;
        reel::TaskAnim::make(*walk_, {.wait = wait})->addTask(base::on<&AvatarController::arrived>(this));
        return view_->stand();
    }
    const Errand errand = std::exchange(action_, nullptr);
    const TouchData meant = kitchen.machines->meaningOf(*errand);
    base::guard("AvatarController.act", [&] { kitchen.doAction(*errand); });
    if (!errand->done) errand->done = meant ? meant : errand->touchData;
    errand->doneThen = context.platform->time->sinceStart();
    view_->stand();
    waitForWork();
}

// A lesson needs him for what it shows. Afterwards he does the rest of his line, and what was tapped meanwhile.
void AvatarController::stopForLesson() {
    if (finishing_) return queue_.clearAllActions();  // the result waits for the end of that
    queue_.setAllAside(stop());
    reel::TaskAnim::make(*kitchen.animList)->addTask([this] {
        if (context.tutorials->isShowing()) return true;
        queue_.takeUpAgain();
        return false;
    });
}

void AvatarController::playLevelFinishAnimation(bool levelWon) {
    finishing_ = true;
    walk_->clearAnims();
    idle_->clearAnims();
    view_->finish(levelWon);
}

// Waiting

void AvatarController::waitForWork() {
    idle_->clearAnims();
    idleSeconds_ = stuckSeconds_ = 0;
    context.scalarUtil->setTutScalar("tut_kitchen_stuck_time", 0);
    if (context.tutorials->isShowing()) return;
    const double patience = context.metaData->getConstantsNumber("c_avatar_idle_sec", 2);
    reel::TaskAnim::make(*idle_, {.wait = base::toInt64(patience) * 1000})->addTask(base::on<&AvatarController::goHome>(this));
    reel::TaskAnim::make(*idle_, {.wait = 1000, .loop = true})->addTask(base::on<&AvatarController::countIdleSecond>(this));
}

void AvatarController::countIdleSecond() {
    context.scalarUtil->setTutScalar("tut_kitchen_idle_time", ++idleSeconds_);
    stuckSeconds_ = isStuck() ? stuckSeconds_ + 1 : 0;
    context.scalarUtil->setTutScalar("tut_kitchen_stuck_time", stuckSeconds_);
}

// Both hands are full of what helps nobody here.
bool AvatarController::isStuck() const {
    return areAvatarHandsFull() && !context.tutorials->isShowing() &&
           std::ranges::all_of(products_, [this](const auto& product) { return kitchen.customers->nobodyNeeds(*product); });
}

void AvatarController::goHome() { walkTo(view_->avatarStartPos(), base::on<&AvatarView::stand>(view_.get())); }

// Power-ups

void AvatarController::hurry(std::string_view, const content::PowerUpsVO& powerUp) { view_->activatePowerUp(powerUp); }

void AvatarController::slowDown(std::string_view, const content::PowerUpsVO& powerUp) { view_->deactivatePowerUp(powerUp); }

// Hands

bool AvatarController::hasJustMoved(const Product& product) const {
    return moved_.first.get() == &product && context.platform->time->sinceStart() - moved_.second < stage::toLookUp;
}

bool AvatarController::giveAvatarProduct(std::shared_ptr<Product> product, bool placeInDominantHand) {
    if (!product || areAvatarHandsFull() || hasJustMoved(*product)) return false;
    moved_ = {product, context.platform->time->sinceStart()};
    if (context.productDebuggingOn)
        context.log->info((products_.empty() ? "Ridad's MAIN HAND:\n" : "Ridad's OFF HAND:\n") + product->productLog(), this);
    context.audio->play("snd_ingredient_pickup");
    context.scalarUtil->setTutScalar("tut_product_taken_" + product->productUID(), 1);
    products_.insert(placeInDominantHand ? products_.begin() : products_.end(), std::move(product));
    view_->carryItems(products_);
    return true;
}

std::shared_ptr<Product> AvatarController::removeAvatarProduct(const Product& product) {
    const auto found = std::find_if(products_.begin(), products_.end(), [&](const auto& each) { return each.get() == &product; });
    if (found == products_.end()) return nullptr;
    const auto taken = *found;
    moved_ = {taken, context.platform->time->sinceStart()};
    products_.erase(found);
    view_->carryItems(products_);
    return taken;
}

void AvatarController::putBack(const Product& product, stage::Point source) {
    view_->showPutBack(product, *kitchen.view->fxLayer, source);
    removeAvatarProduct(product);
}

void AvatarController::logAvatarProducts() const {
    if (products_.empty()) return context.log->info("Ridad is not carrying anything to log", this);
    std::string text;
    for (const auto& product : products_) text += (text.empty() ? "Ridad's MAIN HAND:\n" : "\nRidad's OFF HAND:\n") + product->productLog();
    context.log->info(text, this);
}

}  // namespace kitchen
