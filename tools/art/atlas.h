#pragma once
#include <memory>
#include <vector>

#include "rendering.h"

namespace art {

// Puts the pictures of one screen side by side, each once, with enough room between them that none bleeds into another when it is
// drawn small. Neighbours stay together: a picture of many megabytes would hold up the game on its way to the graphics card, so they
// fill several of moderate size.
class Atlas {
public:
    int add(Raster raster);  // its number
    const Raster& raster(int number) const { return rasters_[static_cast<std::size_t>(number)]; }

    struct Place {
        std::shared_ptr<stage::Pixels> pixels;
        int x = 0, y = 0;
    };
    std::vector<Place> pack() const;  // the place of each raster by its number

private:
    std::vector<Raster> rasters_;
};

}  // namespace art
