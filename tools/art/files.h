#pragma once
#include <filesystem>
#include <functional>
#include <string>

namespace art {

std::string readFile(const std::filesystem::path& path);  // throws when it can't
// Replaced whole or not at all, and left alone when nothing has changed.
void writeFile(const std::filesystem::path& path, const std::string& bytes);
// What was made before from the same things, else what `make` makes of them now.
std::string cached(const std::filesystem::path& cache, const std::string& things, const std::function<std::string()>& make);

}  // namespace art
