#include <emscripten.h>

#include "platform/browser_package.h"
#include "platform/pictures.h"
#include "stage/library.h"

// A worker of the page unpacks them (browser/pictures.js), half as large where the screen shows no more of them. So they take a quarter of
// the memory, here and on the graphics card.
namespace {

EM_JS(void, unpackWith, (const char* program, std::size_t size), { Pictures.unpackWith(HEAPU8.slice(program, program + size)); });
EM_JS(int, screenShowsHalf, (), { return Pictures.half; });
EM_JS(int, pictureIsUnpacked, (int file, int half), { return Pictures.here(file, half); });
EM_JS(int, unpackedSize, (int file), { return Pictures.size(file); });
EM_JS(int, someAreLate, (), { return Package.isLate(); });
EM_JS(void, takePicture, (int file, std::uint32_t* to), { Pictures.take(file, to); });

}  // namespace

namespace platform {
namespace {

std::shared_ptr<stage::Pixels> coming(const std::string& name, int width, int height, bool half) {
    const int file = PageFiles::find(name), divisor = half ? 2 : 1;
    // Who can't wait sees nothing of it yet.
    const auto unpack = [=]() -> stage::Pixels::Premultiplied {
        stage::Pixels::Premultiplied pixels(std::size_t(width / divisor) * std::size_t(height / divisor));
        const int size = unpackedSize(file);
        if (size < 0) throw stage::ArtError(name + " can't be had.");
        if (static_cast<std::size_t>(size) != pixels.size() * sizeof pixels[0]) return {};
        takePicture(file, pixels.data());
        return pixels;
    };
    return std::make_shared<stage::Pixels>(width / divisor, height / divisor, unpack,
                                           [file, half] { return pictureIsUnpacked(file, half) != 0; });
}

int numberAt(std::string_view bytes, std::size_t at) {
    int number = 0;
    for (const char byte : bytes.substr(at, 4)) number = number << 8 | static_cast<unsigned char>(byte);
    return number;
}

}  // namespace

void startUnpacking(const Files& files) {
    const std::string program = files.read(Folder::package, "unpack.wasm").value();
    unpackWith(program.data(), program.size());
}

stage::Picture readPicture(const Files& files, const std::string& name, std::string_view bytes, double density) {
    // An AVIF file tells its size in a part of this name, behind four bytes of something else.
    const std::size_t size = bytes.substr(4, 8) == "ftypavif" ? bytes.find("ispe") : std::string_view::npos;
    if (size == std::string_view::npos || size + 16 > bytes.size()) return stage::Picture::whole(stage::readImage(bytes, name), density);
    const stage::Picture picture = comingPicture(files, name, numberAt(bytes, size + 8), numberAt(bytes, size + 12), density);
    picture.pixels->unpack();
    return picture;
}

stage::Picture comingPicture(const Files&, const std::string& name, int width, int height, double density) {
    const bool half = screenShowsHalf() && width % 2 == 0 && height % 2 == 0;
    return stage::Picture::whole(coming(name, width, height, half), half ? density / 2 : density);
}

std::shared_ptr<stage::Pixels> comingAtlas(const Files&, const std::string& name, int width, int height) {
    return coming(name, width, height, false);
}

bool pictureIsHere(const Files&, const std::string& name) { return pictureIsUnpacked(PageFiles::find(name), screenShowsHalf()) != 0; }

bool picturesAreLate() { return someAreLate() != 0; }

}  // namespace platform
