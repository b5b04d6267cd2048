#include "stage/library.h"

#include <fmt/format.h>
#include <zlib.h>

#include <bit>
#include <cstring>
#include <functional>

#include "base/encoding.h"
#include "base/has.h"

namespace stage {
namespace {

// A library: mark, version, checksum of the rest; the number of screens, and the screens. A screen is the names of its symbols, the
// symbols in a packed block, and its atlases: the size of each, and its pixels in another packed block. One without names has what all
// share.
constexpr std::string_view mark = "ZestArt\n";
constexpr std::uint32_t version = 4;
constexpr std::size_t headSize = mark.size() + 8;
constexpr std::string_view packedMark = "\x1f\x8b";

constexpr int deepest = 64;  // symbols inside symbols
constexpr int mostFrames = 100'000;
constexpr int widestAtlas = 16'384;  // pixels

static_assert(std::endian::native == std::endian::little);

// Writer and reader have the same functions, so that one description of the format serves both.
struct Writer {
    static constexpr bool reads = false;
    std::string bytes{};
    Atlases shared{}, own{};  // own ones as they are met

    void atlas(const std::shared_ptr<Pixels>& atlas) {
        const auto number = [&](const Atlases& among) {
            return static_cast<std::int32_t>(std::ranges::find(among, atlas) - among.begin());
        };
        if (base::has(shared, atlas)) return value(~number(shared));
        if (!base::has(own, atlas)) own.push_back(atlas);
        value(number(own));
    }

    template <class T>
    requires(std::is_arithmetic_v<T> || std::is_enum_v<T>) void value(const T& value) {
        bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
    }
    void text(const std::string& text) {
        value(static_cast<std::uint32_t>(text.size()));
        bytes += text;
    }
    template <class T, class Each>
    void list(const std::vector<T>& items, Each each) {
        value(static_cast<std::uint32_t>(items.size()));
        for (const T& item : items) each(const_cast<T&>(item));
    }
    void need(bool, const char*) const {}
};

struct Reader {
    static constexpr bool reads = true;
    std::string_view bytes;
    int depth = 0;
    Atlases shared{}, own{};

    void need(bool condition, const char* what) const {
        if (!condition) throw ArtError(what);
    }
    std::string_view take(std::size_t count) {
        need(count <= bytes.size(), "it is cut short");
        const std::string_view taken = bytes.substr(0, count);
        bytes.remove_prefix(count);
        return taken;
    }
    template <class T>
    requires(std::is_arithmetic_v<T> || std::is_enum_v<T>) void value(T& value) {
        const std::string_view taken = take(sizeof value);
        if constexpr (std::is_same_v<T, bool>)
            value = taken[0] != 0;
        else
            std::memcpy(&value, taken.data(), sizeof value);
        if constexpr (std::is_floating_point_v<T>) need(std::isfinite(value) && std::abs(value) < 1e9, "a number is out of range");
    }
    void text(std::string& text) {
        std::uint32_t size = 0;
        value(size);
        text = take(size);
    }
    void atlas(std::shared_ptr<Pixels>& atlas) {
        std::int32_t number = 0;
        value(number);
        const Atlases& among = number < 0 ? shared : own;
        const auto place = static_cast<std::size_t>(number < 0 ? ~number : number);
        need(place < among.size(), "it shows pictures that it doesn't have");
        atlas = among[place];
    }
    template <class T, class Each>
    void list(std::vector<T>& items, Each each) {
        std::uint32_t count = 0;
        value(count);
        need(count <= bytes.size(), "a list is longer than the file");
        for (std::uint32_t i = 0; i < count; ++i) each(items.emplace_back());
    }
};

template <class Stream, class... Values>
void values(Stream& stream, Values&... all) {
    (stream.value(all), ...);
}

template <class Stream>
void rect(Stream& stream, Rect& rect) {
    values(stream, rect.x, rect.y, rect.width, rect.height);
}

template <class Stream>
void part(Stream& stream, PicturePart& part) {
    Picture& picture = part.picture;
    values(stream, picture.x, picture.y, picture.columns, picture.rows, picture.density, part.corner.x, part.corner.y);
    stream.need(picture.x >= 0 && picture.y >= 0 && picture.columns >= 0 && picture.rows >= 0 && picture.columns <= widestAtlas &&
                    picture.rows <= widestAtlas && picture.density > 0,
                "a picture has no sound size");
    stream.atlas(picture.pixels);
    if constexpr (Stream::reads)
        stream.need(picture.x <= picture.pixels->width() - picture.columns && picture.y <= picture.pixels->height() - picture.rows,
                    "a picture lies outside the atlas");
}

template <class Stream>
void part(Stream& stream, TextPart& part) {
    stream.text(part.text);
    rect(stream, part.field);
    TextFormat& format = part.format;
    stream.text(format.font);
    values(stream, format.size, format.colour, format.bold, format.align, format.leading, format.letterSpacing, format.outline,
           format.outlineColour, part.wordWrap, part.input);
    stream.need(format.align >= Align::left && format.align <= Align::right, "a text has an unknown alignment");
}

template <class Stream>
void symbol(Stream& stream, Symbol& symbol);

template <class Stream>
void part(Stream& stream, SymbolPart& part) {
    if constexpr (Stream::reads) {
        stream.need(++stream.depth < deepest, "its symbols are nested too deeply");
        const auto read = std::make_shared<Symbol>();
        symbol(stream, *read);
        part = read;
        --stream.depth;
    } else {
        symbol(stream, const_cast<Symbol&>(*part));
    }
}

template <std::size_t kind = 0, class Stream, class Content>
void content(Stream& stream, Content& any, std::size_t wanted) {
    if constexpr (kind < std::variant_size_v<Content>) {
        if (wanted != kind) return content<kind + 1>(stream, any, wanted);
        if constexpr (Stream::reads) any.template emplace<kind>();
        part(stream, std::get<kind>(any));
    } else {
        stream.need(false, "it holds something unknown");
    }
}

template <class Stream>
void symbol(Stream& stream, Symbol& symbol) {
    stream.text(symbol.linkageName);
    values(stream, symbol.frames, symbol.framesPerSecond, symbol.plays);
    stream.need(symbol.frames >= 1 && symbol.frames <= mostFrames && symbol.framesPerSecond > 0, "a symbol has no sound timeline");
    stream.list(symbol.labels, [&](Label& label) {
        stream.text(label.name);
        stream.value(label.frame);
        stream.need(label.frame >= 1 && label.frame <= symbol.frames, "a label names a frame that doesn't exist");
    });
    stream.list(symbol.placements, [&](Placement& placement) {
        stream.text(placement.name);
        values(stream, placement.firstFrame, placement.lastFrame, placement.blendMode, placement.maskedBy);
        stream.need(placement.firstFrame >= 1 && placement.firstFrame <= placement.lastFrame && placement.lastFrame <= symbol.frames,
                    "a child shows in frames that don't exist");
        stream.need(placement.blendMode >= BlendMode::normal && placement.blendMode <= BlendMode::hardlight,
                    "a child has an unknown blend mode");
        int frame = 0;
        stream.list(placement.poses, [&](PoseKey& key) {
            values(stream, key.frame, key.pose.x, key.pose.y, key.pose.scaleX, key.pose.scaleY, key.pose.rotation, key.pose.alpha);
            stream.need(key.frame > frame && key.frame <= symbol.frames, "the poses of a child are out of order");
            frame = key.frame;
        });
        stream.need(frame > 0, "a child has no place");
        auto kind = static_cast<std::uint32_t>(placement.content.index());
        stream.value(kind);
        content(stream, placement.content, kind);
    });
    const auto count = static_cast<int>(symbol.placements.size());
    for (int i = 0; i < count; ++i) {
        const int mask = symbol.placements[static_cast<std::size_t>(i)].maskedBy;
        stream.need(mask >= -1 && mask < count && mask != i, "a child is masked by something that doesn't exist");
    }
    bool stretches = symbol.stretch.has_value();
    stream.value(stretches);
    if (stretches && !symbol.stretch) symbol.stretch.emplace();
    if (stretches) rect(stream, *symbol.stretch);
}

// Neighbours are much alike: what is stored is how each pixel differs from the one before it, which packs well.
constexpr std::uint32_t difference(std::uint32_t a, std::uint32_t b) {
    constexpr std::uint32_t pair = 0x00ff00ff;
    return (((a | ~pair) - (b & pair)) & pair) | ((((a >> 8) | ~pair) - (b >> 8 & pair)) & pair) << 8;
}
constexpr std::uint32_t sum(std::uint32_t a, std::uint32_t b) {
    constexpr std::uint32_t pair = 0x00ff00ff;
    return (((a & pair) + (b & pair)) & pair) | (((a >> 8 & pair) + (b >> 8 & pair)) & pair) << 8;
}

Pixels::Premultiplied unpackAtlas(std::string_view packed, int width, int height) {
    Pixels::Premultiplied pixels(std::size_t(width) * std::size_t(height));
    if (!base::gunzipTo(packed, pixels.data(), pixels.size() * 4)) throw ArtError("An atlas can't be unpacked.");
    std::uint32_t last = 0;
    for (std::uint32_t& pixel : pixels) last = pixel = sum(pixel, last);
    return pixels;
}

void pack(Writer& screen, const Atlases& atlases) {
    screen.list(atlases, [&](const std::shared_ptr<Pixels>& atlas) {
        int width = atlas->width(), height = atlas->height();
        values(screen, width, height);
        std::vector<std::uint32_t> differences(atlas->data(), atlas->data() + std::ptrdiff_t(width) * height);
        std::uint32_t last = 0;
        for (std::uint32_t& pixel : differences) pixel = difference(pixel, std::exchange(last, pixel));
        screen.text(base::gzip({reinterpret_cast<const char*>(differences.data()), differences.size() * 4}));
    });
}

std::vector<std::shared_ptr<const Symbol>> unpackSymbols(std::string_view packed, const Atlases& shared, const Atlases& own) {
    const std::optional<std::string> block = packed.starts_with(packedMark) ? base::gunzip(packed) : std::string(packed);
    if (!block) throw ArtError("a part of it can't be unpacked");
    Reader reader{.bytes = *block, .shared = shared, .own = own};
    std::vector<std::shared_ptr<const Symbol>> symbols;
    reader.list(symbols, [&](SymbolPart& symbol) { part(reader, symbol); });
    reader.need(reader.bytes.empty(), "there is more in it than expected");
    return symbols;
}

std::string_view block(Reader& reader) {
    std::uint32_t size = 0;
    reader.value(size);
    return reader.take(size);
}

}  // namespace

std::shared_ptr<const Library> Library::read(std::string bytes, std::string_view fileName, const Atlas& apart) {
    int number = 0;
    const auto library = std::make_shared<Library>();
    const auto file = std::make_shared<const std::string>(std::move(bytes));
    library->file_ = file;
    library->fileName_ = fileName;
    try {
        Reader reader{*file};
        reader.need(file->starts_with(mark), "this is no art library");
        reader.take(mark.size());
        std::uint32_t itsVersion = 0, checksum = 0, count = 0;
        values(reader, itsVersion, checksum);
        reader.need(itsVersion == version, "it was made for another version of the game");
        const std::string_view rest = reader.bytes;
        reader.need(checksum == crc32_z(0, reinterpret_cast<const Bytef*>(rest.data()), rest.size()), "it is damaged");
        reader.value(count);
        for (std::uint32_t i = 0; i < count; ++i) {
            std::vector<std::string> names;
            reader.list(names, [&](std::string& name) { reader.text(name); });
            Screen screen;
            screen.packed = block(reader);
            reader.list(screen.atlases, [&](std::shared_ptr<Pixels>& atlas) {
                int width = 0, height = 0;
                values(reader, width, height);
                const std::string_view packed = block(reader);
                constexpr std::size_t mostPacked = 1032;  // nothing packs better
                const bool isApart = packed.empty() && apart;
                reader.need(width > 0 && height > 0 && width <= widestAtlas && height <= widestAtlas &&
                                (isApart || std::size_t(width) * std::size_t(height) * 4 <= packed.size() * mostPacked),
                            "an atlas has no sound size");
                const auto unpack = [file, packed, width, height] { return unpackAtlas(packed, width, height); };
                atlas = isApart ? apart(number, width, height) : std::make_shared<Pixels>(width, height, unpack);
                ++number;
            });
            if (names.empty()) {
                library->shared_ = std::move(screen.atlases);
                continue;
            }
            for (std::size_t symbol = 0; symbol < names.size(); ++symbol)
                library->places_[names[symbol]] = {library->screens_.size(), symbol};
            library->screens_.push_back(std::move(screen));
        }
        reader.need(reader.bytes.empty(), "there is more in it than expected");
    } catch (const ArtError& error) {
        throw ArtError(fmt::format("The art library {} can't be read: {}.", fileName, error.what()));
    }
    return library;
}

std::shared_ptr<const Symbol> Library::find(std::string_view linkageName) const {
    const Place* const place = places_.find(linkageName);
    if (!place) return nullptr;
    Screen& screen = screens_[place->screen];
    if (screen.symbols.empty()) try {
            screen.symbols = unpackSymbols(screen.packed, shared_, screen.atlases);
        } catch (const ArtError& error) {
            throw ArtError(fmt::format("The art library {} can't be read: {}.", fileName_, error.what()));
        }
    return place->symbol < screen.symbols.size() ? screen.symbols[place->symbol] : nullptr;
}

Atlases Library::atlasesOf(std::string_view linkageName) const {
    const Place* const place = places_.find(linkageName);
    if (!place) return {};
    Atlases all = shared_;
    all.insert(all.end(), screens_[place->screen].atlases.begin(), screens_[place->screen].atlases.end());
    return all;
}

Atlases Library::atlases() const {
    Atlases all;
    for (const Screen& screen : screens_) all.insert(all.end(), screen.atlases.begin(), screen.atlases.end());
    return all;
}

std::shared_ptr<Clip> Library::instance(std::string_view linkageName) const {
    const std::shared_ptr<const Symbol> symbol = find(linkageName);
    return symbol ? Clip::make(symbol) : nullptr;
}

std::vector<std::string> Library::names() const {
    std::vector<std::string> names;
    for (const auto& [name, place] : places_) names.push_back(name);
    return names;
}

std::string packScreen(const std::vector<std::shared_ptr<const Symbol>>& symbols, const Atlases& shared) {
    Writer screen, block{.shared = shared};
    screen.list(symbols, [&](const SymbolPart& symbol) { screen.text(symbol->linkageName); });
    block.list(symbols, [&](SymbolPart& symbol) { part(block, symbol); });
    screen.text(base::gzip(block.bytes));
    pack(screen, block.own);
    return std::move(screen.bytes);
}

std::string packShared(const Atlases& atlases) {
    Writer screen;
    screen.value(std::uint32_t(0));  // names
    screen.text("");
    pack(screen, atlases);
    return std::move(screen.bytes);
}

std::string packLibrary(const std::vector<std::string>& screens) {
    Writer rest;
    rest.value(static_cast<std::uint32_t>(screens.size()));
    for (const std::string& screen : screens) rest.bytes += screen;
    Writer library;
    library.bytes = mark;
    library.value(version);
    library.value(static_cast<std::uint32_t>(crc32_z(0, reinterpret_cast<const Bytef*>(rest.bytes.data()), rest.bytes.size())));
    return library.bytes + rest.bytes;
}

CutLibrary cutLibrary(std::string library) {
    const auto file = std::make_shared<const std::string>(std::move(library));
    CutLibrary cut;
    Reader reader{std::string_view(*file).substr(headSize)};
    std::vector<std::string> screens;
    reader.list(screens, [&](std::string& screen) {
        const char* const begin = reader.bytes.data();
        std::vector<std::string> names;
        reader.list(names, [&](std::string& name) { reader.text(name); });
        Writer rest{std::string(begin, reader.bytes.data())};
        rest.text(base::gunzip(block(reader)).value_or(""));  // screens are much alike: they pack better together
        std::uint32_t count = 0;
        reader.value(count);
        rest.value(count);
        for (; count > 0; --count) {
            int width = 0, height = 0;
            values(reader, width, height);
            const auto unpack = [file, packed = block(reader), width, height] { return unpackAtlas(packed, width, height); };
            cut.atlases.push_back(std::make_shared<Pixels>(width, height, unpack));
            values(rest, width, height);
            rest.text("");
        }
        screen = std::move(rest.bytes);
    });
    cut.bytes = packLibrary(screens);
    return cut;
}

}  // namespace stage
