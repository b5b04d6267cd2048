#pragma once
#include <string>
#include <vector>

#include "base/hold.h"
#include "base/object.h"
#include "base/value.h"
#include "guide/tutorial_model.h"
#include "guide/tutorial_touch_control.h"
#include "guide/tutorial_view.h"

namespace guide {

// Shows new players how to cook. What they learn together is a sequence of steps, both written in the content. A sequence begins when
// its trigger comes to hold: a value of the player, or one of the "tut_…" values by which the game tells what happens. When the view
// closes in which it has begun, it breaks off.
//
// How far somebody has come stands in the player's values of the sequences and steps. Writing them is what moves the tutorial on: the
// model writes, this hears of it and tells model and view what has begun or ended.
class TutorialController : public base::Object {
public:
    explicit TutorialController(game::CorvaneContext& context);
    void connect();

    bool isEnabled() const { return !pending_.empty(); }                     // somebody still has something to learn
    bool isShowing() const { return model_.tutorialSequence() != nullptr; }  // much of the game stands back meanwhile
    bool isEnding() const { return isShowing() && !model_.tutorialStep(); }  // with the next frame; nobody can learn anything until then
    bool holdsChef() const { return isEnding() || view_.isThere(); }         // but not between two steps: he does what the first has wanted
    void endTutorial();                                                      // at once, as if all its steps had been done
    void breakOff();                                                         // at once, and it begins again when its time comes
    void skipAll();  // also those that are still to come: whoever plays knows how. "skip_tutorials" on the bus does the same

    void teachAgain(const content::TutorialSequenceVO& sequence);  // when its time comes next, whoever has had it

    // What the step waits for: a tap on it, or a finger that sweeps over it.
    bool wants(const stage::DisplayObject& item) const { return view_.handleItemClicked(item); }
    void handleItemClicked(stage::DisplayObject& item);
    bool isScrim(const stage::DisplayObject& item) const { return view_.isScrim(item); }  // takes what meets neither the hole nor "Next"
    const stage::Container* nextButton() const { return view_.nextButton(); }

private:
    void contentReady();
    void sessionBegun();
    void scalarUpdated(const std::string& key, const base::Value& change);
    void lookForTrigger(const std::string& uid);
    void sequenceChanged(const content::TutorialSequenceVO& sequence);
    void stepChanged(const content::TutorialStepVO& step);
    bool isDue(const content::TutorialSequenceVO& sequence) const;
    void finish();

    game::CorvaneContext& context_;
    TutorialTouchControl touchControl_;
    TutorialModel model_;
    TutorialView view_;
    std::vector<const content::TutorialSequenceVO*> pending_;  // nobody has completed these yet
    std::string place_;                                        // the view in which the lesson has begun
    base::Hold commands_;                                      // leave together, once the sequence has ended
    bool suspended_ = false;                                   // what is written now moves nothing on
};

}  // namespace guide
