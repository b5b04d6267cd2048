#pragma once
#include "reel/anim_base.h"
#include "reel/anim_list.h"

namespace reel {

// The base of all tweens: turns time into a progress from 0 to 1, shaped by the easing. A kind only says what to show at a
// progress. An oscillating tween runs the same way back in time.
class Normalizer : public AnimBase {
public:
    double control = 0;  // the progress now

protected:
    // Adds a new tween to a list. It takes a millisecond at least.
    template <class Kind>
    static std::shared_ptr<Kind> add(AnimList& alist, std::shared_ptr<Kind> tween, const StepOptions& options) {
        tween->prepare(alist, options);
        return alist.add(std::move(tween));
    }

    virtual void apply() = 0;  // shows `control` on the display object
    void show() {              // nothing, once the object is gone
        if (alist->dob) apply();
    }
    bool advance();  // works out `control`; true at the end of the run
    bool step() override;
    void swapEnds() override { back_ = !back_; }

private:
    void prepare(const AnimList& alist, const StepOptions& options);

    bool back_ = false;
};

}  // namespace reel
