// Pictures that are files of their own.
#include <SDL_image.h>
#include <fmt/format.h>
#include <png.h>
#include <webp/decode.h>
#include <zlib.h>

#include <cstring>

#include "stage/library.h"

namespace stage {
namespace {

constexpr std::uint32_t widest = 4096;  // pixels, and as many high: twice as much as a screen needs

struct Size {
    std::uint32_t width = 0, height = 0;  // 0: the file is damaged
};

// The first byte is the highest. What lies behind the end is 0.
std::uint32_t number(std::string_view bytes, std::size_t at, std::size_t length = 4) {
    std::uint32_t value = 0;
    for (const char byte : bytes.substr(std::min(at, bytes.size()), length)) value = value << 8 | static_cast<unsigned char>(byte);
    return value;
}

// Each chunk tells its length and a checksum. The decoder believes the length: a wrong one would keep it busy for ever.
Size sizeOfPng(std::string_view bytes) {
    constexpr std::size_t markSize = 8, frame = 12;  // length, type and checksum
    Size size;
    std::string_view type;
    for (std::string_view rest = bytes.substr(markSize); type != "IEND";) {
        const std::size_t length = number(rest, 0);
        if (rest.size() < frame || length > rest.size() - frame) return {};
        const std::string_view checked = rest.substr(4, 4 + length);
        if (crc32_z(0, reinterpret_cast<const Bytef*>(checked.data()), checked.size()) != number(rest, 8 + length)) return {};
        if (type.empty()) size = {number(rest, 8), number(rest, 12)};
        type = checked.substr(0, 4);
        rest.remove_prefix(frame + length);
    }
    return size;
}

// It stands in the first segment that begins an image.
Size sizeOfJpeg(std::string_view bytes) {
    for (std::size_t at = 2; number(bytes, at, 1) == 0xff; at += 2 + number(bytes, at + 2, 2)) {
        const std::uint32_t kind = number(bytes, at + 1, 1);
        const bool isTable = kind == 0xc4 || kind == 0xc8 || kind == 0xcc;
        if (kind >= 0xc0 && kind <= 0xcf && !isTable) return {number(bytes, at + 7, 2), number(bytes, at + 5, 2)};
    }
    return {};
}

using Raw = Pixels::Premultiplied;  // four bytes a pixel: red, green, blue, alpha

// Straight to where it stays: taking fresh memory for pictures costs as much as decoding them.
Raw decodePng(std::string_view bytes, Size size) {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    const std::unique_ptr<png_image, decltype(&png_image_free)> ending(&image, png_image_free);
    Raw pixels(std::size_t{size.width} * size.height);
    const bool opened = png_image_begin_read_from_memory(&image, bytes.data(), bytes.size()) != 0;
    image.format = PNG_FORMAT_RGBA;
    if (!opened || png_image_finish_read(&image, nullptr, pixels.data(), 0, nullptr) == 0) throw ArtError(image.message);
    return pixels;
}

struct SurfaceCloser {
    void operator()(SDL_Surface* surface) const { SDL_FreeSurface(surface); }
};
using Surface = std::unique_ptr<SDL_Surface, SurfaceCloser>;

Raw decodeJpeg(std::string_view bytes, Size size) {
    [[maybe_unused]] static const int ready = IMG_Init(IMG_INIT_JPG);  // threads may not do it side by side
    const Surface loaded(IMG_LoadTyped_RW(SDL_RWFromConstMem(bytes.data(), static_cast<int>(bytes.size())), 1, "JPG"));
    const Surface surface(loaded ? SDL_ConvertSurfaceFormat(loaded.get(), SDL_PIXELFORMAT_RGBA32, 0) : nullptr);
    if (!surface) throw ArtError(SDL_GetError());
    if (static_cast<std::uint32_t>(surface->w) != size.width || static_cast<std::uint32_t>(surface->h) != size.height)
        throw ArtError("it has two sizes");
    Raw pixels(std::size_t{size.width} * size.height);
    for (std::size_t y = 0; y < size.height; ++y)
        std::memcpy(&pixels[y * size.width], static_cast<const char*>(surface->pixels) + y * static_cast<std::size_t>(surface->pitch),
                    std::size_t{size.width} * 4);
    return pixels;
}

Size sizeOfWebp(std::string_view bytes) {
    int width = 0, height = 0;
    const bool sound = WebPGetInfo(reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size(), &width, &height) != 0;
    return sound ? Size{static_cast<std::uint32_t>(width), static_cast<std::uint32_t>(height)} : Size{};
}

Raw decodeWebp(std::string_view bytes, Size size) {
    Raw pixels(std::size_t{size.width} * size.height);
    if (!WebPDecodeRGBAInto(reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size(),
                            reinterpret_cast<std::uint8_t*>(pixels.data()), pixels.size() * 4, static_cast<int>(size.width) * 4))
        throw ArtError("it is damaged");
    return pixels;
}

struct Format {
    std::string_view mark;  // the file begins with it
    Size (*size)(std::string_view bytes);
    Raw (*decode)(std::string_view bytes, Size size);
};
constexpr Format formats[] = {
    {"\x89PNG\r\n\x1a\n", sizeOfPng, decodePng},
    {"\xff\xd8\xff", sizeOfJpeg, decodeJpeg},
    {"RIFF", sizeOfWebp, decodeWebp},
};

// Each colour is stored as bright as it shows.
std::uint32_t dimmedByAlpha(std::uint32_t pixel) {
    const std::uint32_t alpha = pixel >> 24;
    if (alpha == 255) return pixel;
    std::uint32_t result = alpha << 24;
    for (int shift = 0; alpha != 0 && shift < 24; shift += 8) result |= ((pixel >> shift & 255) * alpha + 127) / 255 << shift;
    return result;
}

struct Image {
    const Format& format;
    Size size;

    explicit Image(std::string_view bytes) : format(formatOf(bytes)), size(format.size(bytes)) {
        if (size.width == 0 || size.height == 0) throw ArtError("it is damaged");
        if (size.width > widest || size.height > widest)
            throw ArtError(fmt::format("{} x {} pixels are too many", size.width, size.height));
    }
    Pixels::Premultiplied unpack(std::string_view bytes) const {
        Raw pixels = format.decode(bytes, size);
        for (std::uint32_t& pixel : pixels) pixel = dimmedByAlpha(pixel);
        return pixels;
    }

private:
    static const Format& formatOf(std::string_view bytes) {
        for (const Format& format : formats)
            if (bytes.starts_with(format.mark)) return format;
        throw ArtError(bytes.empty() ? "it is empty" : "it is neither PNG, JPEG nor WebP");
    }
};

}  // namespace

std::shared_ptr<Pixels> readImage(std::string_view bytes, std::string_view fileName) try {
    const Image image(bytes);
    return std::make_shared<Pixels>(static_cast<int>(image.size.width), static_cast<int>(image.size.height), image.unpack(bytes),
                                    [image, file = std::string(bytes)] { return image.unpack(file); });
} catch (const ArtError& error) {
    throw ArtError(fmt::format("The picture {} can't be read: {}.", fileName, error.what()));
}

Pixels::Premultiplied unpackImage(std::string_view bytes, int width, int height) {
    const Image image(bytes);
    if (image.size.width != static_cast<std::uint32_t>(width) || image.size.height != static_cast<std::uint32_t>(height))
        throw ArtError("An atlas has another size than its library says.");
    return image.unpack(bytes);
}

}  // namespace stage
