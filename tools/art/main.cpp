// Compiles the drawings of data/art into art libraries and images.
#include <fmt/format.h>

#include <iostream>
#include <mutex>
#include <set>
#include <sstream>

#include "base/encoding.h"
#include "content/meta_data.h"
#include "content/patch.h"
#include "drawing.h"
#include "files.h"
#include "frame/system_context.h"
#include "page.h"
#include "platform/files.h"
#include "platform/fonts.h"
#include "platform/platform.h"
#include "rendering.h"
#include "screen.h"
#include "screens/clip_texts.h"
#include "sharing.h"
#include "stage/library.h"
#include "stage/text_field.h"
#include "tools/side_by_side.h"

namespace fs = std::filesystem;

namespace {

constexpr const char* usage = R"(Usage:
  art --build [DRAWINGS PACKAGE]                       compiles what has changed (data/art into build/package)
  art --show LIBRARY SYMBOL OUT.png                    draws a compiled symbol as the game shows it
  art --show DRAWING.svg SYMBOL OUT.png
      --frame LABEL                                    on this frame
      --language de_DE                                 with the texts of this language, as far as it names them
  art --page PACKAGE FOLDER                            lays the package out for a page
  art --plain DRAWING.svg OUT.svg                      a drawing with kit and icons filled in, for any drawing program
)";

// Several threads measure letters.
class SharedFonts final : public stage::Fonts {
public:
    explicit SharedFonts(std::shared_ptr<stage::Fonts> fonts) : fonts_(std::move(fonts)) {}
    stage::LineHeight height(const stage::TextFormat& format) override {
        const std::lock_guard lock(mutex_);
        return fonts_->height(format);
    }
    double width(std::string_view text, const stage::TextFormat& format) override {
        const std::lock_guard lock(mutex_);
        return fonts_->width(text, format);
    }
    void draw(stage::Pixels& target, stage::Point baseline, double scale, std::string_view text, const stage::TextFormat& format) override {
        const std::lock_guard lock(mutex_);
        fonts_->draw(target, baseline, scale, text, format);
    }

private:
    std::mutex mutex_;
    std::shared_ptr<stage::Fonts> fonts_;
};

// What has been compiled once, by any copy of the game on this machine, is taken from here.
fs::path cacheFolder() {
    const char *cache = std::getenv("XDG_CACHE_HOME"), *home = std::getenv("HOME");
    return (cache && *cache ? fs::path(cache) : fs::path(home ? home : "/tmp") / ".cache") / "zestoria-art";
}

struct Workshop {
    fs::path drawings, package, cache = cacheFolder();
    art::Kit kit;
    art::Icons icons;
    std::shared_ptr<SharedFonts> fonts;

    Workshop(const fs::path& drawingFolder, const fs::path& packageFolder)
        : drawings(drawingFolder),
          package(packageFolder),
          kit(drawingFolder),
          icons("node_modules/@iconify-json/fluent-emoji-flat/icons.json"),
          fonts(std::make_shared<SharedFonts>(platform::openFonts(platform::Files(packageFolder, cache)))) {
        stage::TextField::useFonts(fonts);
        art::useGameFonts(package / "fonts", cache / "fonts");
    }
};

struct Drawing {
    fs::path file;
    std::string library;  // its path in the package, without the extension; empty for images
    std::string images;   // the folder of these in the package
    std::string result{};
    std::string mistake{};
};

// What lies in the folder itself are parts. KIND/LIBRARY.svg is a library, or KIND/LIBRARY/SCREEN.svg for one of many screens of a library.
// The images of unbundled_images/FOLDER.svg have addresses of their own, for whoever asks for one by that.
std::vector<Drawing> findDrawings(const fs::path& folder) {
    std::vector<Drawing> drawings;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder)) {
        const fs::path name = fs::relative(entry.path(), folder);
        if (name.extension() != ".svg" || !name.has_parent_path()) continue;
        auto part = name.begin();
        const fs::path kind = *part++;
        const std::string place = (kind / part->stem()).string();
        if (kind == "images")
            drawings.push_back({entry.path(), "", "deploy_ipad1/images"});
        else if (kind == "unbundled_images")
            drawings.push_back({entry.path(), "", place});
        else
            drawings.push_back({entry.path(), place, ""});
    }
    std::sort(drawings.begin(), drawings.end(), [](const Drawing& a, const Drawing& b) { return a.file < b.file; });
    return drawings;
}

// The images of a drawing, one for each symbol, each after a line with its name and length.
std::string packImages(const art::Screen& screen) {
    std::string result;
    for (std::size_t i = 0; i < screen.symbols.size(); ++i) {
        const auto& symbol = screen.symbols[i];
        const std::string image = art::png(*art::drawSheet(symbol, screen.density, screen.columns[i]));
        const char* const ending = symbol->linkageName.find('.') == std::string::npos ? ".png" : "";
        result += fmt::format("{}{} {}\n{}", symbol->linkageName, ending, image.size(), image);
    }
    return result;
}

void writeImages(const std::string& packed, const fs::path& package, const std::string& folder, std::set<std::string>& names) {
    for (std::size_t at = 0; at < packed.size();) {
        const std::size_t blank = packed.find(' ', at), end = packed.find('\n', at);
        const std::string name = packed.substr(at, blank - at);
        const std::size_t size = std::stoul(packed.substr(blank, end - blank));
        art::writeFile(package / folder / name, packed.substr(end + 1, size));
        names.insert(folder + "/" + name);
        at = end + 1 + size;
    }
}

// Another compiler may draw other pictures. What it does for pages draws nothing.
std::string compilerHash() {
    std::string compiler;
    for (const fs::path& folder : {fs::path("tools/art"), fs::path("src/stage")})
        for (const fs::directory_entry& entry : fs::directory_iterator(folder))
            if (const fs::path stem = entry.path().stem(); folder == "tools/art" ? stem != "page" : stem == "library")
                compiler += art::readFile(entry.path());
    return base::md5(compiler);
}

void compile(Drawing& drawing, const Workshop& shop, const std::string& compiler) try {
    const auto document = art::expand(drawing.file, shop.kit, shop.icons);
    std::ostringstream text;
    document->save(text, "", pugi::format_raw);
    drawing.result = art::cached(shop.cache, compiler + drawing.library + text.str(), [&] {
        const art::Screen screen = art::compile(*document, *shop.fonts);
        return drawing.library.empty() ? packImages(screen) : stage::packScreen(screen.symbols);
    });
} catch (const std::exception& error) {
    drawing.mistake = error.what();
}

// What drawings that are gone have left behind, here and in the cache.
void clearUp(const Workshop& shop, const std::set<std::string>& outputs) {
    const fs::path list = shop.package / "deploy_ipad1/art/compiled.txt";
    if (fs::exists(list)) {
        std::istringstream old(art::readFile(list));
        for (std::string name; std::getline(old, name);)
            if (!outputs.count(name)) fs::remove(shop.package / name);
    }
    std::string names;
    for (const std::string& output : outputs) names += output + "\n";
    art::writeFile(list, names);
    for (const fs::directory_entry& entry : fs::directory_iterator(shop.cache))
        if (entry.is_regular_file() && entry.last_write_time() < fs::file_time_type::clock::now() - std::chrono::days(30))
            fs::remove(entry.path());
}

int build(const Workshop& shop) {
    const std::string compiler = compilerHash();
    std::vector<Drawing> drawings = findDrawings(shop.drawings);
    sideBySide(drawings.size(), [&](std::size_t i) { compile(drawings[i], shop, compiler); });
    bool failed = false;
    for (const Drawing& drawing : drawings)
        if (!drawing.mistake.empty()) {
            std::cerr << fmt::format("{}: {}\n", drawing.file.string(), drawing.mistake);
            failed = true;
        }
    if (failed) return 1;

    std::map<std::string, std::vector<std::string>> libraries;
    std::set<std::string> outputs;
    for (Drawing& drawing : drawings)
        if (drawing.library.empty())
            writeImages(drawing.result, shop.package, drawing.images, outputs);
        else
            libraries[drawing.library].push_back(std::move(drawing.result));
    for (auto& [name, screens] : libraries) {
        std::string all = compiler;
        for (const std::string& screen : screens) all += base::md5(screen);
        const std::string file = "deploy_ipad1/art/" + name + ".art";
        art::writeFile(shop.package / file,
                       art::cached(shop.cache, all, [&screens] { return stage::packLibrary(art::shareAmong(std::move(screens))); }));
        outputs.insert(file);
    }
    clearUp(shop, outputs);
    return 0;
}

// Buttons wait in their up state.
void restButtons(const stage::Container& container) {
    const bool isButton = container.childByName("up");
    for (const auto& child : container.children()) {
        if (isButton && (child->name == "over" || child->name == "off")) child->visible = false;
        if (const auto* inner = dynamic_cast<const stage::Container*>(child.get())) restButtons(*inner);
    }
}

// Puts the texts of the game into a clip, as popups do when they open.
void translate(stage::Clip& clip, const std::string& language) {
    const std::string name = fmt::format("patches/strings_{}.json", language);
    const std::string file = (fs::exists("data/" + name) ? "data/" : "build/package/") + name;  // the build makes that of the test locale
    const std::unique_ptr<platform::Platform> platform = platform::Platform::headless();
    frame::SystemContext system{*platform};
    content::MetaData texts{*system.log};
    texts.read({content::Patch::read(file, art::readFile(file))});
    system.metaData = &texts;
    screens::ClipTexts(system).convertTextFields(&clip);
}

std::string takeOption(std::vector<std::string>& arguments, std::string_view name) {
    const auto found = std::find(arguments.begin(), arguments.end(), name);
    if (found == arguments.end() || found + 1 == arguments.end()) return {};
    std::string value = found[1];
    arguments.erase(found, found + 2);
    return value;
}

int show(Workshop& shop, std::vector<std::string> arguments) {
    const std::string frame = takeOption(arguments, "--frame"), language = takeOption(arguments, "--language");
    if (arguments.size() != 3) return std::cerr << usage, 2;
    const std::string &source = arguments[0], &name = arguments[1], &out = arguments[2];
    std::shared_ptr<const stage::Symbol> symbol;
    constexpr double density = 1.6;  // as popups show on a screen that is 2048 pixels wide
    if (source.ends_with(".svg")) {
        for (const auto& candidate : art::compile(*art::expand(source, shop.kit, shop.icons), *shop.fonts).symbols)
            if (candidate->linkageName == name) symbol = candidate;
    } else {
        const fs::path file = fs::exists(source) ? fs::path(source) : shop.package / "deploy_ipad1" / "art" / (source + ".art");
        symbol = stage::Library::read(art::readFile(file), file.string())->find(name);
    }
    if (!symbol) throw std::runtime_error(fmt::format("{} has no symbol \"{}\".", source, name));
    int number = 1;
    if (!frame.empty()) number = std::isdigit(static_cast<unsigned char>(frame[0])) ? std::stoi(frame) : symbol->frameOf(frame);
    if (number < 1) throw std::runtime_error(fmt::format("{} has no frame \"{}\".", name, frame));
    const auto clip = stage::Clip::make(symbol);
    clip->gotoAndStop(number);
    restButtons(*clip);
    if (!language.empty()) translate(*clip, language);
    art::writeFile(out, art::png(*art::draw(*clip, art::areaOf(*symbol).value_or(clip->localBounds()), density)));
    return 0;
}

}  // namespace

int main(int count, char** values) try {
    std::vector<std::string> arguments(values + 1, values + count);
    const std::string command = arguments.empty() ? "" : arguments[0];
    if (!arguments.empty()) arguments.erase(arguments.begin());
    if (command == "--build" && (arguments.empty() || arguments.size() == 2)) {
        Workshop shop(arguments.empty() ? "data/art" : arguments[0], arguments.empty() ? "build/package" : arguments[1]);
        return build(shop);
    }
    if (command == "--page" && arguments.size() == 2) {
        art::layOutForPage(arguments[0], arguments[1], cacheFolder());
        return 0;
    }
    if (command == "--show") {
        Workshop shop("data/art", "build/package");
        return show(shop, std::move(arguments));
    }
    if (command == "--plain" && arguments.size() == 2) {
        Workshop shop("data/art", "build/package");
        return art::expand(arguments[0], shop.kit, shop.icons)->save_file(arguments[1].c_str()) ? 0 : 1;
    }
    std::cerr << usage;
    return 2;
} catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
}
