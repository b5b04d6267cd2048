#include "platform/timers.h"

#include <algorithm>
#include <limits>

#include "base/log.h"

namespace platform {

struct Timers::Timer::Entry {
    std::int64_t due, interval;
    int timesLeft;
    base::Callback<void()> callback;
    bool running = true;
};

Timers::Timer& Timers::Timer::operator=(Timer&& other) noexcept {
    if (this == &other) return *this;
    stop();
    entry_ = std::move(other.entry_);
    return *this;
}

void Timers::Timer::stop() {
    if (entry_) entry_->running = false;
}

bool Timers::Timer::running() const { return entry_ && entry_->running; }

Timers::Timer Timers::after(std::int64_t milliseconds, base::Callback<void()> callback) {
    return every(milliseconds, std::move(callback), 1);
}

Timers::Timer Timers::every(std::int64_t milliseconds, base::Callback<void()> callback, int times) {
    const std::int64_t interval = std::clamp<std::int64_t>(milliseconds, 1, std::numeric_limits<std::int64_t>::max() / 4);
    entries_.push_back(std::make_shared<Timer::Entry>(
        Timer::Entry{now() + interval, interval, times > 0 ? times : std::numeric_limits<int>::max(), std::move(callback)}));
    return Timer(entries_.back());
}

void Timers::run() {
    const std::int64_t now = this->now();
    std::vector<std::shared_ptr<Timer::Entry>> due, ended;
    for (const auto& entry : entries_)
        if (!entry->running)
            ended.push_back(entry);  // their callbacks end with this function: they may hold objects that use the timers
        else if (entry->due <= now)
            due.push_back(entry);
    std::erase_if(entries_, [](const auto& entry) { return !entry->running; });
    std::stable_sort(due.begin(), due.end(), [](const auto& a, const auto& b) { return a->due < b->due; });

    for (const auto& entry : due) {
        if (!entry->running) continue;  // stopped by one that was called before it
        entry->due += entry->interval;
        if (entry->due <= now) entry->due = now + entry->interval;
        if (entry->timesLeft != std::numeric_limits<int>::max() && --entry->timesLeft == 0) entry->running = false;
        base::guard("timer", [&] { entry->callback(); });
    }
}

std::size_t Timers::count() const {
    return static_cast<std::size_t>(std::count_if(entries_.begin(), entries_.end(), [](const auto& entry) { return entry->running; }));
}

}  // namespace platform
