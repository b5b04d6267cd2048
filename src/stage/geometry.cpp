#include "stage/geometry.h"

namespace stage {

Matrix Matrix::inverted() const {
    const double size = determinant();
    if (size == 0) return {0, 0, 0, 0, 0, 0};
    return {d / size, -b / size, -c / size, a / size, (c * ty - d * tx) / size, (b * tx - a * ty) / size};
}

Rect Matrix::box(const Rect& r) const {
    if (r.empty()) return {};
    // Each side of the rectangle reaches to one side only, so that the corners needn't be compared.
    const double acrossX = a * r.width, downX = c * r.height, acrossY = b * r.width, downY = d * r.height;
    const Point corner = *this * Point{r.x, r.y};
    return {corner.x + std::min(acrossX, 0.0) + std::min(downX, 0.0), corner.y + std::min(acrossY, 0.0) + std::min(downY, 0.0),
            std::abs(acrossX) + std::abs(downX), std::abs(acrossY) + std::abs(downY)};
}

}  // namespace stage
