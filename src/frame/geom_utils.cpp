#include "frame/geom_utils.h"

#include <cmath>

namespace frame::GeomUtils {

using stage::Point;

double DistanceTwoPoints(Point a, Point b) { return std::hypot(a.x - b.x, a.y - b.y); }

std::optional<Point> rayRayIntersect(Point a1, Point a2, Point b1, Point b2) {
    const Point a{a2.x - a1.x, a2.y - a1.y}, b{b2.x - b1.x, b2.y - b1.y}, between{a1.x - b1.x, a1.y - b1.y};
    const double turn = b.y * a.x - b.x * a.y;
    if (turn == 0) return {};  // parallel
    const double alongA = (b.x * between.y - b.y * between.x) / turn, alongB = (a.x * between.y - a.y * between.x) / turn;
    if (alongA < 0 || alongA > 1 || alongB < 0 || alongB > 1) return {};
    return Point{a1.x + alongA * a.x, a1.y + alongA * a.y};
}

std::vector<Point> rayBoxIntersect(Point from, Point to, Point corner, Point oppositeCorner) {
    const Point right{oppositeCorner.x, corner.y}, below{corner.x, oppositeCorner.y};
    std::vector<Point> crossings;
    for (const auto& [start, end] : {std::pair{corner, right}, {corner, below}, {oppositeCorner, right}, {oppositeCorner, below}})
        if (const auto crossing = rayRayIntersect(from, to, start, end)) crossings.push_back(*crossing);
    return crossings;
}

}  // namespace frame::GeomUtils
