#pragma once
#include <cstdint>
#include <string_view>

#include "stage/container.h"

namespace frame {
class SystemContext;
}

namespace clips {

namespace FlyTextUtil {

// How an amount rises, grows or shrinks, and fades. It stays in its place first, for `animDelay`.
struct Flight {
    double x = 0, y = 0, pathY = 0;       // its middle, and the height of its upper edge at the end
    double startScale = 1, endScale = 1;  // of its width
    double endAlpha = 0.5;
    std::int64_t animDelay = 0, animLength = 500;  // milliseconds
};

// "+15" with the picture of what it is about, or without one, and a word above it if there is more to say. A negative number gets the
// sign of a loss.
void show(const frame::SystemContext& context, stage::Container& layer, std::int64_t number, const Flight& flight,
          std::string_view imageKey = {}, std::string_view caption = {});

}  // namespace FlyTextUtil
}  // namespace clips
