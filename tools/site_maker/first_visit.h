#pragma once
#include <filesystem>
#include <string>
#include <vector>

namespace site_maker {

using Packs = std::vector<std::vector<std::string>>;  // names of files

// Plays a script, whose instructions "next pack" divide what it reads from the package: each file once, in the order in which they are
// wanted. Of sounds come only those that it names, "also FILE". The package is laid out for pages.
Packs playFirstVisit(const std::filesystem::path& package, const std::filesystem::path& script);

}  // namespace site_maker
