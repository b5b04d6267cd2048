/*
 * Turns the time since a tween's start into its eased progress. prepare() settles the options and
 * duration, then each step() lets advance() work out `control` before show() hands it on.
 */
#include "reel/normalizer.h"

#include <algorithm>

#include "base/numbers.h"
#include "reel/anim_control.h"

namespace reel {
namespace {

// At 0.25 EASE_IN gives 0.0625, EASE_OUT 0.4375 and EASE_BOTH 0.125. All keep 0 and 1 in place.
double eased(double t, Easing easing) {
    switch (easing) {
        case EASE_IN:
            return t * t;
        case EASE_OUT:
            return 1 - (1 - t) * (1 - t);
        case EASE_BOTH:
            return t < 0.5 ? 2 * t * t : 1 - 2 * (1 - t) * (1 - t);
        default:
            return t;
    }
}

}  // namespace

void Normalizer::prepare(const AnimList& alist, const StepOptions& options) {
    static_cast<StepOptions&>(*this) = options;
    if (alist.control) dur = base::toInt64(static_cast<double>(dur) * alist.control->durationModifier);
    dur = std::max<std::int64_t>(dur, 1);
}

bool Normalizer::advance() {
    const std::int64_t elapsed = time() - stime - wait;
    const double t = elapsed >= dur ? 1 : static_cast<double>(elapsed) / static_cast<double>(dur);
    // Turned round before the easing, so the way back follows the same curve.
    control = eased(back_ ? 1 - t : t, easing);
    return elapsed >= dur;
}

bool Normalizer::step() {
    const bool finished = advance();
    show();
    return finished;
}

}  // namespace reel
