#pragma once
#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/callback.h"
#include "base/time_source.h"

namespace platform {

// Threads for what takes longer than a frame may, such as decoding pictures. What follows from it happens on the main thread, in the
// order in which it was asked for.
class Workers {
public:
    using Then = base::Callback<void(const std::string& error)>;  // what the work has thrown; empty when all went well

    explicit Workers(const base::TimeSource& time);
    ~Workers();

    // `work` runs beside the game: it may use only what nobody else changes meanwhile, and may not write to the log. When nothing
    // follows from it, it only saves time later, and isn't done in stepped time.
    void add(std::function<void()> work, Then then = {});

    // Tells of work that is done, and of no more once so many milliseconds have passed. In stepped time it waits for all of it, so
    // that a run repeats.
    void run(std::int64_t milliseconds = 5);
    bool idle() const { return jobs_.empty(); }  // nobody waits for anything
    bool exact() const { return exact_; }        // time is stepped, and a run repeats

private:
    struct Job {
        std::function<void()> work;
        Then then;
        std::string error{};
        bool done = false;
        std::optional<int> waitsFor{};  // a file of the page
    };
    struct Threads;

    const base::TimeSource& time_;
    const bool exact_;
    std::deque<std::shared_ptr<Job>> jobs_;  // those that something follows from; only for the main thread
    std::unique_ptr<Threads> threads_;       // once there is work
};

}  // namespace platform
