#pragma once
#include <memory>
#include <vector>

#include "rendering.h"

namespace art {

// Puts the pictures of one screen side by side, each once, with enough room between them that none bleeds into another when it is
// drawn small. Every raster gets its place in the result; empty ones too.
class Atlas {
public:
    int add(Raster raster);  // its number
    const Raster& raster(int number) const { return rasters_[static_cast<std::size_t>(number)]; }

    struct Place {
        int x = 0, y = 0;
    };
    // The place of each raster by its number. Throws when they don't fit.
    std::vector<Place> pack();
    std::shared_ptr<stage::Pixels> pixels() const { return pixels_; }

private:
    std::vector<Raster> rasters_;
    std::shared_ptr<stage::Pixels> pixels_;
};

}  // namespace art
