// Unpacks pictures in a worker of the page (unpack.js). As a program of its own it is small, and gives back all its memory when the worker
// ends.
#include <emscripten.h>
#include <webp/decode.h>

#include <cstdint>
#include <cstdlib>

namespace {

struct Picture {
    int width, height;
    std::uint8_t* pixels;  // red, green, blue, alpha; each colour as bright as it shows
};

// Half as wide and high, in the same place.
void halve(Picture& picture) {
    const std::ptrdiff_t line = picture.width * 4;
    std::uint8_t* to = picture.pixels;
    for (int y = 0; y < picture.height; y += 2)
        for (std::ptrdiff_t x = 0; x < line; x += 8)
            for (const std::uint8_t *from = picture.pixels + y * line + x, *end = from + 4; from < end; ++from)
                *to++ = static_cast<std::uint8_t>((from[0] + from[4] + from[line] + from[line + 4] + 2) / 4);
    picture.width /= 2;
    picture.height /= 2;
}

}  // namespace

// Null when the file is damaged. Only even sizes can be halved.
extern "C" EMSCRIPTEN_KEEPALIVE const Picture* unpack(const std::uint8_t* file, std::size_t size, bool half) {
    static Picture picture{};
    std::free(picture.pixels);
    picture = {};
    WebPDecoderConfig config;
    if (!WebPInitDecoderConfig(&config) || !WebPGetInfo(file, size, &picture.width, &picture.height)) return nullptr;
    const int line = picture.width * 4;
    const std::size_t bytes = std::size_t(line) * std::size_t(picture.height);
    picture.pixels = static_cast<std::uint8_t*>(std::malloc(bytes));
    if (!picture.pixels) return nullptr;
    config.output.colorspace = MODE_rgbA;
    config.output.is_external_memory = 1;
    config.output.u.RGBA = {picture.pixels, line, bytes};
    if (WebPDecode(file, size, &config) != VP8_STATUS_OK) return nullptr;
    if (half && picture.width % 2 == 0 && picture.height % 2 == 0) halve(picture);
    return &picture;
}
