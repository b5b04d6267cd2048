#include "rendering.h"

#include <cairo.h>
#include <fmt/format.h>
#include <librsvg/rsvg.h>
#include <zlib.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <mutex>
#include <sstream>

#include "base/encoding.h"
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
    stage::Pixels::Premultiplied pixels;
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
        const RsvgRectangle anywhere{0, 0, 1, 1};  // the smaller, the faster
        RsvgRectangle ink{}, logical{};            // pictures inside count only for the latter
        if (!rsvg_handle_get_geometry_for_layer(static_cast<RsvgHandle*>(handle_.get()), ("#" + id).c_str(), &anywhere, &ink, &logical,
                                                nullptr))
            continue;
        const stage::Rect extent =
            stage::Rect{ink.x, ink.y, ink.width, ink.height}.united({logical.x, logical.y, logical.width, logical.height});
        if (extent.empty()) continue;
        const int reach = hasFilter(group) ? filterReach : 2;
        const int left = static_cast<int>(std::floor(extent.x)) - reach, top = static_cast<int>(std::floor(extent.y)) - reach;
        const Box box{left, top, static_cast<int>(std::ceil(extent.right())) + reach - left,
                      static_cast<int>(std::ceil(extent.bottom())) + reach - top};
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

namespace {

struct IconPicture {
    Raster raster;
    std::string address;
};

// The same icon often shows several times in one size, also in several drawings.
const IconPicture& iconPicture(const std::string& drawing) {
    static std::mutex mutex;
    static std::map<std::string, std::unique_ptr<IconPicture>> pictures;
    {
        const std::lock_guard lock(mutex);
        if (const auto found = pictures.find(drawing); found != pictures.end()) return *found->second;
    }
    pugi::xml_document document;
    document.load_string(drawing.c_str());
    const pugi::xml_node group = document.document_element().child("g");
    auto picture = std::make_unique<IconPicture>();
    picture->raster = Renderer(document, {group}).draw(group);
    if (picture->raster.pixels) picture->address = "data:image/png;base64," + base::base64Encode(png(*picture->raster.pixels));
    const std::lock_guard lock(mutex);
    return *pictures.emplace(drawing, std::move(picture)).first->second;
}

double scaleOf(pugi::xml_node node) {
    double scale = 1;
    for (; node.type() == pugi::node_element; node = node.parent()) scale *= std::abs(matrixOf(node).determinant());
    return std::sqrt(scale);
}

void drawIcon(const pugi::xml_document& source, pugi::xml_node group) {
    pugi::xml_node use = group.child("use");
    const double scale = 2 * scaleOf(group);
    pugi::xml_document small;
    pugi::xml_node root = small.append_child("svg");
    root.append_attribute("xmlns") = "http://www.w3.org/2000/svg";
    const auto named = [](const std::string& reference) {  // "#ink" and "url(#ink)"
        const std::size_t from = reference.find('#') + 1;
        return from == 0 ? std::string() : reference.substr(from, reference.find(')') - from);
    };
    const std::string filter = group.attribute("filter").value();
    const std::string wanted[] = {named(use.attribute("href").value()), named(use.attribute("filter").value()), named(filter)};
    pugi::xml_node definitions = root.append_child("defs");
    for (const pugi::xml_node& all : source.document_element().children("defs"))
        for (const std::string& id : wanted)
            if (const pugi::xml_node definition = all.find_child_by_attribute("id", id.c_str())) definitions.append_copy(definition);
    pugi::xml_node whole = root.append_child("g");
    whole.append_attribute("id") = "icon";
    whole.append_attribute("transform") = fmt::format("scale({})", number(scale)).c_str();
    pugi::xml_node copy = whole.append_child("g");
    if (!filter.empty()) copy.append_attribute("filter") = filter.c_str();
    copy.append_copy(use);
    std::ostringstream text;
    small.save(text, "", pugi::format_raw);

    const std::string drawing = text.str();
    const IconPicture& picture = iconPicture(drawing);
    group.remove_attribute("filter");
    group.remove_child(use);
    if (!picture.raster.pixels) return;
    pugi::xml_node image = group.append_child("image");
    image.append_attribute("x") = picture.raster.x / scale;
    image.append_attribute("y") = picture.raster.y / scale;
    image.append_attribute("width") = picture.raster.pixels->width() / scale;
    image.append_attribute("height") = picture.raster.pixels->height() / scale;
    image.append_attribute("href") = picture.address.c_str();
}

void findIcons(pugi::xml_node node, std::vector<pugi::xml_node>& icons) {
    for (pugi::xml_node child : node.children()) {
        if (isElement(child, "use") && std::string_view(child.attribute("href").value()).starts_with("#icon-"))
            icons.push_back(node);
        else if (!isElement(child, "defs"))
            findIcons(child, icons);
    }
}

}  // namespace

void drawIcons(pugi::xml_document& document) {
    std::vector<pugi::xml_node> icons;
    findIcons(document.document_element(), icons);
    for (const pugi::xml_node& icon : icons) drawIcon(document, icon);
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
