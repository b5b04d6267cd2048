#pragma once
#include <algorithm>
#include <cmath>

namespace stage {

struct Point {
    double x = 0, y = 0;
    friend bool operator==(const Point&, const Point&) = default;
};

// An empty rectangle has no width or no height; it adds nothing to a union.
struct Rect {
    double x = 0, y = 0, width = 0, height = 0;

    bool empty() const { return !(width > 0 && height > 0); }
    double right() const { return x + width; }
    double bottom() const { return y + height; }
    bool contains(Point p) const { return p.x >= x && p.x < right() && p.y >= y && p.y < bottom(); }
    Rect united(const Rect& other) const {
        if (empty()) return other;
        if (other.empty()) return *this;
        const double left = std::min(x, other.x), top = std::min(y, other.y);
        return {left, top, std::max(right(), other.right()) - left, std::max(bottom(), other.bottom()) - top};
    }
    Rect common(const Rect& other) const {
        const double left = std::max(x, other.x), top = std::max(y, other.y);
        return {left, top, std::max(0.0, std::min(right(), other.right()) - left), std::max(0.0, std::min(bottom(), other.bottom()) - top)};
    }
    friend bool operator==(const Rect&, const Rect&) = default;
};

// x' = a x + c y + tx, y' = b x + d y + ty
struct Matrix {
    double a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;

    Point operator*(Point p) const { return {a * p.x + c * p.y + tx, b * p.x + d * p.y + ty}; }
    // The right one applies first.
    Matrix operator*(const Matrix& m) const {
        return {a * m.a + c * m.b, b * m.a + d * m.b,        a * m.c + c * m.d,
                b * m.c + d * m.d, a * m.tx + c * m.ty + tx, b * m.tx + d * m.ty + ty};
    }
    double determinant() const { return a * d - b * c; }
    Point scale() const { return {std::hypot(a, b), std::hypot(c, d)}; }  // how long a unit of each axis becomes
    Matrix inverted() const;        // of something scaled to nothing: all zeros
    Rect box(const Rect& r) const;  // the upright box around the turned rectangle; empty for an empty one
    static Matrix translation(double x, double y) { return {1, 0, 0, 1, x, y}; }
    static Matrix scaling(double x, double y) { return {x, 0, 0, y, 0, 0}; }
};

}  // namespace stage
