/*
 * Works out crossings of segments and boxes. A place on a segment is counted as a share of it, 0
 * at the first point and 1 at the second. rayBoxIntersect narrows one range of shares axis by
 * axis, while rayBoxIntersect2 hands the four edges one by one to rayRayIntersect. No state is
 * kept.
 */
#include "clips/geom_utils.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace clips::GeomUtils {

using stage::Point;

double DistanceTwoPoints(Point a, Point b) { return std::hypot(a.x - b.x, a.y - b.y); }

// From (0,5) to (10,5) through the box (2,0) to (6,10), x gives the shares 0.2 and 0.6, and y sets
// no limit as 5 lies between 0 and 10. The answer is (2,5) and (6,5).
std::array<std::optional<Point>, 2> rayBoxIntersect(Point from, Point to, Point corner, Point oppositeCorner) {
    // As shares of the segment. It is in the box where it is between both pairs of sides.
    double enters = -std::numeric_limits<double>::infinity(), leaves = -enters;
    for (const double Point::*axis : {&Point::x, &Point::y}) {
        const auto [low, high] = std::minmax({corner.*axis, oppositeCorner.*axis});
        const double start = from.*axis, length = to.*axis - start;
        // Without movement along this axis there is nothing to divide by: the segment is either
        // between the sides all the way or misses the box.
        if (length == 0 && (start <= low || start >= high)) return {};
        if (length == 0) continue;
        enters = std::max(enters, ((length > 0 ? low : high) - start) / length);
        leaves = std::min(leaves, ((length > 0 ? high : low) - start) / length);
    }
    if (enters >= leaves) return {};
    if (to.y < from.y) std::swap(enters, leaves);
    const auto pointAt = [&](double share) {
        // A share outside 0 to 1 belongs to an end that lies inside the box or before it.
        return share < 0 || share > 1 ? std::optional<Point>() : Point{from.x + share * (to.x - from.x), from.y + share * (to.y - from.y)};
    };
    return {pointAt(enters), pointAt(leaves)};
}

std::vector<Point> rayBoxIntersect2(Point from, Point to, Point corner, Point oppositeCorner) {
    std::vector<Point> crossings;
    for (const Point start : {corner, oppositeCorner})
        for (const Point end : {Point{oppositeCorner.x, corner.y}, Point{corner.x, oppositeCorner.y}})
            if (const auto crossing = rayRayIntersect(from, to, start, end)) crossings.push_back(*crossing);
    return crossings;
}

std::optional<Point> rayRayIntersect(Point p1, Point p2, Point p3, Point p4) {
    const Point first{p2.x - p1.x, p2.y - p1.y}, second{p4.x - p3.x, p4.y - p3.y}, apart{p1.x - p3.x, p1.y - p3.y};
    // Zero for parallel segments, and also when one of them has no length.
    const double turn = second.y * first.x - second.x * first.y;
    if (turn == 0) return {};
    const double at = (second.x * apart.y - second.y * apart.x) / turn, other = (first.x * apart.y - first.y * apart.x) / turn;
    if (at < 0 || at > 1 || other < 0 || other > 1) return {};
    return Point{p1.x + at * first.x, p1.y + at * first.y};
}

}  // namespace clips::GeomUtils
