#include <chrono>

#include "base/sleep_clock.h"

namespace base {

// Browsers have no other clock that is sure to go on while the machine sleeps.
std::int64_t steadyWithSleep() {
    using namespace std::chrono;
    return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}

}  // namespace base
