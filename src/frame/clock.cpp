/*
 * Keeps the waiting calls sorted by due time, latest first, so that a frame takes the due ones off
 * the end of the vector. Once init has registered tick, these run first and the every-frame
 * callbacks after them.
 */
#include "frame/clock.h"

#include <algorithm>

#include "base/log.h"
#include "base/take_out.h"
#include "frame/enter_frame_dispatcher.h"

namespace frame {

void Clock::init(EnterFrameDispatcher& dispatcher) { dispatcher.register_(base::on<&Clock::tick>(this)); }

std::uint32_t Clock::schedule(Function function, std::int64_t milliseconds, ILog* log) {
    if (!function) {
        if (log) log->error("scheduled callback was null");
        return 0;
    }
    const std::int64_t due = time_.sinceStart() + milliseconds;
    // A call goes in front of those with an equal due time, so calls due together run in the order
    // they were scheduled.
    const auto place =
        std::lower_bound(pending_.begin(), pending_.end(), due, [](const Pending& one, std::int64_t moment) { return one.due > moment; });
    pending_.insert(place, {nextUid_, due, std::move(function)});
    return nextUid_++;
}

std::uint32_t Clock::reschedule(std::uint32_t uid, Function function, std::int64_t milliseconds, ILog* log) {
    cancel(uid);
    return schedule(std::move(function), milliseconds, log);
}

bool Clock::cancel(std::uint32_t uid) {
    return !base::takeOut(pending_, [uid](const Pending& one) { return one.uid == uid; }).empty();
}

void Clock::clear() {
    pending_.clear();
    everyFrame_.clear();
}

void Clock::tick() {
    const std::int64_t now = time_.sinceStart();
    while (!pending_.empty() && pending_.back().due < now) {
        // The entry leaves the vector before its function runs, since the function may schedule or
        // cancel.
        const Function function = std::move(pending_.back().function);
        pending_.pop_back();
        base::guard("clock", function);
    }
    everyFrame_.call();
}

}  // namespace frame
