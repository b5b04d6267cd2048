#pragma once
#include <filesystem>
#include <string>
#include <vector>

#include "content/patch.h"

namespace content {

// Finds what is wrong with the content before a player does: cells that fit no field, uids that lead nowhere, dishes that can't be
// cooked where they are ordered, texts without a translation. Each fault is a line that names file, sheet, row and column.
// The patches come in the order in which the game reads them; string tables beside the English one are translations.
std::vector<std::string> checkContent(const std::vector<Patch>& patches);

// All patch files of a folder, in the order in which the game reads them. Throws when one is no patch.
std::vector<Patch> readPatchFolder(const std::filesystem::path& folder);

}  // namespace content
