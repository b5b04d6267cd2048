#include "base/sleep_clock.h"

#include <ctime>

namespace base {

std::int64_t steadyWithSleep() {
    std::timespec now{};
    clock_gettime(CLOCK_BOOTTIME, &now);
    return std::int64_t{now.tv_sec} * 1000 + now.tv_nsec / 1000000;
}

}  // namespace base
