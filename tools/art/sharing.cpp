/*
 * Finds the pictures that several packed screens have in common and moves them into atlases of
 * their own. Each screen is unpacked into an OpenScreen, whose parts point at the pictures inside
 * its symbols; equal pixels are recognised by their marks. The shared pictures are packed first,
 * since each changed screen is then packed again with reference to those atlases. Opening and
 * repacking run side by side, with each task writing to its own screen.
 */
#include "sharing.h"

#include <map>
#include <set>

#include "atlas.h"
#include "base/encoding.h"
#include "base/has.h"
#include "stage/library.h"
#include "tools/side_by_side.h"

namespace art {
namespace {

// Counts screens, not uses. With fewer screens than this, nothing can be shared.
constexpr std::size_t manyScreens = 4;
// The area counts, not the sides: 128 by 32 is just large enough.
constexpr int smallest = 64 * 64;  // pixels: changing between two atlases costs time while drawing

// The pointer leads into the symbols of an OpenScreen and is good as long as that lives. The
// raster is a copy of the pixels, so the picture can be sent to another atlas without losing them.
struct Part {
    stage::Picture* picture;
    Raster raster;
    std::string mark;  // the same for the same pixels
};

struct OpenScreen {
    std::vector<std::shared_ptr<const stage::Symbol>> symbols;
    std::vector<Part> parts;

    explicit OpenScreen(const std::string& packed) {
        const auto library = stage::Library::read(stage::packLibrary({packed}), "a drawing");
        for (const std::string& name : library->names()) symbols.push_back(library->find(name));
        for (const auto& symbol : symbols) collect(*symbol);
    }

private:
    // Nobody else has the symbols: they may change.
    void collect(const stage::Symbol& symbol) {
        for (const stage::Placement& placement : symbol.placements) {
            if (const auto* const inner = std::get_if<stage::SymbolPart>(&placement.content)) collect(**inner);
            const auto* const part = std::get_if<stage::PicturePart>(&placement.content);
            if (!part || part->picture.columns == 0 || part->picture.rows == 0) continue;
            auto pixels = std::make_shared<stage::Pixels>(part->picture.columns, part->picture.rows);
            part->picture.copyPixels(*pixels);
            const std::size_t size = std::size_t(pixels->width()) * std::size_t(pixels->height()) * 4;
            // The width stands in front because the hash sees just a row of bytes: 2 by 8 and 4 by
            // 4 pixels of one colour have the same.
            std::string mark =
                std::to_string(pixels->width()) + " " + base::md5(std::string_view(reinterpret_cast<const char*>(pixels->data()), size));
            parts.push_back({const_cast<stage::Picture*>(&part->picture), {pixels}, std::move(mark)});
        }
    }
};

// Changes the pictures in place: place i belongs to part i, in the order of adding. The result
// names each atlas once, though many pictures lie in it.
stage::Atlases moveTogether(const std::vector<Part*>& parts) {
    Atlas atlas;
    for (const Part* part : parts) atlas.add(part->raster);
    const std::vector<Atlas::Place> places = atlas.pack();
    stage::Atlases all;
    for (std::size_t i = 0; i < parts.size(); ++i) {
        stage::Picture& picture = *parts[i]->picture;
        picture.pixels = places[i].pixels;
        picture.x = places[i].x, picture.y = places[i].y;
        if (!base::has(all, picture.pixels)) all.push_back(picture.pixels);
    }
    return all;
}

}  // namespace

std::vector<std::string> shareAmong(std::vector<std::string> packed) {
    if (packed.size() < manyScreens) return packed;
    std::vector<std::unique_ptr<OpenScreen>> screens(packed.size());
    sideBySide(packed.size(), [&](std::size_t i) { screens[i] = std::make_unique<OpenScreen>(packed[i]); });

    // A set of screens, so a picture that one screen shows three times counts once. Small pictures
    // don't get in and so are never shared.
    std::map<std::string, std::set<const OpenScreen*>> users;
    for (const auto& screen : screens)
        for (const Part& part : screen->parts)
            if (part.raster.pixels->width() * part.raster.pixels->height() >= smallest) users[part.mark].insert(screen.get());
    const auto isShared = [&](const Part& part) {
        const auto found = users.find(part.mark);
        return found != users.end() && found->second.size() >= manyScreens;
    };
    std::vector<Part*> shared;
    // Every copy in every screen is collected, as each has its own picture to redirect.
    for (const auto& screen : screens)
        for (Part& part : screen->parts)
            if (isShared(part)) shared.push_back(&part);
    if (shared.empty()) return packed;
    const stage::Atlases atlases = moveTogether(shared);

    sideBySide(packed.size(), [&](std::size_t i) {
        std::vector<Part*> own;
        for (Part& part : screens[i]->parts)
            if (!isShared(part)) own.push_back(&part);
        // Nothing of this screen has moved, so its packed form stays as it came.
        if (own.size() == screens[i]->parts.size()) return;
        // The pictures that remain are packed anew, so that the screen no longer refers to its old
        // atlases, which hold the shared ones too.
        moveTogether(own);
        packed[i] = stage::packScreen(screens[i]->symbols, atlases);
    });
    // Comes last, so the screens keep their positions in the list.
    packed.push_back(stage::packShared(atlases));
    return packed;
}

}  // namespace art
