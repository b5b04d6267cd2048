#include "guide/tutorial_model.h"

#include <utility>

#include "analytics/zest_bi_events.h"
#include "base/log.h"
#include "base/numbers.h"
#include "commands/player_loader.h"
#include "content/meta_data.h"
#include "content/rows/tutorial_rows.h"
#include "content/scalar_util.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "reel/anim_control.h"
#include "reel/task_anim.h"

namespace guide {

const content::TutorialStepVO* TutorialModel::tutorialStep() const {
    return sequence_ && index_ < steps_.size() ? steps_[index_] : nullptr;
}

void TutorialModel::startTutorialSequence(const content::TutorialSequenceVO& sequence) {
    sequence_ = &sequence;
    index_ = 0;
    steps_.clear();
    for (const std::string& uid : sequence.step)
        if (const auto* const step = context_.metaData->find<content::TutorialStepVO>(uid))
            steps_.push_back(step);
        else
            context_.log->error(".startTutorialSequence: " + sequence.uid + " has no step " + uid, this);
    for (const auto* const step : steps_) context_.scalarUtil->setScalar(step->uid, TUT_STEP_STATE_AVAILABLE, true);
    context_.playerLoader->commands.send<commands::PLAYER_TUT_START_SEQ>(sequence.uid);
    context_.scalarUtil->setScalar(sequence.uid, TUT_SEQ_STATE_IN_PROGRESS);
    goOn();
}

void TutorialModel::goOn() {
    next_ = later(1, [this] {
        if (const auto* const step = tutorialStep())
            context_.scalarUtil->setScalar(step->uid, TUT_STEP_STATE_STARTED);
        else
            context_.scalarUtil->setScalar(sequence_->uid, TUT_SEQ_STATE_COMPLETED);
    });
}

void TutorialModel::startTutorialStep(const content::TutorialStepVO& step) {
    context_.audio->play("snd_tutorial");
    pay(step, step.startReward, 1);
    context_.playerLoader->commands.send<commands::PLAYER_TUT_START_STEP>(step.uid);
    if (step.autoCompleteTime > 0)
        autoComplete_ = later(base::toInt64(step.autoCompleteTime * 1000), base::on<&TutorialModel::handleItemClicked>(this));
}

void TutorialModel::handleItemClicked() {
    if (const auto* const step = tutorialStep()) context_.scalarUtil->setScalar(step->uid, TUT_STEP_STATE_COMPLETED);
}

void TutorialModel::endTutorialStep(bool doNextStep) {
    const content::TutorialStepVO& step = *tutorialStep();
    stopTimers();
    analytics::ZestBIEvents(context_.systemContext).logTutorialStepComplete(step.uid);
    pay(step, step.endReward, 2);
    context_.playerLoader->commands.send<commands::PLAYER_TUT_END_STEP>(step.uid);
    ++index_;
    if (doNextStep) goOn();
}

void TutorialModel::endTutorialSequence() {
    stopTimers();
    context_.playerLoader->commands.send<commands::PLAYER_TUT_END_SEQ>(sequence_->uid);
    sequence_ = nullptr;
}

void TutorialModel::autoCompleteTutorialSequence() {
    if (!sequence_) return;
    stopTimers();
    for (bool isCurrent = true; const auto* const step = tutorialStep(); isCurrent = false) {
        if (!isCurrent) startTutorialStep(*step);
        context_.scalarUtil->setScalar(step->uid, TUT_STEP_STATE_COMPLETED);
        endTutorialStep(false);
    }
    context_.scalarUtil->setScalar(sequence_->uid, TUT_SEQ_STATE_COMPLETED);
    endTutorialSequence();
}

void TutorialModel::breakOff() {
    stopTimers();
    sequence_ = nullptr;
}

// A sequence that was interrupted begins again, but what a step has paid it doesn't pay twice.
void TutorialModel::pay(const content::TutorialStepVO& step, const std::vector<std::string>& rewards, int part) const {
    const std::string paid = "paid_" + sequence_->uid + "_" + step.uid;
    if (rewards.empty() || context_.scalarUtil->getScalar(paid) >= part) return;
    context_.scalarUtil->setScalar(paid, part);
    base::guard("TutorialModel.pay", [&] { context_.scalarUtil->rewardScalars(rewards); });
}

// The kitchen may stand still meanwhile.
std::shared_ptr<reel::TaskAnim> TutorialModel::later(std::int64_t milliseconds, base::Callback<void()> what) {
    if (!animList_) animList_ = context_.pauseAnimControl->attachAnimList(this, nullptr, true);
    return reel::TaskAnim::make(*animList_, {.wait = milliseconds})->addTask(std::move(what));
}

void TutorialModel::stopTimers() {
    for (auto* const timer : {&next_, &autoComplete_})
        if (const auto running = std::exchange(*timer, nullptr)) running->destroy();
}

}  // namespace guide
