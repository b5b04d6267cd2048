#pragma once
#include <memory>

#include "platform/files.h"
#include "stage/text_format.h"

namespace platform {

// The letters of the game, from the folder "fonts" of the package: "Game Title" for titles, buttons and numbers, "Game Words" for
// sentences, and the names that content uses for them. Throws std::runtime_error, with the name of the file, when one is missing
// or damaged.
std::shared_ptr<stage::Fonts> openFonts(const Files& files);

}  // namespace platform
