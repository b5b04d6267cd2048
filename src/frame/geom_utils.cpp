/*
 * Measures distances, and finds where a segment meets a box by clipping it against the box's x and
 * y ranges in turn.
 */
#include "frame/geom_utils.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace frame::GeomUtils {

using stage::Point;

double DistanceTwoPoints(Point a, Point b) { return std::hypot(a.x - b.x, a.y - b.y); }

std::optional<Point> rayBoxIntersect(Point from, Point to, Point corner, Point oppositeCorner) {
    // As shares of the segment. It is in the box where it is between both pairs of sides.
    double enters = -std::numeric_limits<double>::infinity(), leaves = -enters;
    for (const double Point::*axis : {&Point::x, &Point::y}) {
        const auto [low, high] = std::minmax({corner.*axis, oppositeCorner.*axis});
        const double start = from.*axis, length = to.*axis - start;
        // No movement along this axis: dividing by the length is impossible, and only a start
        // strictly between the sides can hit.
        if (length == 0 && (start <= low || start >= high)) return {};
        if (length == 0) continue;
        enters = std::max(enters, ((length > 0 ? low : high) - start) / length);
        leaves = std::min(leaves, ((length > 0 ? high : low) - start) / length);
    }
    // From (0, 10) to (0, 0) through a box with x -1 to 1 and y 2 to 6, enters is 0.4 and leaves
    // 0.8, which gives (0, 2).
    const double at = to.y < from.y ? leaves : enters;
    if (enters >= leaves || at < 0 || at > 1) return {};
    return Point{from.x + at * (to.x - from.x), from.y + at * (to.y - from.y)};
}

}  // namespace frame::GeomUtils
