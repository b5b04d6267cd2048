#pragma once
#include <cstdint>

#include "frame/clock.h"

namespace frame {

// Calls its function once nobody has reset it for a while. A function that resets it is called again and again.
class Quiesce {
public:
    Quiesce(Clock& clock, Clock::Function function, std::int64_t wait, ILog* log = nullptr);
    ~Quiesce() { stop(); }
    Quiesce(const Quiesce&) = delete;
    Quiesce& operator=(const Quiesce&) = delete;

    void reset();
    void stop();

private:
    void run();

    Clock& clock_;
    Clock::Function function_;
    std::int64_t wait_;
    ILog* log_;
    std::uint32_t uid_ = 0;  // 0: nothing is coming
};

}  // namespace frame
