#pragma once
#include <filesystem>
#include <string>

#include "stage/picture.h"

namespace art {

// Lays the package out for a page, whose player waits for each byte: pictures are WebP files under their old names, and each atlas of an
// art library becomes a file of its own (LIBRARY.art.0 and on), which comes when something of it is to be seen. All else is copied, but for
// the sounds.
void layOutForPage(const std::filesystem::path& package, const std::filesystem::path& folder, const std::filesystem::path& cache);

std::string webp(const stage::Pixels& pixels);

}  // namespace art
