#include "commands/server_clock.h"

#include <algorithm>

namespace commands {

void ServerClock::reset(std::int64_t serverSeconds) {
    floor_ = serverSeconds;
    base_ = serverSeconds - minimumClientTimeDelay;
    setAt_ = time_.sinceStart();
}

std::int64_t ServerClock::curServerTime() const {
    if (base_ == 0) return 0;
    const std::int64_t now = pausedAt_ >= 0 ? pausedAt_ : time_.sinceStart();
    return std::max(floor_, base_ + (now - setAt_) / 1000);
}

std::int64_t ServerClock::answered(std::int64_t callSeconds, std::int64_t serverSeconds) {
    const std::int64_t lead = serverSeconds - callSeconds;
    if (lead >= minimumClientTimeDelay) return 0;
    const std::int64_t seconds = minimumClientTimeDelay - lead + 1;
    pauseSeconds_ = std::max(pauseSeconds_, seconds);
    if (pausedAt_ >= 0) return 0;
    pausedAt_ = time_.sinceStart();
    return seconds;
}

bool ServerClock::tick() {
    if (pausedAt_ < 0 || time_.sinceStart() - pausedAt_ < pauseSeconds_ * 1000) return false;
    base_ -= pauseSeconds_;
    pausedAt_ = pauseSeconds_ = -1;
    return true;
}

}  // namespace commands
