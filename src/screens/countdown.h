#pragma once
#include <cstdint>
#include <string>

#include "base/callback.h"

namespace game {
class CorvaneContext;
}

namespace screens {

// Tells each second how long something is still on offer, and when its time is over. Whoever shows it keeps one as a member.
class Countdown {
public:
    explicit Countdown(game::CorvaneContext& context) : context_(context) {}
    ~Countdown() { stop(); }
    Countdown(const Countdown&) = delete;
    Countdown& operator=(const Countdown&) = delete;

    // `end`: milliseconds by the server's clock. The first word comes at once: "1d 2h 3m 4s".
    void start(std::int64_t end, base::Callback<void(const std::string& remaining)> tick, base::Callback<void()> over);
    void stop();

private:
    void tell();

    game::CorvaneContext& context_;
    std::int64_t end_ = 0;
    base::Callback<void(const std::string&)> tick_;
    base::Callback<void()> over_;
    int timer_ = 0;
};

}  // namespace screens
