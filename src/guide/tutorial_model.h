#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "base/callback.h"
#include "base/object.h"

namespace content {
struct TutorialSequenceVO;
struct TutorialStepVO;
}  // namespace content
namespace game {
class CorvaneContext;
}
namespace reel {
class AnimList;
class TaskAnim;
}  // namespace reel

namespace guide {

// The sequence that runs: which step it is at, what the steps pay, and what the server hears of it.
//
// It never calls whoever shows the tutorial. It writes how far a sequence or a step has come, and is told in turn what has begun or
// ended. The next thing is written a moment later, so that what ends has ended before anything else begins.
class TutorialModel : public base::Object {
public:
    // The player's values of sequences and steps
    static constexpr int TUT_SEQ_STATE_AVAILABLE = 0, TUT_SEQ_STATE_STARTED = 1, TUT_SEQ_STATE_IN_PROGRESS = 2, TUT_SEQ_STATE_COMPLETED = 3;
    static constexpr int TUT_STEP_STATE_AVAILABLE = 0, TUT_STEP_STATE_STARTED = 1, TUT_STEP_STATE_COMPLETED = 2;

    explicit TutorialModel(game::CorvaneContext& context) : context_(context) {}

    const content::TutorialSequenceVO* tutorialSequence() const { return sequence_; }  // null: nothing is being taught
    const content::TutorialStepVO* tutorialStep() const;                               // also while it is about to begin

    void startTutorialSequence(const content::TutorialSequenceVO& sequence);
    void startTutorialStep(const content::TutorialStepVO& step);
    void endTutorialStep(bool doNextStep = true);
    void endTutorialSequence();
    void autoCompleteTutorialSequence();  // with all that its steps still pay
    void breakOff();                      // as if the program had ended
    void handleItemClicked();             // the player has done what the step wants

private:
    void pay(const content::TutorialStepVO& step, const std::vector<std::string>& rewards, int part) const;
    void goOn();
    std::shared_ptr<reel::TaskAnim> later(std::int64_t milliseconds, base::Callback<void()> what);
    void stopTimers();

    game::CorvaneContext& context_;
    const content::TutorialSequenceVO* sequence_ = nullptr;
    std::vector<const content::TutorialStepVO*> steps_;
    std::size_t index_ = 0;
    std::shared_ptr<reel::AnimList> animList_;
    std::shared_ptr<reel::TaskAnim> next_, autoComplete_;
};

}  // namespace guide
