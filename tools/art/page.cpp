#include "page.h"

#include <fmt/format.h>
#include <webp/encode.h>

#include <functional>
#include <mutex>
#include <set>

#include "files.h"
#include "stage/library.h"
#include "tools/side_by_side.h"

namespace art {
namespace {

namespace fs = std::filesystem;

// Pictures have two pixels for each unit, and even the sharpest screens shrink them: at this quality nobody finds a difference in a
// picture that is three times as large. Flat ones take less when their colours stay as they are, or nearly.
constexpr float quality = 85;
constexpr int nearLossless = 60;

std::string encode(const stage::Pixels& pixels, bool lossy) {
    WebPConfig config;
    WebPConfigInit(&config);
    if (lossy) {
        config.quality = quality;
        config.use_sharp_yuv = 1;  // ink outlines stay crisp
    } else {
        WebPConfigLosslessPreset(&config, 6);
        config.near_lossless = nearLossless;
    }
    WebPPicture picture;
    WebPPictureInit(&picture);
    const std::unique_ptr<WebPPicture, decltype(&WebPPictureFree)> ending(&picture, WebPPictureFree);
    picture.use_argb = 1;
    picture.width = pixels.width(), picture.height = pixels.height();
    std::string bytes;
    picture.custom_ptr = &bytes;
    picture.writer = [](const std::uint8_t* data, std::size_t size, const WebPPicture* to) {
        static_cast<std::string*>(to->custom_ptr)->append(reinterpret_cast<const char*>(data), size);
        return 1;
    };
    if (!WebPPictureAlloc(&picture)) throw std::runtime_error("There is no memory for a picture.");
    for (int y = 0; y < pixels.height(); ++y)
        for (int x = 0; x < pixels.width(); ++x) picture.argb[std::ptrdiff_t(y) * picture.argb_stride + x] = pixels.get(x, y);
    if (!WebPEncode(&config, &picture)) throw std::runtime_error("A picture can't be made smaller for pages.");
    return bytes;
}

struct Output {
    fs::path name;
    std::function<std::string()> make;
};

std::vector<Output> outputsOf(const fs::path& package, const fs::path& name, const fs::path& cache) {
    const auto small = [cache](const stage::Pixels& pixels) {
        const std::string bytes(reinterpret_cast<const char*>(pixels.data()), std::size_t(pixels.width()) * std::size_t(pixels.height()) * 4);
        return cached(cache, fmt::format("{} {} {} {}", quality, nearLossless, pixels.width(), bytes), [&] { return webp(pixels); });
    };
    if (name.extension() == ".png")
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

}  // namespace

std::string webp(const stage::Pixels& pixels) {
    std::string lossy = encode(pixels, true), flat = encode(pixels, false);
    return flat.size() < lossy.size() ? flat : lossy;
}

void layOutForPage(const fs::path& package, const fs::path& folder, const fs::path& cache) {
    std::vector<Output> outputs;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(package)) {
        const fs::path name = fs::relative(entry.path(), package);
        if (!entry.is_regular_file() || name.filename() == "compiled.txt" || name.parent_path().filename() == "sounds") continue;
        for (Output& output : outputsOf(package, name, cache)) outputs.push_back(std::move(output));
    }
    std::string mistake;
    std::mutex mutex;
    sideBySide(outputs.size(), [&](std::size_t i) {
        try {
            writeFile(folder / outputs[i].name, outputs[i].make());
        } catch (const std::exception& error) {
            const std::lock_guard lock(mutex);
            mistake = error.what();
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

}  // namespace art
