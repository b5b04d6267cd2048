#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "base/callback.h"
#include "base/time_source.h"

namespace platform {

// Timers that run beside the frames, on the main thread and between frames: time-outs, retries, the rhythm of the server
// queue. They go on while the game's animations are paused.
class Timers {
public:
    // Ends its timer when it goes away.
    class Timer {
    public:
        Timer() = default;
        ~Timer() { stop(); }
        Timer(Timer&&) noexcept = default;
        Timer& operator=(Timer&& other) noexcept;
        void stop();
        bool running() const;  // false from the start of the last call on

    private:
        friend class Timers;
        struct Entry;
        explicit Timer(std::shared_ptr<Entry> entry) : entry_(std::move(entry)) {}
        std::shared_ptr<Entry> entry_;
    };

    using Clock = std::int64_t (base::TimeSource::*)() const;
    explicit Timers(const base::TimeSource& time, Clock clock = &base::TimeSource::sinceStart) : time_(time), clock_(clock) {}

    [[nodiscard]] Timer after(std::int64_t milliseconds, base::Callback<void()> callback);
    // `times` 0: until stopped. After a long frame it fires once, not once for each interval that was missed.
    [[nodiscard]] Timer every(std::int64_t milliseconds, base::Callback<void()> callback, int times = 0);

    // Calls whatever is due, in the order in which it was due. What is started meanwhile waits for the next run.
    void run();
    std::size_t count() const;

private:
    std::int64_t now() const { return (time_.*clock_)(); }

    const base::TimeSource& time_;
    const Clock clock_;
    std::vector<std::shared_ptr<Timer::Entry>> entries_;
};

}  // namespace platform
