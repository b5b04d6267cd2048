#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "platform/files.h"
#include "stage/picture.h"

namespace platform {

// A picture of the package, whose file has been read. Throws stage::ArtError when it is damaged.
stage::Picture readPicture(const Files& files, const std::string& name, std::string_view bytes, double density);
// One of this size, which comes when somebody draws it.
stage::Picture comingPicture(const Files& files, const std::string& name, int width, int height, double density);
std::shared_ptr<stage::Pixels> comingAtlas(const Files& files, const std::string& name, int width, int height);
// Whether it can be read without holding up the game: `Files::here` for pictures.
bool pictureIsHere(const Files& files, const std::string& name);
bool picturesAreLate();  // nobody should wait any longer for all of them: they show when they come

}  // namespace platform
