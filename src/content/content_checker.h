#pragma once
#include <filesystem>
#include <string>
#include <vector>

#include "content/patch.h"

namespace content {

// Finds what is wrong with the content before a player does: cells that fit no field, words and uids that lead nowhere, dishes that can't
// be cooked where they are ordered, texts without a translation. Each fault is a line that names file, sheet, row and column. The patches
// come in the order in which the game reads them; string tables beside the English one are translations. Names of clips are looked up among
// `clips`, unless there are none.
std::vector<std::string> checkContent(const std::vector<Patch>& patches, const std::vector<std::string>& clips = {});

// All patch files of a folder, in the order in which the game reads them. Throws when one is no patch.
std::vector<Patch> readPatchFolder(const std::filesystem::path& folder);

// The clips of all art libraries in a folder; none while the art isn't compiled.
std::vector<std::string> readClipNames(const std::filesystem::path& folder);

}  // namespace content
