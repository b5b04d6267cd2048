#pragma once
#include <cmath>
#include <cstdint>

#include "stage/geometry.h"

namespace stage {

inline constexpr std::int64_t doubleTap = 400;  // milliseconds between two taps that were meant as one

// When and where somebody has tapped. Many people tap twice and mean it once: what follows so soon and so near is the same tap.
struct Tap {
    static constexpr double near = 40;
    static bool areNear(Point one, Point other) { return std::abs(one.x - other.x) < near && std::abs(one.y - other.y) < near; }

    std::int64_t time = -doubleTap;
    Point place;

    bool isRepeatedBy(const Tap& next) const { return next.time - time < doubleTap && areNear(place, next.place); }
};

}  // namespace stage
