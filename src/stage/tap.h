#pragma once
#include <cmath>
#include <cstdint>
#include <numbers>

#include "stage/geometry.h"

namespace stage {

inline constexpr std::int64_t doubleTap = 300;  // milliseconds between two taps that were meant as one
inline constexpr std::int64_t toLookUp = 500;   // until somebody who goes on tapping there can have seen it
inline constexpr std::int64_t toNotice = 800;   // milliseconds until somebody can have seen what comes uncalled, or what something costs

// What a finger does in one place is a tap, though it may slip a little.
struct Tap {
    static constexpr double near = 40, slip = 2 * near;  // a finger in a hurry may slip so far
    static bool areNear(Point one, Point other, double reach = near) {
        return std::abs(one.x - other.x) < reach && std::abs(one.y - other.y) < reach;
    }
};

// Fingers are large, and some buttons are small. A finger that meets nothing means the nearest thing within this reach: so what is 70
// units wide answers on 160, which are 9 mm on a phone of 6.1 inches.
inline constexpr double fingerReach = 45;

// Gives what `find` finds first, from near the finger to far. Nothing is looked for right below it.
template <class Find>
auto findAround(Point finger, Find find) {
    constexpr int rings = 5, directions = 12;
    for (int i = 0; i < rings * directions; ++i) {
        const double distance = fingerReach * (1 + i / directions) / rings, angle = 2 * std::numbers::pi * i / directions;
        if (auto found = find(Point{finger.x + distance * std::cos(angle), finger.y + distance * std::sin(angle)})) return found;
    }
    return decltype(find(finger))();
}

}  // namespace stage
