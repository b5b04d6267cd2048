#pragma once
#include <filesystem>
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "content/patch.h"
#include "stage/geometry.h"

namespace stage {
class Clip;
}

namespace content {

// What rows need of the art. Nothing is asked of what isn't there.
struct Art {
    std::vector<std::string> clips;                              // of all libraries
    std::set<std::string> parts;                                 // what is in them, by name
    std::shared_ptr<stage::Clip> mapPlaces;                      // where the dots of each land stand
    std::filesystem::path folder;                                // of all pictures and sounds
    std::function<stage::Rect(const std::string& file)> areaOf;  // of a picture
};

// Finds what is wrong with the content before a player does: cells that fit no field, words and uids that lead nowhere, dishes that can't
// be cooked where they are ordered, texts without a translation. Each fault is a line that names file, sheet, row and column. The patches
// come in the order in which the game reads them; string tables beside the English one are translations.
std::vector<std::string> checkContent(const std::vector<Patch>& patches, const Art& art = {});

// A text in pieces. Each second one is a place where the game puts something in: "{*amount*}" or "|percent|".
std::vector<std::string> splitAtPlaces(const std::string& text);

// All patch files of a folder, in the order in which the game reads them. Throws when one is no patch.
std::vector<Patch> readPatchFolder(const std::filesystem::path& folder);

// What the art compiler has made in a folder; nothing while it hasn't.
Art readArt(const std::filesystem::path& folder);

}  // namespace content
