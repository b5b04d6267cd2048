#include "stage/mesh.h"

#include <array>

namespace stage {
namespace {

// The half of the plane on the right of the way from one point to another, seen on a screen, where y grows downward.
struct Side {
    double x, y, normalX, normalY;

    static Side of(Point from, Point to) {
        const double length = std::max(std::hypot(to.x - from.x, to.y - from.y), 1e-9);
        return {from.x, from.y, -(to.y - from.y) / length, (to.x - from.x) / length};
    }
    double distance(const Vertex& vertex) const { return (vertex.x - x) * normalX + (vertex.y - y) * normalY; }
    Side turned() const { return {x, y, -normalX, -normalY}; }
};

// Few corners without asking for memory: a triangle that is cut by the four sides of a rectangle has at most seven.
struct FewCorners {
    std::array<Vertex, 8> corners;
    std::size_t count = 0;

    void clear() { count = 0; }
    void push_back(const Vertex& vertex) { corners[count++] = vertex; }
    std::size_t size() const { return count; }
    const Vertex* data() const { return corners.data(); }
    const Vertex& operator[](std::size_t index) const { return corners[index]; }
};

Vertex between(const Vertex& a, const Vertex& b, double part) {
    const auto mix = [part](float from, float to) { return static_cast<float>(from + (to - from) * part); };
    return {mix(a.x, b.x),     mix(a.y, b.y),         mix(a.u, b.u),       mix(a.v, b.v),
            mix(a.red, b.red), mix(a.green, b.green), mix(a.blue, b.blue), mix(a.alpha, b.alpha)};
}

template <class Corners>
void keepSide(const Corners& from, const Side& side, Corners& to) {
    to.clear();
    for (std::size_t i = 0; i < from.size(); ++i) {
        const Vertex &a = from[i], &b = from[(i + 1) % from.size()];
        const double atA = side.distance(a), atB = side.distance(b);
        if (atA >= 0) to.push_back(a);
        if ((atA > 0 && atB < 0) || (atA < 0 && atB > 0)) to.push_back(between(a, b, atA / (atA - atB)));
    }
}

template <class Use>
void eachTriangle(const Mesh& mesh, Use use) {
    for (std::size_t i = 0; i + 2 < mesh.indices.size(); i += 3)
        use(mesh.vertices[mesh.indices[i]], mesh.vertices[mesh.indices[i + 1]], mesh.vertices[mesh.indices[i + 2]]);
}

}  // namespace

void Mesh::clear() {
    vertices.clear();
    indices.clear();
}

void Mesh::polygon(std::span<const Vertex> corners) {
    if (corners.size() < 3) return;
    const std::size_t first = vertices.size();
    vertices.insert(vertices.end(), corners.begin(), corners.end());
    for (std::size_t i = 2; i < corners.size(); ++i)
        for (const std::size_t corner : {std::size_t(0), i - 1, i}) indices.push_back(static_cast<std::uint16_t>(first + corner));
}

void cutToRect(const Mesh& mesh, const Rect& rect, Mesh& result) {
    const std::array<Side, 4> sides{Side{rect.x, 0, 1, 0}, Side{rect.right(), 0, -1, 0}, Side{0, rect.y, 0, 1},
                                    Side{0, rect.bottom(), 0, -1}};
    result.clear();
    eachTriangle(mesh, [&](const Vertex& a, const Vertex& b, const Vertex& c) {
        FewCorners left, next;
        for (const Vertex& vertex : {a, b, c}) left.push_back(vertex);
        for (const Side& side : sides) {
            keepSide(left, side, next);
            std::swap(left, next);
        }
        result.polygon({left.data(), left.size()});
    });
}

void cutHole(const Mesh& mesh, std::span<const Point> inner, std::span<const Point> outer, Mesh& result) {
    std::vector<Vertex> left, part, next;
    const std::size_t count = inner.size();
    result.clear();
    eachTriangle(mesh, [&](const Vertex& a, const Vertex& b, const Vertex& c) {
        left = {a, b, c};
        for (std::size_t i = 0; i < count && !left.empty(); ++i) {
            const Side inside = Side::of(outer[i], outer[(i + 1) % count]);
            keepSide(left, inside.turned(), part);
            result.polygon(part);
            keepSide(left, inside, next);
            std::swap(left, next);
        }
        // What is left lies in the hole or in its soft edge: a ring of four-sided pieces, one along each side.
        for (std::size_t i = 0; i < count && !left.empty(); ++i) {
            const std::size_t j = (i + 1) % count;
            const Side edge = Side::of(inner[i], inner[j]).turned();
            const double width = std::max(edge.distance({static_cast<float>(outer[i].x), static_cast<float>(outer[i].y)}), 1e-9);
            part = left;
            for (const Side& side : {edge, Side::of(inner[i], outer[i]), Side::of(outer[j], inner[j])}) {
                keepSide(part, side, next);
                std::swap(part, next);
            }
            for (Vertex& vertex : part) {
                const auto strength = static_cast<float>(std::clamp(edge.distance(vertex) / width, 0.0, 1.0));
                for (float* channel : {&vertex.red, &vertex.green, &vertex.blue, &vertex.alpha}) *channel *= strength;
            }
            result.polygon(part);
        }
    });
}

}  // namespace stage
