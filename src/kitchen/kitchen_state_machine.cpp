#include "kitchen/kitchen_state_machine.h"

#include "commands/server_communication_manager.h"
#include "content/rows/level_rows.h"
#include "content/scalar_util.h"
#include "frame/key_dispatcher.h"
#include "game/corvane_context.h"
#include "guide/tutorial_controller.h"
#include "kitchen/avatar_controller.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/kitchen_mode.h"
#include "kitchen/kitchen_view.h"
#include "kitchen/machines/machine_controller.h"
#include "kitchen/rules/level_model.h"
#include "kitchen/rules/power_up_controller.h"
#include "kitchen/rules/twists.h"
#include "levels/level_popups.h"
#include "levels/special_land_model.h"
#include "map/worlds.h"
#include "reel/anim_control.h"
#include "reel/task_anim.h"

namespace kitchen {

using Door = KitchenView::Door;

KitchenStateMachine::KitchenStateMachine(Kitchen& kitchen) : kitchen_(kitchen), context_(kitchen.context) {}

double KitchenStateMachine::gameElapsedTime() const {
    return alist && startTime_ ? static_cast<double>((endTime_ ? endTime_ : time()) - startTime_) : 0;
}

bool KitchenStateMachine::step() {
    switch (state_) {
        case STATE_GAME_INTRO:
            intro();
            break;
        case STATE_GAME_START:
            startGame();
            break;
        case STATE_GAME_RUNNING:
            run();
            break;
        case STATE_GAME_END:
            endGame();
            break;
        case STATE_WAITING:
            break;
    }
    return false;
}

void KitchenStateMachine::intro() {
    mode_ = makeGameMode(kitchen_);
    state_ = STATE_GAME_START;  // once the goals have been read: they pause the kitchen
    const bool firstRound = context_.worlds->isNormalWorld() || kitchen_.levelRow.roundSeq == 1;
    if (firstRound && !context_.tutorials->isShowing() && !context_.practiceMode) levels::showGoals(context_);
}

void KitchenStateMachine::startGame() {
    commands_ = context_.serverCommunicationManager->commandQueue.hold();
    context_.dispatcher->once("outro.done", base::on<&KitchenController::quitToMap>(context_.kitchenController));
    platform::Application& application = *context_.platform->application;
    application.quitting.add(base::on<&KitchenStateMachine::programEnds>(this));
    if (context_.platform->device.endsUnseen) application.deactivated.add(base::on<&KitchenStateMachine::leftUnseen>(this));
    mode_->startGame();
    state_ = STATE_GAME_RUNNING;
    kitchen_.view->slideDoor(Door::up);
    constexpr std::int64_t onceBoostsHaveStarted = 1;
    reel::TaskAnim::make(*kitchen_.animList, {.wait = onceBoostsHaveStarted})->addTask(base::on<&KitchenStateMachine::tellLessons>(this));
    kitchen_.twists->triggerTwist("level_start");
    startTime_ = time();
}

// They would talk over the cards of the boosts. True: they have to wait.
bool KitchenStateMachine::tellLessons() {
    if (kitchen_.powerUps->somethingShows()) return true;
    context_.scalarUtil->setTutScalar("tut_level_started_" + kitchen_.levelRow.uid, 1);
    return false;
}

void KitchenStateMachine::run() {
    if (kitchen_.view->door() != Door::partial && mode_->isGameAlmostFinished()) {
        kitchen_.level->closedBy = mode_->closedBy();  // whoever leaves from now on changes nothing
        kitchen_.twists->triggerTwist("level_ending", shared_from_this());
        kitchen_.view->slideDoor(Door::partial);
        kitchen_.view->showLastOrders();
        mode_->onGameAlmostFinished();
    }
    // Nobody waits in an empty kitchen for the last coins. In a lesson the player picks them up himself.
    if (kitchen_.view->door() == Door::partial && kitchen_.customers->allHaveLeft() && !context_.tutorials->isShowing())
        kitchen_.lootDrops->collectAll();
    if (!kitchen_.playing() || mode_->updateGame()) state_ = STATE_GAME_END;
}

void KitchenStateMachine::endGame() {
    state_ = STATE_WAITING;
    if (context_.worlds->isSpecialWorld()) return endRound();
    if (mode_->failedLevel()) return levels::offerLastChance(context_, base::on<&KitchenStateMachine::lastChanceAnswered>(this));
    endNormally();
}

void KitchenStateMachine::lastChanceAnswered(bool taken) {
    if (ended() || state_ != STATE_WAITING) return;
    if (!taken) return endNormally();
    mode_->startLastChance();
    state_ = STATE_GAME_RUNNING;
}

void KitchenStateMachine::tryAgain(base::Callback<void()> what) {
    constexpr std::int64_t soon = 100;
    reel::TaskAnim::make(*kitchen_.animList, {.wait = soon})->addTask(std::move(what));
}

void KitchenStateMachine::endNormally() {
    if (context_.tutorials->isShowing()) return tryAgain(base::on<&KitchenStateMachine::endNormally>(this));
    endTime_ = time();
    kitchen_.end();
    if (kitchen_.view->door() != Door::partial) kitchen_.level->closedBy = mode_->closedBy();
    kitchen_.view->slideDoor(Door::down);
    kitchen_.level->levelWon = !mode_->failedLevel();
    playFinish();
}

void KitchenStateMachine::endRound() {
    constexpr double lastRound = 3;
    endTime_ = time();
    kitchen_.end();
    kitchen_.level->levelWon = true;
    if (kitchen_.levelRow.roundSeq == lastRound) kitchen_.view->slideDoor(Door::down);
    playFinish();
}

// The chef cheers or sulks, once he is free.
void KitchenStateMachine::playFinish() {
    if (kitchen_.avatar->isAvatarBusy()) return tryAgain(base::on<&KitchenStateMachine::playFinish>(this));
    kitchen_.machines->resetMachines();  // he may have begun something
    context_.dispatcher->once("avatar_anim_finish", base::on<&KitchenStateMachine::settle>(this));
    kitchen_.avatar->playLevelFinishAnimation(hasReasonToCheer());
}

// The rounds of a feast always count as won until it is settled.
bool KitchenStateMachine::hasReasonToCheer() const {
    if (context_.worlds->isNormalWorld()) return kitchen_.level->levelWon;
    return context_.kitchenController->feasts->isWorthACheer(kitchen_);
}

void KitchenStateMachine::settle() {
    const base::Hold together = std::exchange(commands_, nullptr);
    if (together) kitchen_.level->doPostLevelEnd();
}

// Nobody will see the chef cheer any more, nor end his lesson, nor take the last chance.
void KitchenStateMachine::programEnds() {
    if (state_ != STATE_GAME_END && state_ != STATE_WAITING) return;
    kitchen_.lootDrops->collectAll();
    settle();
}

// Out of sight a phone may end the game without a word. Whoever comes back finds the result, or what still waits for him.
void KitchenStateMachine::leftUnseen() {
    if (endTime_) settle();
}

void KitchenStateMachine::finish() {
    platform::Application& application = *context_.platform->application;
    application.quitting.remove(base::on<&KitchenStateMachine::programEnds>(this));
    application.deactivated.remove(base::on<&KitchenStateMachine::leftUnseen>(this));
    mode_ = nullptr;
    commands_ = nullptr;
}

}  // namespace kitchen
