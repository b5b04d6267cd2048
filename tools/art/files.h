#pragma once
#include <filesystem>
#include <string>

namespace art {

std::string readFile(const std::filesystem::path& path);  // throws when it can't
// Replaced whole or not at all, and left alone when nothing has changed.
void writeFile(const std::filesystem::path& path, const std::string& bytes);

}  // namespace art
