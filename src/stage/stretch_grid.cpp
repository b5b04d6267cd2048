#include "stage/stretch_grid.h"

namespace stage {
namespace {

using Lines = std::array<double, 4>;

void makeAxis(double from, double size, double centreFrom, double centreTo, double to, double newSize, double corners, Lines& lines,
              Lines& places) {
    const double start = std::clamp(centreFrom, from, from + size), end = std::clamp(centreTo, start, from + size);
    const double fixed = (size - (end - start)) * corners;
    const double scale = fixed > newSize && fixed > 0 ? corners * newSize / fixed : corners;
    lines = {from, start, end, from + size};
    places = {to, to + (start - from) * scale, to + newSize - (from + size - end) * scale, to + newSize};
}

double along(double value, const Lines& lines, const Lines& places) {
    const std::size_t i = value < lines[1] ? 0 : value < lines[2] ? 1 : 2;
    const double size = lines[i + 1] - lines[i];
    return size > 0 ? places[i] + (value - lines[i]) * (places[i + 1] - places[i]) / size : places[i];
}

}  // namespace

StretchGrid StretchGrid::make(const Rect& whole, const Rect& centre, const Rect& target, Point corners) {
    StretchGrid grid;
    makeAxis(whole.x, whole.width, centre.x, centre.right(), target.x, target.width, corners.x, grid.x, grid.toX);
    makeAxis(whole.y, whole.height, centre.y, centre.bottom(), target.y, target.height, corners.y, grid.y, grid.toY);
    return grid;
}

Point StretchGrid::placed(Point natural) const { return {along(natural.x, x, toX), along(natural.y, y, toY)}; }
Point StretchGrid::natural(Point placed) const { return {along(placed.x, toX, x), along(placed.y, toY, y)}; }

StretchGrid StretchGrid::seenFrom(Point origin) const {
    StretchGrid grid = *this;
    for (std::size_t i = 0; i < 4; ++i) {
        grid.x[i] -= origin.x, grid.toX[i] -= origin.x;
        grid.y[i] -= origin.y, grid.toY[i] -= origin.y;
    }
    return grid;
}

}  // namespace stage
