#pragma once
#include <optional>

#include "reel/normalizer.h"
#include "stage/display_object.h"

// The tweens that change one property of the list's display object:
//
//     Fade::make(*alist, 1, 0, {.wait = 200, .dur = 300, .killDob = true});
//     Scale::make(*alist, 0.4, 1, {.dur = 250, .easing = EASE_OUT}, {.center = true});
namespace reel {

// From one number to another. The start shows from the first frame on, also while the tween waits.
template <class Kind>
class Tween : public Normalizer {
public:
    double from = 0, to = 0;

    static std::shared_ptr<Kind> make(AnimList& alist, double from, double to, const StepOptions& options = {}) {
        auto tween = std::make_shared<Kind>();
        tween->from = from;
        tween->to = to;
        return add(alist, std::move(tween), options);
    }

protected:
    double value() const { return from + (to - from) * control; }
    void waiting() override { show(); }
};

class Fade : public Tween<Fade> {  // opacity, from 0 to 1
    void apply() override;
};

class Rotate : public Tween<Rotate> {  // degrees
    void apply() override;
};

void setBlur(stage::DisplayObject& dob, double blur);  // instead of all its filters; 0 leaves none

class Blur : public Tween<Blur> {  // units of the stage
    void apply() override;
};

struct ScaleOptions {
    bool horiz = true, vert = true;                            // which sides change
    bool center = false;                                       // its middle stays where it is at the start of the run
    base::Callback<void(stage::DisplayObject&)> onComplete{};  // once, at the end of the first run
};

class Scale : public Tween<Scale>, public ScaleOptions {  // leaves the object alone while it waits
public:
    static std::shared_ptr<Scale> make(AnimList& alist, double from, double to, const StepOptions& options = {},
                                       const ScaleOptions& scaleOptions = {});

private:
    void waiting() override {}
    void start() override;
    void apply() override;
    bool step() override;
    void finish() override { onComplete = nullptr; }
    void setScale(double scale);

    stage::Point middle_;
};

// The colour of a shape or a text, or that of the first child of a container. Colours are 0xRRGGBB.
class ColorShift : public Normalizer {
public:
    stage::Argb from = 0, to = 0;

    static std::shared_ptr<ColorShift> make(AnimList& alist, stage::Argb from, stage::Argb to, const StepOptions& options = {});

private:
    void waiting() override { show(); }
    void apply() override;
    void finish() override { target_ = nullptr; }

    std::shared_ptr<stage::DisplayObject> target_;
};

}  // namespace reel
