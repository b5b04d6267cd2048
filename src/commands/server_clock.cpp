#include "commands/server_clock.h"

#include <algorithm>
#include <cstdlib>

namespace commands {

void ServerClock::reset(std::int64_t serverSeconds) {
    if (isWrong(serverSeconds)) pausedAt_ = pauseSeconds_ = -1;
    floor_ = serverSeconds;
    base_ = serverSeconds - minimumClientTimeDelay;
    setAt_ = time_.sinceStartWithSleep();
}

std::int64_t ServerClock::curServerTime() const {
    if (base_ == 0) return 0;
    const std::int64_t now = pausedAt_ >= 0 ? pausedAt_ : time_.sinceStartWithSleep();
    return std::max(floor_, base_ + (now - setAt_) / 1000);
}

bool ServerClock::isWrong(std::int64_t serverSeconds) const { return std::abs(serverSeconds - curServerTime()) > mostError; }

void ServerClock::heard(std::int64_t serverSeconds) {
    if (isWrong(serverSeconds)) reset(serverSeconds);
}

std::int64_t ServerClock::answered(std::int64_t callSeconds, std::int64_t serverSeconds) {
    const std::int64_t lead = serverSeconds - callSeconds;
    if (lead >= minimumClientTimeDelay || lead < -mostError) return 0;  // the clock has been set anew since that call
    const std::int64_t seconds = minimumClientTimeDelay - lead + 1;
    pauseSeconds_ = std::max(pauseSeconds_, seconds);
    if (pausedAt_ >= 0) return 0;
    pausedAt_ = time_.sinceStartWithSleep();
    return seconds;
}

bool ServerClock::tick() {
    if (pausedAt_ < 0 || time_.sinceStartWithSleep() - pausedAt_ < pauseSeconds_ * 1000) return false;
    base_ -= pauseSeconds_;
    pausedAt_ = pauseSeconds_ = -1;
    return true;
}

}  // namespace commands
