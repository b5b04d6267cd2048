#include <emscripten.h>
#include <webp/decode.h>

#include "platform/browser_package.h"
#include "platform/pictures.h"
#include "stage/derived_pixels.h"
#include "stage/library.h"

// A worker of the page unpacks them (browser/pictures.js), half as large where the screen shows no more of them. So they take a quarter of
// the memory, here and on the graphics card.
namespace {

EM_JS(int, screenShowsHalf, (), { return Pictures.half; });
EM_JS(int, pictureIsUnpacked, (int file, int half), { return Pictures.here(file, half); });
EM_JS(int, unpackedSize, (int file), { return Pictures.size(file); });  // in bytes; 0 when the game has to unpack it itself
EM_JS(void, takePicture, (int file, std::uint32_t* to), { Pictures.take(file, to); });

}  // namespace

namespace platform {
namespace {

std::shared_ptr<stage::Pixels> coming(const Files& files, const std::string& name, int width, int height, bool half) {
    const int file = PageFiles::find(name), divisor = half ? 2 : 1;
    const auto unpack = [=, &files]() -> stage::Pixels::Premultiplied {
        stage::Pixels::Premultiplied pixels(std::size_t(width / divisor) * std::size_t(height / divisor));
        if (static_cast<std::size_t>(unpackedSize(file)) == pixels.size() * sizeof pixels[0]) {
            takePicture(file, pixels.data());
            return pixels;
        }
        if (!files.here(name, true)) return {};
        // Somebody can't wait.
        pixels = stage::unpackImage(files.read(Folder::package, name).value_or(""), width, height);
        if (!half) return pixels;
        const auto smaller = stage::halved(stage::Pixels(width, height, std::move(pixels)), 1);
        return {smaller->data(), smaller->data() + smaller->bytes() / sizeof pixels[0]};
    };
    return std::make_shared<stage::Pixels>(width / divisor, height / divisor, unpack,
                                           [file, half] { return pictureIsUnpacked(file, half) != 0; });
}

bool comesHalf(int width, int height) { return screenShowsHalf() && width % 2 == 0 && height % 2 == 0; }

}  // namespace

stage::Picture readPicture(const Files& files, const std::string& name, std::string_view bytes, double density) {
    int width = 0, height = 0;
    if (!WebPGetInfo(reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size(), &width, &height))
        return stage::Picture::whole(stage::readImage(bytes, name), density);
    const bool half = comesHalf(width, height);
    const auto pixels = coming(files, name, width, height, half);
    pixels->unpack();
    return stage::Picture::whole(pixels, half ? density / 2 : density);
}

std::shared_ptr<stage::Pixels> comingPicture(const Files& files, const std::string& name, int width, int height) {
    return coming(files, name, width, height, false);
}

bool pictureIsHere(const Files&, const std::string& name) { return pictureIsUnpacked(PageFiles::find(name), screenShowsHalf()) != 0; }

}  // namespace platform
