#include "platform/pictures.h"

#include "stage/library.h"

namespace platform {

stage::Picture readPicture(const Files&, const std::string& name, std::string_view bytes, double density) {
    return stage::Picture::whole(stage::readImage(bytes, name), density);
}

stage::Picture comingPicture(const Files& files, const std::string& name, int width, int height, double density) {
    return stage::Picture::whole(comingAtlas(files, name, width, height), density);
}

std::shared_ptr<stage::Pixels> comingAtlas(const Files& files, const std::string& name, int width, int height) {
    const auto unpack = [&files, name, width, height] {
        return stage::unpackImage(files.read(Folder::package, name).value_or(""), width, height);
    };
    return std::make_shared<stage::Pixels>(width, height, unpack, [&files, name] { return files.here(name); });
}

bool pictureIsHere(const Files& files, const std::string& name) { return files.here(name); }

bool picturesAreLate() { return false; }

}  // namespace platform
