#pragma once
#include <cstdint>
#include <initializer_list>
#include <span>
#include <vector>

#include "stage/geometry.h"

namespace stage {

// A corner of a triangle. `u` and `v` count in pixels of the picture data; the colour is premultiplied and multiplies the
// picture's.
struct Vertex {
    float x = 0, y = 0;
    float u = 0, v = 0;
    float red = 1, green = 1, blue = 1, alpha = 1;
};

// Triangles under construction.
struct Mesh {
    std::vector<Vertex> vertices;
    std::vector<std::uint16_t> indices;

    void clear();
    void polygon(std::span<const Vertex> corners);  // a convex one
    void polygon(std::initializer_list<Vertex> corners) { polygon(std::span(corners.begin(), corners.size())); }
};

// What lies inside the rectangle.
void cutToRect(const Mesh& mesh, const Rect& rect, Mesh& result);
// What shows this rectangle of the picture data.
void cutToPicture(const Mesh& mesh, const Rect& shown, Mesh& result);
// What lies outside a convex shape. From its inner outline to its outer one the colour comes in, so that the edge is smooth.
// Both have the same number of corners, clockwise.
void cutHole(const Mesh& mesh, std::span<const Point> inner, std::span<const Point> outer, Mesh& result);

}  // namespace stage
