#pragma once
#include <array>

#include "stage/geometry.h"

namespace stage {

// Nine parts: four lines each way, and where these come to lie. Only the middle parts stretch. What draws a stretched thing and
// what finds out whether a tap meets it ask the same grid.
struct StretchGrid {
    std::array<double, 4> x, y, toX, toY;

    // `whole` becomes `target`; only what lies inside `centre` stretches, unless the target is too small for the rest.
    // The corners are so many times as large as they were.
    static StretchGrid make(const Rect& whole, const Rect& centre, const Rect& target, Point corners = {1, 1});

    Point placed(Point natural) const;
    Point natural(Point placed) const;
    StretchGrid seenFrom(Point origin) const;  // the same one in the coordinates of something that stands there
};

}  // namespace stage
