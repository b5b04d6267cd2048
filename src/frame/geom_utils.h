#pragma once
#include <optional>
#include <vector>

#include "stage/geometry.h"

namespace frame::GeomUtils {

double DistanceTwoPoints(stage::Point a, stage::Point b);
std::optional<stage::Point> rayRayIntersect(stage::Point a1, stage::Point a2, stage::Point b1, stage::Point b2);  // of two segments
// Where a segment crosses the edges of a box: one or two points, none when it misses the box or lies inside.
std::vector<stage::Point> rayBoxIntersect(stage::Point from, stage::Point to, stage::Point corner, stage::Point oppositeCorner);

}  // namespace frame::GeomUtils
