#include "atlas.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <limits>
#include <map>
#include <numeric>
#include <utility>

#include "drawing.h"

namespace art {
namespace {

constexpr int gap = 3;
constexpr int largestSide = 4096;            // what every graphics card takes
constexpr std::int64_t usualSize = 1 << 20;  // in pixels; a larger picture has an atlas of its own

bool same(const stage::Pixels& a, const stage::Pixels& b) {
    return a.width() == b.width() && a.height() == b.height() &&
           std::memcmp(a.data(), b.data(), std::size_t(a.width()) * std::size_t(a.height()) * 4) == 0;
}

using Placed = std::map<const stage::Pixels*, Atlas::Place>;

// Rows from left to right, as high as their first picture, the tallest first; the width that wastes least wins.
void place(std::vector<const stage::Pixels*> pictures, Placed& placed) {
    if (pictures.empty()) return;
    std::ranges::stable_sort(pictures, std::greater(), [](const auto* picture) { return picture->height(); });
    struct Corner {
        int x, y;
    };
    std::vector<Corner> corners(pictures.size()), best;
    int bestWidth = 1, bestHeight = 1;
    std::int64_t least = std::numeric_limits<std::int64_t>::max();
    const int widest = std::accumulate(pictures.begin(), pictures.end(), 0, [](int w, const auto* p) { return std::max(w, p->width()); });
    for (int width = std::max(64, widest + 2 * gap); width <= largestSide; width = std::max(width + 16, width * 17 / 16)) {
        int x = gap, y = gap, rowHeight = 0;
        for (std::size_t i = 0; i < pictures.size(); ++i) {
            if (x + pictures[i]->width() + gap > width) {
                y += rowHeight + gap;
                x = gap;
                rowHeight = 0;
            }
            corners[i] = {x, y};
            x += pictures[i]->width() + gap;
            rowHeight = std::max(rowHeight, pictures[i]->height());
        }
        const int height = y + rowHeight + gap;
        if (height > largestSide || std::int64_t(width) * height >= least) continue;
        least = std::int64_t(width) * height;
        best = corners;
        bestWidth = width, bestHeight = height;
    }
    if (best.empty()) throw Mistake("one of its pictures is larger than a graphics card takes: draw it in several pieces");

    const auto atlas = std::make_shared<stage::Pixels>(bestWidth, bestHeight);
    for (std::size_t i = 0; i < pictures.size(); ++i) {
        const stage::Pixels& picture = *pictures[i];
        const auto [x, y] = best[i];
        for (int row = 0; row < picture.height(); ++row)
            std::copy_n(picture.data() + std::ptrdiff_t(row) * picture.width(), picture.width(),
                        atlas->data() + std::ptrdiff_t(y + row) * bestWidth + x);
        placed[&picture] = {atlas, x, y};
    }
}

}  // namespace

int Atlas::add(Raster raster) {
    for (const Raster& other : rasters_)
        if (raster.pixels && other.pixels && same(*raster.pixels, *other.pixels)) raster.pixels = other.pixels;
    rasters_.push_back(std::move(raster));
    return static_cast<int>(rasters_.size()) - 1;
}

std::vector<Atlas::Place> Atlas::pack() const {
    Placed placed;
    std::vector<const stage::Pixels*> together;
    std::int64_t size = 0;
    for (const Raster& raster : rasters_) {
        const stage::Pixels* const picture = raster.pixels.get();
        if (!picture || placed.contains(picture)) continue;
        const std::int64_t its = std::int64_t(picture->width()) * picture->height();
        if (size + its > usualSize) {
            place(std::exchange(together, {}), placed);
            size = 0;
        }
        together.push_back(picture);
        placed[picture] = {};
        size += its;
    }
    place(together, placed);
    std::vector<Place> result;
    for (const Raster& raster : rasters_) result.push_back(placed[raster.pixels.get()]);
    return result;
}

}  // namespace art
