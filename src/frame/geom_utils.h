#pragma once
#include <optional>

#include "stage/geometry.h"

namespace frame::GeomUtils {

double DistanceTwoPoints(stage::Point a, stage::Point b);
// Whether a swipe takes what lies in a box: where it enters the box, or where it leaves it on its way up the screen. None when this
// point doesn't lie on the segment, and when the segment only runs along a side.
std::optional<stage::Point> rayBoxIntersect(stage::Point from, stage::Point to, stage::Point corner, stage::Point oppositeCorner);

}  // namespace frame::GeomUtils
