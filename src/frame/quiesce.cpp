/*
 * Puts off one call on the clock: reset books it anew with the full wait, stop cancels it, and
 * uid_ names the booking in between.
 */
#include "frame/quiesce.h"

#include <algorithm>

namespace frame {

Quiesce::Quiesce(Clock& clock, Clock::Function function, std::int64_t wait, ILog* log)
    : clock_(clock), function_(std::move(function)), wait_(std::max<std::int64_t>(wait, 0)), log_(log) {
    if (log && wait < 0) log->warning("Quiesce was instantiated with a negitive wait time");
    if (log && !function_) log->error("quiesce Function is null");
}

void Quiesce::reset() { uid_ = clock_.reschedule(uid_, base::on<&Quiesce::run>(this), wait_, log_); }

void Quiesce::stop() {
    clock_.cancel(uid_);
    uid_ = 0;
}

void Quiesce::run() {
    // Cleared before the call, so that a reset from inside the function keeps its new booking.
    uid_ = 0;
    const Clock::Function function = function_;  // it may end this object
    function();
}

}  // namespace frame
