#pragma once
#include <filesystem>
#include <string>

namespace art {

// Lays the package out for a page, whose player waits for each byte: pictures are AVIF files under their old names, and each atlas of an
// art library becomes a file of its own (LIBRARY.art.0 and on), which comes when something of it is to be seen. All else is copied, but for
// the sounds.
void layOutForPage(const std::filesystem::path& package, const std::filesystem::path& folder, const std::filesystem::path& cache);

bool isForOthers(const std::filesystem::path& name);  // a file that the host serves under its own name, and the game never reads
bool isPagePicture(const std::string& file);
// A picture of such a package as PNG, which the game itself can read; all else as it is.
std::string readable(std::string file);

}  // namespace art
