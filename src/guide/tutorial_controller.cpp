#include "guide/tutorial_controller.h"

#include <algorithm>
#include <utility>

#include "assets/asset_groups.h"
#include "base/has.h"
#include "commands/server_communication_manager.h"
#include "content/meta_data.h"
#include "content/rows/tutorial_rows.h"
#include "content/scalar_util.h"
#include "frame/key_dispatcher.h"
#include "game/corvane_context.h"
#include "guide/stories.h"
#include "screens/view_master.h"
#include "shell/inative_shell.h"

namespace guide {

using content::TutorialSequenceVO;
using content::TutorialStepVO;

TutorialController::TutorialController(game::CorvaneContext& context)
    : context_(context),
      touchControl_(context.systemContext, base::on<&TutorialController::handleItemClicked>(this)),
      model_(context),
      view_(context, touchControl_, base::on<&TutorialController::endTutorial>(this),
            base::on<&TutorialModel::handleItemClicked>(&model_)) {}

void TutorialController::connect() {
    frame::KeyDispatcher& bus = *context_.dispatcher;
    bus.addKeyListener("meta.data.ready", base::on<&TutorialController::contentReady>(this));
    for (const char* const key : {"startup_finished", "game_refresh_complete"})
        bus.addKeyListener(key, base::on<&TutorialController::sessionBegun>(this));
    bus.addKeyListener("scalar_updated", base::on<&TutorialController::scalarUpdated>(this));
    bus.addKeyListener("skip_tutorials", base::on<&TutorialController::skipAll>(this));
    bus.addKeyListener("popup_closed", [this](const std::string&, const base::Value& view) {
        if (view.text() == place_ && !isEnding()) breakOff();
    });
    context_.nativeShell->game.isTutorialShowing = [this] { return isShowing(); };
    context_.assetGroups->game.tutorialIsShowing = [this] { return isShowing(); };
}

void TutorialController::contentReady() {
    endTutorial();
    pending_ = context_.metaData->all<TutorialSequenceVO>();
    std::erase_if(pending_, [this](const TutorialSequenceVO* sequence) {
        return context_.scalarUtil->getScalar(sequence->uid) == TutorialModel::TUT_SEQ_STATE_COMPLETED;
    });
}

bool TutorialController::isDue(const TutorialSequenceVO& sequence) const {
    const content::ScalarUtil& values = *context_.scalarUtil;
    return values.getScalar(sequence.uid) == TutorialModel::TUT_SEQ_STATE_AVAILABLE && !sequence.trigger.empty() &&
           values.hasScalar(sequence.trigger) && values.hasScalars(sequence.unlockCost);
}

// One that the last session has interrupted begins anew: at once, or when its trigger comes again.
void TutorialController::sessionBegun() {
    for (const TutorialSequenceVO* const sequence : std::vector(pending_)) {
        const double state = context_.scalarUtil->getScalar(sequence->uid);
        const bool interrupted = state == TutorialModel::TUT_SEQ_STATE_STARTED || state == TutorialModel::TUT_SEQ_STATE_IN_PROGRESS;
        const bool waits = interrupted && !sequence->trigger.empty();
        if (waits) context_.scalarUtil->setScalar(sequence->uid, TutorialModel::TUT_SEQ_STATE_AVAILABLE, true);
        if ((interrupted && !waits) || isDue(*sequence))
            return context_.scalarUtil->setScalar(sequence->uid, TutorialModel::TUT_SEQ_STATE_STARTED, true);
    }
}

// Each value that is written anywhere in the game comes through here.
void TutorialController::scalarUpdated(const std::string&, const base::Value& change) {
    if (pending_.empty() || suspended_ || context_.resetting) return;
    const std::string uid = change["uid"].text();
    if (const auto* const sequence = context_.metaData->find<TutorialSequenceVO>(uid))
        sequenceChanged(*sequence);
    else if (const auto* const step = context_.metaData->find<TutorialStepVO>(uid))
        stepChanged(*step);
    else if (!isShowing() && !context_.stories->isShowing() && !context_.systemContext.logo)  // they speak in the same place
        lookForTrigger(uid);
}

void TutorialController::lookForTrigger(const std::string& uid) {
    const auto names = [&](const std::string& trigger) {  // "1*tut_map_shown"
        return trigger.ends_with(uid) && (trigger.size() == uid.size() || trigger[trigger.size() - uid.size() - 1] == '*');
    };
    const auto due =
        std::ranges::find_if(pending_, [&](const TutorialSequenceVO* sequence) { return names(sequence->trigger) && isDue(*sequence); });
    if (due != pending_.end()) context_.scalarUtil->setScalar((*due)->uid, TutorialModel::TUT_SEQ_STATE_STARTED);
}

void TutorialController::sequenceChanged(const TutorialSequenceVO& sequence) {
    const double state = context_.scalarUtil->getScalar(sequence.uid);
    if (state == TutorialModel::TUT_SEQ_STATE_STARTED && !isShowing()) {
        context_.dispatcher->dispatchKeyEvent("tut_seq_started");
        commands_ = context_.serverCommunicationManager->commandQueue.hold();
        place_ = context_.viewMaster->getCurrentPopupName();
        view_.startTutorialSequence();
        model_.startTutorialSequence(sequence);
    } else if (state == TutorialModel::TUT_SEQ_STATE_COMPLETED) {
        std::erase(pending_, &sequence);
        if (model_.tutorialSequence() != &sequence) return;
        context_.dispatcher->dispatchKeyEvent("tut_seq_ended");
        model_.endTutorialSequence();
        finish();
    }
}

void TutorialController::stepChanged(const TutorialStepVO& step) {
    if (model_.tutorialStep() != &step) return;
    const double state = context_.scalarUtil->getScalar(step.uid);
    if (state == TutorialModel::TUT_STEP_STATE_STARTED) {
        model_.startTutorialStep(step);
        view_.startTutorialStep(step);
    } else if (state == TutorialModel::TUT_STEP_STATE_COMPLETED) {
        model_.endTutorialStep();
        view_.endTutorialStep(isEnding());
    }
}

void TutorialController::handleItemClicked(stage::DisplayObject& item) {
    if (wants(item)) model_.handleItemClicked();
}

void TutorialController::endTutorial() {
    if (!isShowing()) return;
    suspended_ = true;
    model_.autoCompleteTutorialSequence();
    suspended_ = false;
    finish();
}

void TutorialController::breakOff() {
    if (!isShowing()) return;
    const TutorialSequenceVO& sequence = *model_.tutorialSequence();
    model_.breakOff();
    finish();
    context_.scalarUtil->setScalar(sequence.uid, TutorialModel::TUT_SEQ_STATE_AVAILABLE, true);
}

void TutorialController::skipAll() {
    endTutorial();
    for (const TutorialSequenceVO* const sequence : std::exchange(pending_, {}))
        context_.scalarUtil->setScalar(sequence->uid, TutorialModel::TUT_SEQ_STATE_COMPLETED);
}

void TutorialController::teachAgain(const TutorialSequenceVO& sequence) {
    if (!base::has(pending_, &sequence)) pending_.push_back(&sequence);
    context_.scalarUtil->setScalar(sequence.uid, TutorialModel::TUT_SEQ_STATE_AVAILABLE);
}

// Taps reach the game again, and the server hears what was done.
void TutorialController::finish() {
    view_.endTutorialSequence();
    commands_ = nullptr;
}

}  // namespace guide
