#include "page.h"

#include <avif/avif.h>
#include <fmt/format.h>
#include <webp/encode.h>

#include <algorithm>
#include <array>
#include <functional>
#include <mutex>
#include <set>

#include "base/encoding.h"
#include "browser/opacity.h"
#include "files.h"
#include "rendering.h"
#include "stage/library.h"
#include "tools/side_by_side.h"

namespace art {
namespace {

namespace fs = std::filesystem;

// Pictures have two pixels for each unit, and even the sharpest screens shrink them: with these nobody finds a difference in a picture that
// is three times as large. 0 changes nothing, 63 leaves little. Figures that are cut out draw the eye, more than what lies behind them, and
// edges show where something ends.
constexpr int sceneryLoss = 32, figureLoss = 26, edgeLoss = 12;
constexpr int speed = 6;  // slower by two takes three times as long for 9 % less

// Red, green and blue, as bright as they show, and alpha.
using Colours = std::vector<std::array<float, 4>>;

// What is clear takes the colours around it: then edges cost little, and have no dark fringes.
void spread(Colours& colours, int width, int height) {
    if (width == 1 && height == 1) return;
    const int columns = (width + 1) / 2, rows = (height + 1) / 2;
    Colours smaller(std::size_t(columns) * std::size_t(rows));
    const auto each = [&](const auto& act) {
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) act(colours[std::size_t(y) * width + x], smaller[std::size_t(y / 2) * columns + x / 2]);
    };
    each([](const auto& from, auto& to) { std::ranges::transform(from, to, to.begin(), std::plus()); });
    spread(smaller, columns, rows);
    each([](auto& to, const auto& from) {
        if (to[3] == 0) to = from;
    });
}

std::vector<std::uint8_t> withSpreadColours(const stage::Pixels& pixels) {
    const auto* const shown = reinterpret_cast<const std::uint8_t*>(pixels.data());
    Colours colours(std::size_t(pixels.width()) * std::size_t(pixels.height()));
    for (std::size_t i = 0; i < colours.size(); ++i) std::copy_n(shown + i * 4, 4, colours[i].begin());
    spread(colours, pixels.width(), pixels.height());
    std::vector<std::uint8_t> result(colours.size() * 4);
    for (std::size_t i = 0; i < colours.size(); ++i) {
        const auto& colour = colours[i];
        for (std::size_t part = 0; part < 3 && colour[3] > 0; ++part)
            result[i * 4 + part] = static_cast<std::uint8_t>(std::min(colour[part] * 255 / colour[3] + 0.5f, 255.0f));
        result[i * 4 + 3] = shown[i * 4 + 3];
    }
    return result;
}

void check(avifResult result) {
    if (result != AVIF_RESULT_OK) throw std::runtime_error(fmt::format("A picture for pages: {}.", avifResultToString(result)));
}

bool isCutOut(const stage::Pixels& pixels) {
    const std::uint32_t* const all = pixels.data();
    return std::any_of(all, all + std::ptrdiff_t(pixels.width()) * pixels.height(), [](std::uint32_t pixel) { return pixel >> 24 < 255; });
}

// Colours keep their full resolution: flat ones with ink outlines need it.
std::string avif(const stage::Pixels& pixels) {
    const std::unique_ptr<avifImage, decltype(&avifImageDestroy)> image(
        avifImageCreate(pixels.width(), pixels.height(), 8, AVIF_PIXEL_FORMAT_YUV444), avifImageDestroy);
    image->colorPrimaries = AVIF_COLOR_PRIMARIES_BT709;
    image->transferCharacteristics = AVIF_TRANSFER_CHARACTERISTICS_SRGB;
    image->matrixCoefficients = AVIF_MATRIX_COEFFICIENTS_BT601;
    std::vector<std::uint8_t> colours = withSpreadColours(pixels);
    avifRGBImage from;
    avifRGBImageSetDefaults(&from, image.get());
    from.pixels = colours.data();
    from.rowBytes = static_cast<std::uint32_t>(pixels.width()) * 4;
    check(avifImageRGBToYUV(image.get(), &from));

    const std::unique_ptr<avifEncoder, decltype(&avifEncoderDestroy)> encoder(avifEncoderCreate(), avifEncoderDestroy);
    encoder->speed = speed;
    encoder->minQuantizer = encoder->maxQuantizer = isCutOut(pixels) ? figureLoss : sceneryLoss;
    encoder->minQuantizerAlpha = encoder->maxQuantizerAlpha = edgeLoss;
    // Flat colours and shapes that come again, as on the screen of a computer: a seventh less at the same quality, and quicker to unpack.
    static_cast<void>(avifEncoderSetCodecSpecificOption(encoder.get(), "tune-content", "screen"));  // older versions give no answer
    avifRWData file = AVIF_DATA_EMPTY;
    const avifResult result = avifEncoderWrite(encoder.get(), image.get(), &file);
    const std::string bytes(reinterpret_cast<const char*>(file.data), file.size);
    avifRWDataFree(&file);
    check(result);
    return bytes;
}

using Unpacked = std::unique_ptr<avifImage, decltype(&avifImageDestroy)>;

Unpacked unpacked(const std::string& file) {
    const std::unique_ptr<avifDecoder, decltype(&avifDecoderDestroy)> decoder(avifDecoderCreate(), avifDecoderDestroy);
    Unpacked image(avifImageCreateEmpty(), avifImageDestroy);
    check(avifDecoderReadMemory(decoder.get(), image.get(), reinterpret_cast<const std::uint8_t*>(file.data()), file.size()));
    return image;
}

// The kitchen finds out what was tapped by what is drawn there, however faint it is (`stage::Bitmap::ownAlpha`). So no part of a picture
// may become clear on a page. Only the rims of shadows and lights do: nobody taps them.
void checkTaps(const stage::Pixels& drawn, const std::string& file) {
    constexpr int room = 16;
    const Unpacked image = unpacked(file);
    if (!image->alphaPlane) return;
    const auto hasGone = [&](int x, int y) {
        return drawn.alphaAt(x, y) > 0 && unpackedOpacity(image->alphaPlane[std::size_t(y) * image->alphaRowBytes + std::size_t(x)]) == 0;
    };
    for (int top = 0; top + room <= drawn.height(); top += room)
        for (int left = 0; left + room <= drawn.width(); left += room) {
            int pixel = 0;
            while (pixel < room * room && hasGone(left + pixel % room, top + pixel / room)) ++pixel;
            if (pixel == room * room)
                throw std::runtime_error(fmt::format("It takes taps at {}, {}, but not on a page. Draw class=\"taps\" there.", left, top));
        }
}

// For pictures that the program of the page reads itself, like photos from the web.
bool isLikeFromTheWeb(const std::string& name) {
    return name.starts_with("img_friend_") || name == "img_offer_icon.png" || name == "img_window_icon.png";
}

std::string webp(const stage::Pixels& pixels) {
    constexpr float quality = 88;
    const std::vector<std::uint8_t> colours = withSpreadColours(pixels);
    std::uint8_t* file = nullptr;
    const std::size_t size = WebPEncodeRGBA(colours.data(), pixels.width(), pixels.height(), pixels.width() * 4, quality, &file);
    const std::unique_ptr<std::uint8_t, decltype(&WebPFree)> ending(file, WebPFree);
    if (size == 0) throw std::runtime_error("A picture for pages can't be made.");
    return {reinterpret_cast<const char*>(file), size};
}

bool isPicture(const fs::path& name) { return name.extension() == ".png" || name.extension() == ".jpg"; }

struct Output {
    fs::path name;
    std::function<std::string()> make;
};

std::vector<Output> outputsOf(const fs::path& package, const fs::path& name, const fs::path& cache) {
    const auto small = [cache](const stage::Pixels& pixels) {
        const std::size_t size = std::size_t(pixels.width()) * std::size_t(pixels.height()) * 4;
        const std::string_view bytes(reinterpret_cast<const char*>(pixels.data()), size);
        const std::string things = fmt::format("{} {} {} {} {} {}", sceneryLoss, figureLoss, edgeLoss, speed, pixels.width(), bytes);
        std::string file = cached(cache, things, [&] { return avif(pixels); });
        checkTaps(pixels, file);
        return file;
    };
    if (isLikeFromTheWeb(name.filename()))
        return {{name, [=] { return webp(*stage::readImage(readFile(package / name), name.string())); }}};
    if (isPicture(name) && !isForOthers(name))
        return {{name, [=] { return small(*stage::readImage(readFile(package / name), name.string())); }}};
    const bool isWorthCutting = name.extension() == ".art" && fs::file_size(package / name) > 100'000;
    if (!isWorthCutting) return {{name, [=] { return readFile(package / name); }}};
    stage::CutLibrary library = stage::cutLibrary(readFile(package / name));
    std::vector<Output> outputs{{name, [bytes = std::move(library.bytes)] { return bytes; }}};
    for (const auto& atlas : library.atlases)
        outputs.push_back({name.string() + "." + std::to_string(outputs.size() - 1), [small, atlas] {
                               const std::string bytes = small(*atlas);
                               atlas->giveBack();
                               return bytes;
                           }});
    return outputs;
}

// How large pictures are. A page shows many of them before they are there.
std::string sizesOf(const fs::path& package, const std::vector<Output>& outputs) {
    base::Value sizes = base::Value::record();
    for (const Output& output : outputs) {
        if (!isPicture(output.name) || isLikeFromTheWeb(output.name.filename()) || isForOthers(output.name)) continue;
        const std::string file = readFile(package / output.name);
        const auto side = [&file](std::size_t at) {  // a PNG file begins with them, the highest byte first
            int number = 0;
            for (const char byte : file.substr(at, 4)) number = number << 8 | static_cast<unsigned char>(byte);
            return number;
        };
        sizes.set(output.name.string(), base::Value::list({side(16), side(20)}));
    }
    return base::writeJson(sizes);
}

}  // namespace

void layOutForPage(const fs::path& package, const fs::path& folder, const fs::path& cache) {
    std::vector<Output> outputs;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(package)) {
        const fs::path name = fs::relative(entry.path(), package);
        const bool isForDesktops = name.filename() == "compiled.txt";
        if (!entry.is_regular_file() || isForDesktops || name.parent_path().filename() == "sounds") continue;
        for (Output& output : outputsOf(package, name, cache)) outputs.push_back(std::move(output));
    }
    std::ranges::sort(outputs, {}, &Output::name);  // folders have no order of their own
    outputs.push_back({"picture_sizes.json", [sizes = sizesOf(package, outputs)] { return sizes; }});
    std::string mistake;
    std::mutex mutex;
    sideBySide(outputs.size(), [&](std::size_t i) {
        try {
            writeFile(folder / outputs[i].name, outputs[i].make());
        } catch (const std::exception& error) {
            const std::lock_guard lock(mutex);
            mistake = fmt::format("{}: {}", outputs[i].name.string(), error.what());
        }
    });
    if (!mistake.empty()) throw std::runtime_error(mistake);

    std::set<fs::path> names;
    for (const Output& output : outputs) names.insert(folder / output.name);
    std::vector<fs::path> gone;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder))
        if (entry.is_regular_file() && !names.contains(entry.path()) && entry.path().parent_path().filename() != "sounds")
            gone.push_back(entry.path());
    for (const fs::path& file : gone) fs::remove(file);
}

bool isForOthers(const fs::path& name) { return name.parent_path() == "licences" || name.parent_path() == "unbundled_images/open_graph"; }

bool isPagePicture(const std::string& file) { return file.size() > 12 && file.compare(4, 8, "ftypavif") == 0; }

std::string readable(std::string file) {
    if (!isPagePicture(file)) return file;
    const Unpacked image = unpacked(file);
    stage::Pixels pixels(static_cast<int>(image->width), static_cast<int>(image->height));
    avifRGBImage to;
    avifRGBImageSetDefaults(&to, image.get());
    to.alphaPremultiplied = AVIF_TRUE;
    to.pixels = reinterpret_cast<std::uint8_t*>(pixels.data());
    to.rowBytes = image->width * 4;
    check(avifImageYUVToRGB(image.get(), &to));
    return png(pixels);
}

}  // namespace art
