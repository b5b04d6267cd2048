#pragma once
#include <cstdint>

#include "base/time_source.h"

namespace commands {

// What time it is on the game server, guessed between its answers, also while the machine sleeps. Whole seconds since 1970; 0 until
// it was set. It runs three seconds behind, and it stands still for a while when the client's clock proves too fast. Only a clock that
// is more than a minute wrong is set anew, also backwards.
class ServerClock {
public:
    static constexpr std::int64_t minimumClientTimeDelay = 3, mostError = 60;

    explicit ServerClock(const base::TimeSource& time) : time_(time) {}

    void reset(std::int64_t serverSeconds);
    std::int64_t curServerTime() const;
    std::int64_t curServerTimeMS() const { return curServerTime() * 1000; }
    std::int64_t startupServerTime() const { return base_; }
    std::int64_t startupClientTimeMS() const { return setAt_; }  // since the start of the app

    void heard(std::int64_t serverSeconds);  // from a server that says it now

    // A reply told the server's time for a call that was made at `callSeconds`. Gives the length of the
    // pause that begins because of it; one that is under way only grows.
    std::int64_t answered(std::int64_t callSeconds, std::int64_t serverSeconds);
    // Ends a pause that has lasted long enough; called with every tick of the queue. True when one ended.
    bool tick();

private:
    bool isWrong(std::int64_t serverSeconds) const;

    const base::TimeSource& time_;
    std::int64_t floor_ = 0, base_ = 0, setAt_ = 0;
    std::int64_t pausedAt_ = -1, pauseSeconds_ = -1;
};

}  // namespace commands
