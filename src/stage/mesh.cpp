#include "stage/mesh.h"

#include <array>

namespace stage {
namespace {

// A vertex while it is being cut. Neighbours that are cut apart must meet again in the same pixel, which takes more digits.
struct Corner {
    std::array<double, 8> values;

    Corner() = default;
    Corner(const Vertex& v) : values{v.x, v.y, v.u, v.v, v.red, v.green, v.blue, v.alpha} {}
    operator Vertex() const {
        const auto at = [this](std::size_t i) { return static_cast<float>(values[i]); };
        return {at(0), at(1), at(2), at(3), at(4), at(5), at(6), at(7)};
    }
};

// The half of the plane on the right of the way from one point to another, seen on a screen, where y grows downward.
struct Side {
    double x, y, normalX, normalY;
    std::size_t plane = 0;  // the first of a corner's two values that lie in it

    static Side of(Point from, Point to) {
        const double length = std::max(std::hypot(to.x - from.x, to.y - from.y), 1e-9);
        return {from.x, from.y, -(to.y - from.y) / length, (to.x - from.x) / length};
    }
    double distance(double atX, double atY) const { return (atX - x) * normalX + (atY - y) * normalY; }
    double distance(const Corner& corner) const { return distance(corner.values[plane], corner.values[plane + 1]); }
    Side turned() const { return {x, y, -normalX, -normalY, plane}; }
};

// A triangle that is cut by at most five lines, without asking for memory.
struct Polygon {
    std::array<Corner, 8> corners;
    std::size_t count = 0;

    Polygon() = default;
    Polygon(const Vertex& a, const Vertex& b, const Vertex& c) : corners{a, b, c}, count(3) {}

    Polygon cut(const Side& side) const {
        Polygon kept;
        for (std::size_t i = 0; i < count; ++i) {
            const Corner &a = corners[i], &b = corners[(i + 1) % count];
            const double atA = side.distance(a), atB = side.distance(b);
            if (atA >= 0) kept.corners[kept.count++] = a;
            if ((atA > 0 && atB < 0) || (atA < 0 && atB > 0)) {
                Corner& between = kept.corners[kept.count++];
                for (std::size_t j = 0; j < between.values.size(); ++j)
                    between.values[j] = a.values[j] + (b.values[j] - a.values[j]) * (atA / (atA - atB));
            }
        }
        return kept;
    }

    void addTo(Mesh& mesh) const {
        std::array<Vertex, 8> vertices;
        std::copy_n(corners.begin(), count, vertices.begin());
        mesh.polygon({vertices.data(), count});
    }
};

template <class Use>
void eachTriangle(const Mesh& mesh, Use use) {
    for (std::size_t i = 0; i + 2 < mesh.indices.size(); i += 3)
        use(Polygon(mesh.vertices[mesh.indices[i]], mesh.vertices[mesh.indices[i + 1]], mesh.vertices[mesh.indices[i + 2]]));
}

void cutTo(const Rect& rect, std::size_t plane, const Mesh& mesh, Mesh& result) {
    result.clear();
    eachTriangle(mesh, [&](const Polygon& triangle) {
        triangle.cut({rect.x, 0, 1, 0, plane})
            .cut({rect.right(), 0, -1, 0, plane})
            .cut({0, rect.y, 0, 1, plane})
            .cut({0, rect.bottom(), 0, -1, plane})
            .addTo(result);
    });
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

void cutToRect(const Mesh& mesh, const Rect& rect, Mesh& result) { cutTo(rect, 0, mesh, result); }

void cutToPicture(const Mesh& mesh, const Rect& shown, Mesh& result) { cutTo(shown, 2, mesh, result); }

void cutHole(const Mesh& mesh, std::span<const Point> inner, std::span<const Point> outer, Mesh& result) {
    result.clear();
    // Rays from the corners of the hole divide what lies around it. Neighbours share whole sides, so that no gap shows between.
    for (std::size_t i = 0; i < inner.size(); ++i) {
        const std::size_t j = (i + 1) % inner.size();
        const Side ray = Side::of(inner[i], outer[i]), nextRay = Side::of(inner[j], outer[j]).turned();
        const Side hole = Side::of(inner[i], inner[j]).turned(), edge = Side::of(outer[i], outer[j]).turned();
        const double width = std::max(hole.distance(outer[i].x, outer[i].y), 1e-9);
        eachTriangle(mesh, [&](const Polygon& triangle) {
            const Polygon wedge = triangle.cut(ray).cut(nextRay).cut(hole);
            wedge.cut(edge).addTo(result);
            Polygon soft = wedge.cut(edge.turned());
            for (std::size_t corner = 0; corner < soft.count; ++corner) {
                const double strength = std::clamp(hole.distance(soft.corners[corner]) / width, 0.0, 1.0);
                for (std::size_t channel = 4; channel < 8; ++channel) soft.corners[corner].values[channel] *= strength;
            }
            soft.addTo(result);
        });
    }
}

}  // namespace stage
