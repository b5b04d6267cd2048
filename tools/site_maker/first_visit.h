#pragma once
#include <filesystem>
#include <string>
#include <vector>

namespace site_maker {

// The files of the package that somebody needs who visits the page for the first time, in their order: those that the program begins with,
// those of the map, and those of the first kitchen.
using Parts = std::vector<std::vector<std::string>>;

// Plays such a visit without a window. `package` is laid out for pages.
Parts playFirstVisit(const std::filesystem::path& package);

}  // namespace site_maker
