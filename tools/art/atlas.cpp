#include "atlas.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <numeric>

#include "base/has.h"
#include "drawing.h"

namespace art {
namespace {

constexpr int gap = 3;
constexpr int largestSide = 4096;  // what every graphics card takes

bool same(const stage::Pixels& a, const stage::Pixels& b) {
    return a.width() == b.width() && a.height() == b.height() &&
           std::memcmp(a.data(), b.data(), std::size_t(a.width()) * std::size_t(a.height()) * 4) == 0;
}

}  // namespace

int Atlas::add(Raster raster) {
    for (const Raster& other : rasters_)
        if (raster.pixels && other.pixels && same(*raster.pixels, *other.pixels)) raster.pixels = other.pixels;
    rasters_.push_back(std::move(raster));
    return static_cast<int>(rasters_.size()) - 1;
}

std::vector<Atlas::Place> Atlas::pack() {
    std::vector<const stage::Pixels*> pictures;  // the tallest first
    for (const Raster& raster : rasters_)
        if (raster.pixels && !base::has(pictures, raster.pixels.get())) pictures.push_back(raster.pixels.get());
    std::stable_sort(pictures.begin(), pictures.end(), [](const auto* a, const auto* b) { return a->height() > b->height(); });

    // Rows from left to right, as high as their first picture; the width that wastes least wins.
    std::vector<Place> places(pictures.size()), best;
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
            places[i] = {x, y};
            x += pictures[i]->width() + gap;
            rowHeight = std::max(rowHeight, pictures[i]->height());
        }
        const int height = y + rowHeight + gap;
        if (height > largestSide || std::int64_t(width) * height >= least) continue;
        least = std::int64_t(width) * height;
        best = places;
        bestWidth = width, bestHeight = height;
    }
    if (!pictures.empty() && best.empty()) throw Mistake("its pictures don't fit into one atlas: split the drawing into two files");

    pixels_ = std::make_shared<stage::Pixels>(bestWidth, bestHeight);
    for (std::size_t i = 0; i < pictures.size(); ++i)
        for (int row = 0; row < pictures[i]->height(); ++row)
            std::copy_n(pictures[i]->data() + std::ptrdiff_t(row) * pictures[i]->width(), pictures[i]->width(),
                        pixels_->data() + std::ptrdiff_t(best[i].y + row) * bestWidth + best[i].x);
    std::vector<Place> result;
    for (const Raster& raster : rasters_) {
        const auto at = std::find(pictures.begin(), pictures.end(), raster.pixels.get());
        result.push_back(at == pictures.end() ? Place() : best[static_cast<std::size_t>(at - pictures.begin())]);
    }
    return result;
}

}  // namespace art
