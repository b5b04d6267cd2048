#include "stage/software_painter.h"

#include <array>

#include "stage/blur.h"
#include "stage/pixel_math.h"

namespace stage {
namespace {

// Looks up pixels between pixels. Positions are in 65536ths, so that steps along a line are whole numbers.
struct Sampler {
    const std::uint32_t* data;
    int width, height;
    bool smoothing;

    std::uint32_t operator()(std::int64_t u, std::int64_t v) const {
        if (smoothing) u -= 32768, v -= 32768;
        const int x = static_cast<int>(u >> 16), y = static_cast<int>(v >> 16);
        const int left = std::clamp(x, 0, width - 1), top = std::clamp(y, 0, height - 1);
        const std::uint32_t* line = data + std::ptrdiff_t(top) * width;
        if (!smoothing) return line[left];
        const int right = std::clamp(x + 1, 0, width - 1);
        const std::uint32_t* next = data + std::ptrdiff_t(std::clamp(y + 1, 0, height - 1)) * width;
        const auto across = static_cast<std::uint32_t>(u >> 8 & 255), down = static_cast<std::uint32_t>(v >> 8 & 255);
        const std::uint32_t upper = across ? mix(line[left], line[right], across) : line[left];
        if (!down) return upper;
        return mix(upper, across ? mix(next[left], next[right], across) : next[left], down);
    }
};

// A value that changes evenly over a triangle.
struct Slope {
    double start, perX, perY;
    double at(double x, double y) const { return start + x * perX + y * perY; }
};

struct Triangle {
    std::array<Vertex, 3> corners;
    double area;

    Triangle(const Vertex& a, const Vertex& b, const Vertex& c) : corners{a, b, c} {
        area = (double(b.x) - a.x) * (double(c.y) - a.y) - (double(c.x) - a.x) * (double(b.y) - a.y);
    }
    Slope slope(float Vertex::*value) const {
        const auto& [a, b, c] = corners;
        const double toB = double(b.*value) - a.*value, toC = double(c.*value) - a.*value;
        const double perX = (toB * (double(c.y) - a.y) - toC * (double(b.y) - a.y)) / area;
        const double perY = (toC * (double(b.x) - a.x) - toB * (double(c.x) - a.x)) / area;
        return {a.*value - perX * a.x - perY * a.y, perX, perY};
    }
    // Where the line through the middle of a row meets the triangle. Neighbours compute their common side from the same end, so
    // that no pixel is drawn by both or by neither.
    std::pair<double, double> row(double y) const {
        double from = 1e9, to = -1e9;
        for (std::size_t i = 0; i < 3; ++i) {
            const Vertex *upper = &corners[i], *lower = &corners[(i + 1) % 3];
            if (upper->y > lower->y) std::swap(upper, lower);
            if (y < upper->y || y >= lower->y) continue;
            const double x = upper->x + (y - upper->y) * (double(lower->x) - upper->x) / (double(lower->y) - upper->y);
            from = std::min(from, x);
            to = std::max(to, x);
        }
        return {from, to};
    }
};

int firstMiddle(double position) { return static_cast<int>(std::ceil(position - 0.5)); }

}  // namespace

SoftwarePainter::SoftwarePainter(Pixels& target) { layers_.push_back({0, 0, target.width(), target.height(), {}, target.data()}); }

Rect SoftwarePainter::targetArea() const {
    return {0, 0, static_cast<double>(layers_.front().width), static_cast<double>(layers_.front().height)};
}

void SoftwarePainter::drawTriangles(const Pixels* pixels, const Mesh& mesh, BlendMode blendMode, bool smoothing) {
    Layer& layer = layers_.back();
    const Sampler sample{pixels ? pixels->data() : nullptr, pixels ? pixels->width() : 0, pixels ? pixels->height() : 0, smoothing};
    for (std::size_t i = 0; i + 2 < mesh.indices.size(); i += 3) {
        const Triangle triangle(mesh.vertices[mesh.indices[i]], mesh.vertices[mesh.indices[i + 1]], mesh.vertices[mesh.indices[i + 2]]);
        if (triangle.area == 0) continue;
        const Slope u = triangle.slope(&Vertex::u), v = triangle.slope(&Vertex::v);
        const Slope red = triangle.slope(&Vertex::red), green = triangle.slope(&Vertex::green), blue = triangle.slope(&Vertex::blue),
                    alpha = triangle.slope(&Vertex::alpha);
        const auto colourAt = [&](double x, double y) {
            return pack({static_cast<float>(red.at(x, y)), static_cast<float>(green.at(x, y)), static_cast<float>(blue.at(x, y)),
                         static_cast<float>(alpha.at(x, y))});
        };
        const auto same = [](const Vertex& a, const Vertex& b) {
            return a.red == b.red && a.green == b.green && a.blue == b.blue && a.alpha == b.alpha;
        };
        const auto& [a, b, c] = triangle.corners;
        const bool flat = same(a, b) && same(a, c);
        const std::uint32_t colour = pack({a.red, a.green, a.blue, a.alpha});

        const int top = std::max(firstMiddle(std::min({a.y, b.y, c.y})), layer.top);
        const int bottom = std::min(firstMiddle(std::max({a.y, b.y, c.y})), layer.top + layer.height);
        for (int y = top; y < bottom; ++y) {
            const auto [from, to] = triangle.row(y + 0.5);
            const int left = std::max(firstMiddle(from), layer.left), right = std::min(firstMiddle(to), layer.left + layer.width);
            if (left >= right) continue;
            std::uint32_t* target = layer.at(left, y);
            const double middleX = left + 0.5, middleY = y + 0.5;
            auto atU = static_cast<std::int64_t>(std::floor(u.at(middleX, middleY) * 65536 + 0.5));
            auto atV = static_cast<std::int64_t>(std::floor(v.at(middleX, middleY) * 65536 + 0.5));
            const auto stepU = static_cast<std::int64_t>(u.perX * 65536), stepV = static_cast<std::int64_t>(v.perX * 65536);
            for (int x = left; x < right; ++x, ++target, atU += stepU, atV += stepV) {
                const std::uint32_t tint = flat ? colour : colourAt(x + 0.5, middleY);
                const std::uint32_t source = pixels ? tinted(sample(atU, atV), tint) : tint;
                *target = blendMode == BlendMode::normal ? over(source, *target) : blended(source, *target, blendMode);
            }
        }
    }
}

void SoftwarePainter::beginGroup(const Rect& area) {
    Layer layer{static_cast<int>(area.x), static_cast<int>(area.y), static_cast<int>(area.width), static_cast<int>(area.height)};
    layer.own.resize(static_cast<std::size_t>(layer.width) * static_cast<std::size_t>(layer.height));
    layer.pixels = layer.own.data();
    layers_.push_back(std::move(layer));
}

void SoftwarePainter::maskGroup() {
    const Layer mask = std::move(layers_.back());
    layers_.pop_back();
    Layer& masked = layers_.back();
    for (std::size_t i = 0; i < masked.own.size(); ++i) masked.own[i] = scaled(masked.own[i], mask.own[i] >> 24);
}

void SoftwarePainter::blurGroup(double x, double y) {
    Layer& layer = layers_.back();
    blur(layer.own, layer.width, layer.height, x, y);
    layer.pixels = layer.own.data();
}

void SoftwarePainter::glowGroup(Argb colour, double x, double y, double strength) {
    Layer& layer = layers_.back();
    std::vector<std::uint32_t> glow = layer.own;
    blur(glow, layer.width, layer.height, x, y);
    const float opacity = static_cast<float>(colour >> 24) / 255;
    const auto part = [&](int shift) { return static_cast<float>(colour >> shift & 255) / 255 * opacity; };
    const std::uint32_t full = pack({part(16), part(8), part(0), opacity});
    for (std::size_t i = 0; i < glow.size(); ++i) {
        const auto alpha = static_cast<std::uint32_t>(std::min(255.0, (glow[i] >> 24) * strength));
        layer.own[i] = over(layer.own[i], scaled(full, alpha));
    }
}

void SoftwarePainter::endGroup(const Rect& shown, const Tint& tint, BlendMode blendMode) {
    Layer group = std::move(layers_.back());
    layers_.pop_back();
    Layer& below = layers_.back();
    const std::uint32_t colour = pack({tint.red * tint.alpha, tint.green * tint.alpha, tint.blue * tint.alpha, tint.alpha});
    const int right = static_cast<int>(shown.right()), bottom = static_cast<int>(shown.bottom());
    for (int y = static_cast<int>(shown.y); y < bottom; ++y)
        for (int x = static_cast<int>(shown.x); x < right; ++x) {
            std::uint32_t* target = below.at(x, y);
            *target = blended(tinted(*group.at(x, y), colour), *target, blendMode);
        }
}

}  // namespace stage
