#pragma once
#include <cstdint>

namespace base {

std::int64_t steadyWithSleep();  // milliseconds since some moment; they go on while the machine sleeps

}  // namespace base
