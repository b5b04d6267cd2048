#pragma once
#include <cstdint>
#include <vector>

namespace stage {

// Softens a picture of premultiplied pixels: a running mean over so many pixels each way, twice. Beyond its edges the picture
// goes on as it is there.
void blur(std::vector<std::uint32_t>& pixels, int width, int height, double x, double y);

}  // namespace stage
