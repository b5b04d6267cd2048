#pragma once
#include <array>
#include <optional>
#include <vector>

#include "stage/geometry.h"

namespace clips::GeomUtils {

double DistanceTwoPoints(stage::Point a, stage::Point b);

// Where a segment enters a box and where it leaves it; the other way round on its way up the screen. A swipe takes what has the first
// of them. Either is missing when it doesn't lie on the segment, and both when the segment only runs along a side.
std::array<std::optional<stage::Point>, 2> rayBoxIntersect(stage::Point from, stage::Point to, stage::Point corner,
                                                           stage::Point oppositeCorner);
// All crossings with the four edges. A corner lies on two of them.
std::vector<stage::Point> rayBoxIntersect2(stage::Point from, stage::Point to, stage::Point corner, stage::Point oppositeCorner);
// Of two segments, ends included; none for parallel ones.
std::optional<stage::Point> rayRayIntersect(stage::Point p1, stage::Point p2, stage::Point p3, stage::Point p4);

}  // namespace clips::GeomUtils
