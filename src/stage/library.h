#pragma once
#include <functional>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "base/ordered_map.h"
#include "stage/clip.h"
#include "stage/symbol.h"

namespace stage {

// Tells the file and what is wrong with it.
struct ArtError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

using Atlases = std::vector<std::shared_ptr<Pixels>>;

// A compiled art library: symbols by linkage name, and the pictures they are cut from. Data only. Every length and offset is
// checked, so that a damaged file gives an ArtError and nothing else.
//
// The symbols of one screen share their atlases. Each is unpacked when something of it is first drawn, so that popups that nobody
// opens cost no memory. Pictures that many screens show lie in atlases that all of them share.
class Library {
public:
    // Atlases that don't lie in the file of the library: how to make one, by its number.
    using Atlas = std::function<std::shared_ptr<Pixels>(int number, int width, int height)>;
    static std::shared_ptr<const Library> read(std::string bytes, std::string_view fileName, const Atlas& apart = {});

    std::shared_ptr<const Symbol> find(std::string_view linkageName) const;  // null when there is none
    std::shared_ptr<Clip> instance(std::string_view linkageName) const;      // a new one; null when there is none
    bool has(std::string_view linkageName) const { return places_.find(linkageName) != nullptr; }
    std::vector<std::string> names() const;
    Atlases atlasesOf(std::string_view linkageName) const;  // all that its screen may show
    Atlases atlases() const;                                // but for the shared ones, which are needed all the time

private:
    struct Screen {
        std::string_view packed{};
        Atlases atlases{};
        std::vector<std::shared_ptr<const Symbol>> symbols{};  // once somebody has asked for one
    };
    struct Place {
        std::size_t screen = 0, symbol = 0;
    };
    std::shared_ptr<const std::string> file_;
    std::string fileName_;
    mutable std::vector<Screen> screens_;
    base::OrderedMap<Place> places_;
    Atlases shared_;
};

// For the art compiler: the symbols of one screen with the atlases that their pictures lie in, but for shared ones; these, as a
// screen of their own; and a library made of such screens.
std::string packScreen(const std::vector<std::shared_ptr<const Symbol>>& symbols, const Atlases& shared = {});
std::string packShared(const Atlases& atlases);
std::string packLibrary(const std::vector<std::string>& screens);

// The same library without its atlases, which get files of their own.
struct CutLibrary {
    std::string bytes;
    Atlases atlases;
};
CutLibrary cutLibrary(std::string library);

// A PNG, JPEG or WebP file as picture data. Throws ArtError.
std::shared_ptr<Pixels> readImage(std::string_view bytes, std::string_view fileName);
Pixels::Premultiplied unpackImage(std::string_view bytes, int width, int height);  // of such a file, which has this size

}  // namespace stage
