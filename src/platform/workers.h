#pragma once
#include <deque>
#include <functional>
#include <memory>
#include <string>

#include "base/callback.h"
#include "base/time_source.h"
#include "platform/threads.h"

namespace platform {

// For what takes longer than a frame may, such as decoding pictures. What follows from it happens on the main thread, in the order in
// which it was asked for.
class Workers {
public:
    using Then = base::Callback<void(const std::string& error)>;  // what the work has thrown; empty when all went well
    using Here = std::function<bool()>;

    explicit Workers(const base::TimeSource& time);

    // `work` runs beside the game: it may use only what nobody else changes meanwhile, and may not write to the log. When nothing
    // follows from it, it only saves time later, and isn't done in stepped time. It begins as soon as the files that it needs are
    // `here`, and lets all others pass until then.
    void add(std::function<void()> work, Then then = {}, Here here = {});

    // Tells of work that is done, and of no more once so many milliseconds have passed. In stepped time it waits for all of it, so
    // that a run repeats.
    void run(std::int64_t milliseconds = 5);
    bool idle() const { return jobs_.empty(); }  // nothing is left to do
    bool exact() const { return exact_; }        // time is stepped, and a run repeats

private:
    struct Job {
        std::shared_ptr<Threads::Work> work;
        Then then;
        Here here;
        bool begun = false;
    };
    bool begins(Job& job);

    const base::TimeSource& time_;
    const bool exact_;
    std::deque<std::shared_ptr<Job>> jobs_;  // only for the main thread
    Threads threads_;
};

}  // namespace platform
