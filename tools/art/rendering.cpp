#include "rendering.h"

#include <cairo.h>
#include <fmt/format.h>
#include <librsvg/rsvg.h>
#include <zlib.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <sstream>

#include "drawing.h"
#include "files.h"

namespace art {
namespace {

constexpr int filterReach = 72;  // soft edges spread so far beyond their shape
constexpr int largestSide = 4096;

struct SurfaceCloser {
    void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
    void operator()(cairo_t* context) const { cairo_destroy(context); }
};
using Surface = std::unique_ptr<cairo_surface_t, SurfaceCloser>;
using Context = std::unique_ptr<cairo_t, SurfaceCloser>;

// Cairo keeps blue first, the game red.
constexpr std::uint32_t swapRedAndBlue(std::uint32_t pixel) { return (pixel & 0xff00ff00) | (pixel >> 16 & 0xff) | (pixel & 0xff) << 16; }

template <class T>
T big(T value) {
    if constexpr (sizeof(T) == 2)
        return static_cast<T>(__builtin_bswap16(value));
    else
        return static_cast<T>(__builtin_bswap32(value));
}

// A .woff file is a TrueType file with packed tables; the text layout of drawings reads only the latter.
std::string unpackFont(const std::string& woff) {
    const auto read = [&]<class T>(std::size_t at, T) {
        T value;
        std::memcpy(&value, woff.data() + at, sizeof value);
        return big(value);
    };
    const auto append = [](std::string& text, auto value) {
        value = big(value);
        text.append(reinterpret_cast<const char*>(&value), sizeof value);
    };
    const auto count = read(12, std::uint16_t());
    const int power = std::bit_width(count) - 1;
    std::string head, body;
    append(head, read(4, std::uint32_t()));
    for (const int value : {int(count), 16 << power, power, 16 * (count - (1 << power))}) append(head, static_cast<std::uint16_t>(value));
    const std::size_t start = 12 + 16u * count;
    for (std::size_t entry = 44; entry < 44 + 20u * count; entry += 20) {
        const std::uint32_t offset = read(entry + 4, std::uint32_t()), packed = read(entry + 8, std::uint32_t());
        const std::uint32_t length = read(entry + 12, std::uint32_t());
        head += woff.substr(entry, 4);
        append(head, read(entry + 16, std::uint32_t()));
        append(head, static_cast<std::uint32_t>(start + body.size()));
        append(head, length);
        std::string table(length, '\0');
        uLongf size = length;
        if (packed < length)
            uncompress(reinterpret_cast<Bytef*>(table.data()), &size, reinterpret_cast<const Bytef*>(woff.data() + offset), packed);
        else
            table = woff.substr(offset, length);
        table.resize((length + 3) / 4 * 4);
        body += table;
    }
    return head + body;
}

Raster trimmed(cairo_surface_t* surface, int left, int top) {
    cairo_surface_flush(surface);
    const int width = cairo_image_surface_get_width(surface), height = cairo_image_surface_get_height(surface);
    const auto row = [&](int y) {
        return reinterpret_cast<const std::uint32_t*>(cairo_image_surface_get_data(surface) +
                                                      std::ptrdiff_t(y) * cairo_image_surface_get_stride(surface));
    };
    const auto visible = [](std::uint32_t pixel) { return pixel >> 24 > 1; };
    int x = width, y = height, endX = 0, endY = 0;
    for (int i = 0; i < height; ++i) {
        const std::uint32_t *from = row(i), *end = from + width, *first = std::find_if(from, end, visible);
        if (first == end) continue;
        while (!visible(end[-1])) --end;
        x = std::min(x, static_cast<int>(first - from));
        endX = std::max(endX, static_cast<int>(end - from));
        y = std::min(y, i);
        endY = i + 1;
    }
    if (endX <= x) return {};
    std::vector<std::uint32_t> pixels;
    pixels.reserve(std::size_t(endX - x) * std::size_t(endY - y));
    for (int i = y; i < endY; ++i) std::transform(row(i) + x, row(i) + endX, std::back_inserter(pixels), swapRedAndBlue);
    return {std::make_shared<stage::Pixels>(endX - x, endY - y, std::move(pixels)), left + x, top + y};
}

bool hasFilter(const pugi::xml_node& group) {
    return static_cast<bool>(group.find_node([](const pugi::xml_node& node) { return static_cast<bool>(node.attribute("filter")); }));
}

std::string reason(GError* error) {
    const std::string message = error ? error->message : "for no reason it tells";
    g_clear_error(&error);
    return message;
}

std::shared_ptr<void> load(const pugi::xml_document& document) {
    std::ostringstream text;
    document.save(text, "", pugi::format_raw);
    const std::string bytes = text.str();
    GError* error = nullptr;
    GInputStream* stream = g_memory_input_stream_new_from_data(bytes.data(), static_cast<gssize>(bytes.size()), nullptr);
    RsvgHandle* handle = rsvg_handle_new_from_stream_sync(stream, nullptr, RSVG_HANDLE_FLAG_UNLIMITED, nullptr, &error);
    g_object_unref(stream);
    if (!handle) throw Mistake(fmt::format("the drawing can't be rendered: {}", reason(error)));
    return std::shared_ptr<void>(handle, [](void* object) { g_object_unref(object); });
}

}  // namespace

void useGameFonts(const std::filesystem::path& fonts, const std::filesystem::path& folder) {
    for (const char* name : {"lilita-one-latin-400-normal", "fredoka-latin-500-normal", "fredoka-latin-700-normal"})
        writeFile(folder / (std::string(name) + ".ttf"), unpackFont(readFile(fonts / (std::string(name) + ".woff"))));
    const std::filesystem::path settings = folder / "fonts.conf";
    writeFile(settings, fmt::format("<fontconfig><dir>{0}</dir><cachedir>{0}</cachedir></fontconfig>", folder.string()));
    setenv("FONTCONFIG_FILE", settings.c_str(), 1);
}

Renderer::Renderer(pugi::xml_document& document, const std::vector<pugi::xml_node>& groups) {
    pugi::xml_node root = document.document_element();
    for (const char* name : {"viewBox", "width", "height"}) root.remove_attribute(name);
    handle_ = load(document);
    // The renderer works on nothing left of the origin or above it, and each filter costs as much as the area from there. So each
    // group moves there before it is drawn.
    for (pugi::xml_node group : groups) {
        const std::string id = group.attribute("id").value();
        const RsvgRectangle anywhere{0, 0, largestSide, largestSide};
        RsvgRectangle ink{}, logical{};
        if (!rsvg_handle_get_geometry_for_layer(static_cast<RsvgHandle*>(handle_.get()), ("#" + id).c_str(), &anywhere, &ink, &logical,
                                                nullptr) ||
            !(ink.width > 0 || ink.height > 0))
            continue;
        const int reach = hasFilter(group) ? filterReach : 2;
        const int left = static_cast<int>(std::floor(ink.x)) - reach, top = static_cast<int>(std::floor(ink.y)) - reach;
        const Box box{left, top, static_cast<int>(std::ceil(ink.x + ink.width)) + reach - left,
                      static_cast<int>(std::ceil(ink.y + ink.height)) + reach - top};
        if (box.width > largestSide || box.height > largestSide)
            throw Mistake(group,
                          fmt::format("this is {} x {} units large; at most {} fit into one picture", box.width, box.height, largestSide));
        boxes_[id] = box;
        if (!group.attribute("transform")) group.append_attribute("transform");
        group.attribute("transform") = fmt::format("translate({},{}) {}", -left, -top, group.attribute("transform").value()).c_str();
    }
    handle_ = load(document);
}

Raster Renderer::draw(const pugi::xml_node& group) const {
    const auto found = boxes_.find(group.attribute("id").value());
    if (found == boxes_.end()) return {};
    const Box& box = found->second;
    const Surface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, box.width, box.height));
    const Context context(cairo_create(surface.get()));
    const RsvgRectangle area{0, 0, double(box.width), double(box.height)};
    GError* error = nullptr;
    if (!rsvg_handle_render_layer(static_cast<RsvgHandle*>(handle_.get()), context.get(), ("#" + found->first).c_str(), &area, &error))
        throw Mistake(group, fmt::format("it can't be rendered: {}", reason(error)));
    return trimmed(surface.get(), box.x, box.y);
}

std::string png(const stage::Pixels& pixels) {
    const Surface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, pixels.width(), pixels.height()));
    for (int y = 0; y < pixels.height(); ++y) {
        const std::uint32_t* from = pixels.data() + std::ptrdiff_t(y) * pixels.width();
        std::transform(from, from + pixels.width(),
                       reinterpret_cast<std::uint32_t*>(cairo_image_surface_get_data(surface.get()) +
                                                        std::ptrdiff_t(y) * cairo_image_surface_get_stride(surface.get())),
                       swapRedAndBlue);
    }
    cairo_surface_mark_dirty(surface.get());
    std::string bytes;
    const auto append = [](void* to, const unsigned char* data, unsigned length) {
        static_cast<std::string*>(to)->append(reinterpret_cast<const char*>(data), length);
        return CAIRO_STATUS_SUCCESS;
    };
    cairo_surface_write_to_png_stream(surface.get(), append, &bytes);
    return bytes;
}

}  // namespace art
