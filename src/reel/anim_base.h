#pragma once
#include <cstdint>

#include "base/callback.h"
#include "reel/anim.h"

namespace stage {
class DisplayObject;
}

namespace reel {

class AnimBase;

enum Easing { EASE_NONE, EASE_IN, EASE_OUT, EASE_BOTH };

// How a step runs. Each `make` takes it last: `{.wait = 200, .dur = 500, .easing = EASE_OUT, .killDob = true}`. The same fields
// can be written later, on the step itself.
struct StepOptions {
    std::int64_t wait = 0;  // milliseconds from its first frame to its start; below 0 it never starts
    std::int64_t dur = 0;   // milliseconds of one run
    Easing easing = EASE_NONE;
    bool block = false;      // the steps after it wait until it has ended
    bool loop = false;       // starts again whenever it has finished
    bool osc = false;        // the same, and each run goes back the other way
    int repeat = -1;         // so many further runs, whatever `loop` says; -1: not counted
    bool killDob = false;    // at its end the display object goes, and the list ends
    bool killAlist = false;  // at its end the list ends; the display object stays
    bool verbose = false;    // writes into the log what it does
    // Hears that the step has ended by itself, also when it gave up: whoever waits for it goes on. Answers true to end the whole list.
    base::Callback<bool(AnimBase& step)> listener{};
};

// One thing that takes time. Its own kind is what it does in `start`, `step` and `finish`; waiting, running again and holding
// back others are the same for all.
//
// A step that fails is reported, tried once more in the next frame, and then gives up; all others go on.
class AnimBase : public Anim, public StepOptions {
public:
    std::int64_t stime = 0;  // when this run's wait began, on the control's clock; 0: its first frame is yet to come

    bool gaveUp() const { return gaveUp_; }  // it ends without having done its work
    std::int64_t getElapsedTime() const;     // since `stime`
    std::int64_t getTimeRemaining() const;   // until the wait is over
    bool animate() override;
    void destroy(Owner destroyer = {}) override;

protected:
    virtual void start() {}                // once, when the wait is over: read here what to start from
    virtual bool step() { return false; }  // each frame from then on; true: finished
    virtual void finish() {}               // once, however it ended: let go of what you hold
    virtual void waiting() {}              // each frame before `start`
    virtual void swapEnds() {}             // the next run goes back the other way

    // After this run.
    bool runsAgain() const { return repeat >= 0 ? repeat > 0 : loop || osc; }
    std::int64_t time() const;          // the control's clock, the same for all steps of a frame
    stage::DisplayObject& dob() const;  // the list's display object; throws where there is none
    // For steps that go on for as long as they are told: 0 is for ever.
    bool over() const { return dur != 0 && time() > stime + wait + dur; }

private:
    Then turn() override;
    void doLoop();
    Then end();

    bool started_ = false;
    bool failed_ = false;  // in its last frame
    bool gaveUp_ = false;
};

}  // namespace reel
