#include "drawing.h"

#include <fmt/format.h>
#include <simdjson.h>

#include <cmath>
#include <regex>
#include <set>

#include "base/encoding.h"
#include "base/value.h"

namespace art {
namespace {

constexpr double centreWidth = 14;  // so far from a centre line still counts as being on it
constexpr double iconSize = 32;

std::string describe(const pugi::xml_node& element) {
    std::string path;
    for (pugi::xml_node node = element; node && node.parent(); node = node.parent()) {
        std::string tag = fmt::format("<{}", node.name());
        for (const char* key : {"id", "data-name", "href"})
            if (node.attribute(key)) tag += fmt::format(" {}=\"{}\"", key, node.attribute(key).value());
        if (node == element || node.attribute("id") || node.attribute("data-name")) path = tag + ">" + (path.empty() ? "" : " " + path);
    }
    return path;
}

bool isNumberStart(std::string_view text, std::size_t at) {
    const char c = text[at];
    return std::isdigit(static_cast<unsigned char>(c)) || ((c == '-' || c == '+' || c == '.') && at + 1 < text.size() &&
                                                           (std::isdigit(static_cast<unsigned char>(text[at + 1])) || text[at + 1] == '.'));
}

// Hue 0 to 360, lightness and strength 0 to 1.
struct Hue {
    double hue = 0, light = 0, strength = 0;
};
using Rgb = std::array<double, 3>;

Hue toHue(const Rgb& c) {
    const double high = std::max({c[0], c[1], c[2]}), low = std::min({c[0], c[1], c[2]}), range = high - low;
    Hue result{0, (high + low) / 2, 0};
    if (range <= 0) return result;
    result.strength = range / (1 - std::abs(2 * result.light - 1));
    const double sixth = high == c[0] ? (c[1] - c[2]) / range : high == c[1] ? 2 + (c[2] - c[0]) / range : 4 + (c[0] - c[1]) / range;
    result.hue = std::fmod(60 * sixth + 360, 360);
    return result;
}

Rgb toRgb(const Hue& colour) {
    const double reach = colour.strength * std::min(colour.light, 1 - colour.light);
    const auto part = [&](double n) {
        const double k = std::fmod(n + colour.hue / 30, 12);
        return colour.light - reach * std::clamp(std::min(k - 3, 9 - k), -1.0, 1.0);
    };
    return {part(0), part(8), part(4)};
}

// Shifts the colours near one hue to another and leaves skin, hair and the rest alone.
std::string dyed(const std::string& body, double from, double to) {
    const auto shift = [&](const Rgb& colour) {
        Hue hue = toHue(colour);
        if (hue.strength <= .12 || std::abs(std::fmod(hue.hue - from + 540, 360) - 180) >= 32) return colour;
        hue.hue = std::fmod(hue.hue + to - from + 720, 360);
        return toRgb(hue);
    };
    // A colour is written as #rgb, as #rrggbb, or as the last column of a colour matrix.
    static const std::regex colours("#([0-9a-fA-F]{6}|[0-9a-fA-F]{3})\\b|0 0 0 0 ([0-9.]+) 0 0 0 0 ([0-9.]+) 0 0 0 0 ([0-9.]+) 0 0 0");
    std::string result;
    auto last = body.begin();
    for (std::sregex_iterator it(body.begin(), body.end(), colours), end; it != end; ++it) {
        const std::smatch& match = *it;
        result.append(last, match[0].first);
        last = match[0].second;
        if (match[1].matched) {
            const std::string digits = match[1];
            Rgb colour;
            for (std::size_t i = 0; i < 3; ++i)
                colour[i] = std::stoi(digits.size() == 6 ? digits.substr(2 * i, 2) : std::string(2, digits[i]), nullptr, 16) / 255.0;
            colour = shift(colour);
            result += '#';
            for (const double part : colour) result += fmt::format("{:02x}", std::lround(part * 255));
        } else {
            const Rgb colour = shift({std::stod(match[2]), std::stod(match[3]), std::stod(match[4])});
            result += fmt::format("0 0 0 0 {:.3f} 0 0 0 0 {:.3f} 0 0 0 0 {:.3f} 0 0 0", colour[0], colour[1], colour[2]);
        }
    }
    return result.append(last, body.end());
}

void replaceAll(std::string& text, std::string_view what, std::string_view with) {
    for (std::size_t at = 0; (at = text.find(what, at)) != std::string::npos; at += with.size()) text.replace(at, what.size(), with);
}

// What a <use> says about itself; every other data- attribute fills a child of the part.
const std::set<std::string_view> ownData{"data-name", "data-frames", "data-frame",    "data-poses", "data-plays",   "data-mask", "data-dye",
                                         "data-size", "data-box",    "data-smallest", "data-input", "data-stretch", "data-sheet"};

Kit::Parts partsOf(const pugi::xml_document& document) {
    Kit::Parts parts;
    for (const pugi::xml_node& definitions : document.document_element().children("defs"))
        for (const pugi::xml_node& part : definitions.children("g")) parts[part.attribute("id").value()] = part;
    return parts;
}

class Expansion {
public:
    Expansion(pugi::xml_document& document, const Kit& kit, const Icons& icons) : kit_(kit), icons_(icons) {
        definitions_ = document.document_element().append_child("defs");
    }

    // "#name" means a part of `home`, the file that this was written in.
    void parts(pugi::xml_node parent, const Kit::Parts& home) {
        for (pugi::xml_node child = parent.first_child(); child;) {
            const pugi::xml_node next = child.next_sibling();
            if (isElement(child, "use"))
                usePart(child, home);
            else if (child.type() == pugi::node_element)
                parts(child, home);
            child = next;
        }
    }

    void icons(pugi::xml_node parent) {
        for (pugi::xml_node child = parent.first_child(); child;) {
            const pugi::xml_node next = child.next_sibling();
            if (isElement(child, "use") && std::string_view(child.attribute("href").value()).starts_with("icon:"))
                placeIcon(child);
            else
                icons(child);
            child = next;
        }
    }

private:
    void usePart(const pugi::xml_node& use, const Kit::Parts& home) {
        const std::string_view target = use.attribute("href").value();
        const std::size_t hash = target.find('#');
        if (hash == target.npos) return;  // an icon
        const std::string_view name = target.substr(hash + 1);
        if (hash == 0) {
            if (const auto part = home.find(name); part != home.end()) place(use, part->second, home);
            return;  // else a shape
        }
        const auto file = kit_.files.find(target.substr(0, hash));
        if (file == kit_.files.end()) throw Mistake(use, "there is no such file beside the kit");
        const auto part = file->second.parts.find(name);
        if (part == file->second.parts.end()) throw Mistake(use, "that file has no part of this name in its <defs>");
        place(use, part->second, file->second.parts);
    }

    void place(pugi::xml_node use, const pugi::xml_node& original, const Kit::Parts& home) {
        pugi::xml_node part = use.parent().insert_copy_before(original, use);
        part.remove_attribute("id");
        std::set<std::string_view> open;  // what the use has to say about the inside
        for (const pugi::xml_attribute& attribute : use.attributes())
            if (std::string_view(attribute.name()).starts_with("data-") && !ownData.count(attribute.name())) open.insert(attribute.name());
        fillSlots(part, use, open);
        if (const pugi::xml_attribute dye = use.attribute("data-dye")) dyeIcons(part, dye);
        parts(part, home);
        if (part.attribute("data-smallest"))  // stretches as one
            for (pugi::xml_node child : part.children()) drop(child, "data-smallest");

        const std::vector<double> size = numbers(part.attribute("data-size").value());
        const double width = use.attribute("width").as_double(), height = use.attribute("height").as_double();
        if ((width > 0 || height > 0) && size.size() != 2) throw Mistake(use, "this part has no data-size, so it can't change its size");
        if (height > 0) grow(part, width - size[0], height - size[1]);
        fillTexts(part, use, open);
        if (!open.empty()) throw Mistake(use, fmt::format("the part has no text and no slot for \"{}\"", *open.begin()));
        if (use.attribute("font-size")) drop(part, "font-size");

        std::string place;
        if (use.attribute("x") || use.attribute("y"))
            place = fmt::format("translate({},{})", number(use.attribute("x").as_double()), number(use.attribute("y").as_double()));
        if (width > 0 && !(height > 0)) place += fmt::format(" scale({})", number(width / size[0]));
        if (use.attribute("transform")) place += fmt::format(" {}", use.attribute("transform").value());
        static const std::set<std::string_view> taken{"href", "x", "y", "width", "height", "transform", "data-size", "data-dye"};
        pugi::xml_node holder = part;
        if (!place.empty() && part.attribute("transform")) {
            holder = use.parent().insert_child_before("g", use);
            holder.append_move(part);
        }
        if (!place.empty()) holder.append_attribute("transform") = place.c_str();
        for (const pugi::xml_attribute& attribute : use.attributes()) {
            const std::string_view name = attribute.name();
            if (taken.count(name) || (name.starts_with("data-") && !ownData.count(name))) continue;
            holder.remove_attribute(attribute.name());
            holder.append_attribute(attribute.name()) = attribute.value();
        }
        use.parent().remove_child(use);
    }

    // data-sign="check" chooses what stands in each slot "sign": a part, here "sign_check", or an icon.
    static void fillSlots(pugi::xml_node node, const pugi::xml_node& use, std::set<std::string_view>& open) {
        for (pugi::xml_node child : node.children()) {
            const std::string key = fmt::format("data-{}", child.attribute("data-slot").value());
            if (const pugi::xml_attribute choice = use.attribute(key.c_str()); choice && child.attribute("data-slot")) {
                const std::string old = child.attribute("href").value();
                const std::string kind = old.starts_with("#") ? old.substr(0, old.find('_') + 1) : "icon:";
                child.attribute("href") = (kind + choice.value()).c_str();
                open.erase(choice.name());
            }
            child.remove_attribute("data-slot");
            fillSlots(child, use, open);
        }
    }

    static void dyeIcons(pugi::xml_node node, const pugi::xml_attribute& dye) {
        for (pugi::xml_node child : node.children()) {
            if (isElement(child, "use") && !child.attribute("data-dye")) child.append_copy(dye);
            dyeIcons(child, dye);
        }
    }

    // data-label="Play" writes into the text "label" or "txt_label".
    static void fillTexts(pugi::xml_node node, const pugi::xml_node& use, std::set<std::string_view>& open) {
        for (pugi::xml_node child : node.children()) {
            std::string_view name = child.attribute("data-name").value();
            if (name.starts_with("txt_")) name.remove_prefix(4);
            const std::string key = fmt::format("data-{}", name);
            if (const pugi::xml_attribute words = use.attribute(key.c_str()); words && isElement(child, "text")) {
                child.text() = words.value();
                open.erase(words.name());
            }
            fillTexts(child, use, open);
        }
    }

    static void drop(pugi::xml_node node, const char* attribute) {
        node.remove_attribute(attribute);
        for (pugi::xml_node child : node.children()) drop(child, attribute);
    }

    void placeIcon(pugi::xml_node use) {
        const std::string name = std::string(use.attribute("href").value()).substr(5);
        const std::string dye = use.attribute("data-dye").value();
        std::string key = "icon-" + name;
        for (const double hue : numbers(dye)) key += "-" + number(hue);
        if (drawn_.insert(key).second) {
            std::string body = icons_.body(name);
            if (body.empty()) throw Mistake(use, fmt::format("there is no icon of this name; similar ones are {}", icons_.similar(name)));
            // The inner shadows harden the edge to 127 times its alpha, which shows as steps. Plain alpha is smooth.
            replaceAll(body, " 127 0\"", " 1 0\"");
            const std::vector<double> hues = numbers(dye);
            if (hues.size() == 2) body = dyed(body, hues[0], hues[1]);
            for (const char* reference : {" id=\"", "url(#", "href=\"#"}) replaceAll(body, reference, reference + key + "-");
            pugi::xml_node group = definitions_.append_child("g");
            group.append_attribute("id") = key.c_str();
            group.append_buffer(body.data(), body.size());
        }
        const double size = use.attribute("width").as_double();
        if (!(size > 0)) throw Mistake(use, "an icon needs a width");
        pugi::xml_node group = use.parent().insert_child_before("g", use);
        static const std::set<std::string_view> taken{"href", "x", "y", "width", "height", "data-dye"};
        for (const pugi::xml_attribute& attribute : use.attributes())
            if (!taken.count(attribute.name())) group.append_copy(attribute);
        pugi::xml_node copy = group.append_child("use");
        copy.append_attribute("href") = ("#" + key).c_str();
        copy.append_attribute("filter") = "url(#icon_light)";  // falls on them as on our own drawings
        copy.append_attribute("transform") = fmt::format("translate({},{}) scale({})", number(use.attribute("x").as_double() - size / 2),
                                                         number(use.attribute("y").as_double() - size / 2), number(size / iconSize))
                                                 .c_str();
        use.parent().remove_child(use);
    }

    const Kit& kit_;
    const Icons& icons_;
    pugi::xml_node definitions_;
    std::set<std::string> drawn_;
};

void load(pugi::xml_document& document, const std::filesystem::path& file) {
    const pugi::xml_parse_result result = document.load_file(file.c_str());
    if (!result) throw Mistake(fmt::format("this is no valid XML: {} at byte {}", result.description(), result.offset));
    if (!isElement(document.document_element(), "svg")) throw Mistake("this is no SVG drawing");
}

void collectReferences(const pugi::xml_node& node, std::set<std::string>& ids) {
    for (const pugi::xml_attribute& attribute : node.attributes()) {
        const std::string_view value = attribute.value();
        for (std::size_t at = 0; (at = value.find('#', at)) != value.npos; ++at) {
            const std::size_t end = std::min(value.find_first_of(")'\"", at), value.size());
            ids.emplace(value.substr(at + 1, end - at - 1));
        }
    }
    for (const pugi::xml_node& child : node.children()) collectReferences(child, ids);
}

// Definitions that nobody asks for would make a drawing look changed when they change.
void dropUnused(pugi::xml_node root) {
    std::set<std::string> used;
    for (const pugi::xml_node& child : root.children())
        if (!isElement(child, "defs")) collectReferences(child, used);
    const std::string styles = [&] {
        std::string text;
        for (const pugi::xml_node& style : root.children("style")) text += style.text().get();
        return text;
    }();
    std::vector<pugi::xml_node> open;
    for (const pugi::xml_node& definitions : root.children("defs"))
        for (const pugi::xml_node& definition : definitions.children()) open.push_back(definition);
    for (bool found = true; found;) {
        found = false;
        for (pugi::xml_node& definition : open) {
            const std::string id = definition.attribute("id").value();
            if (!definition || (!used.count(id) && styles.find("#" + id + ")") == styles.npos)) continue;
            collectReferences(definition, used);
            definition = {};
            found = true;
        }
    }
    for (pugi::xml_node& definition : open)
        if (definition) definition.parent().remove_child(definition);
}

}  // namespace

Mistake::Mistake(const pugi::xml_node& element, const std::string& advice)
    : std::runtime_error(fmt::format("{}: {}.", describe(element), advice)) {}

bool isElement(const pugi::xml_node& node, std::string_view name) { return node.type() == pugi::node_element && node.name() == name; }

std::vector<double> numbers(std::string_view text) {
    std::vector<double> result;
    for (std::size_t at = 0; at < text.size();) {
        if (!isNumberStart(text, at)) {
            ++at;
            continue;
        }
        std::size_t used = 0;
        result.push_back(std::stod(std::string(text.substr(at, 40)), &used));
        at += std::max<std::size_t>(used, 1);
    }
    return result;
}

std::string number(double value) { return fmt::format("{:g}", std::round(value * 1e4) / 1e4); }

stage::Matrix matrixOf(const pugi::xml_node& element) {
    using stage::Matrix;
    Matrix result;
    const std::string_view text = element.attribute("transform").value();
    for (std::size_t at = 0, open; (open = text.find('(', at)) != text.npos;) {
        const std::size_t close = std::min(text.find(')', open), text.size());
        std::string_view kind = text.substr(at, open - at);
        kind.remove_prefix(std::min(kind.find_first_not_of(" ,\n"), kind.size()));
        std::vector<double> values = numbers(text.substr(open + 1, close - open - 1));
        const std::size_t count = values.size();
        values.resize(6);
        if (kind == "translate")
            result = result * Matrix::translation(values[0], values[1]);
        else if (kind == "scale")
            result = result * Matrix::scaling(values[0], count > 1 ? values[1] : values[0]);
        else if (kind == "rotate") {
            const double angle = values[0] * M_PI / 180;
            result = result * Matrix::translation(values[1], values[2]) *
                     Matrix{std::cos(angle), std::sin(angle), -std::sin(angle), std::cos(angle)} *
                     Matrix::translation(-values[1], -values[2]);
        } else if (kind == "matrix" && count == 6)
            result = result * Matrix{values[0], values[1], values[2], values[3], values[4], values[5]};
        else
            throw Mistake(element, "its transform can only translate, scale, rotate or hold a matrix");
        at = close + 1;
    }
    return result;
}

void grow(pugi::xml_node element, double moreWidth, double moreHeight) {
    const auto moved = [](double value, double more) { return value + more / 2 * ((value > centreWidth) - (value < -centreWidth)); };
    const auto stretch = [&](const char* start, const char* length, double more) {
        if (!element.attribute(length)) return;
        const double first = element.attribute(start).as_double(), size = element.attribute(length).as_double();
        if (!element.attribute(start)) element.append_attribute(start);
        element.attribute(start) = number(moved(first, more)).c_str();
        element.attribute(length) = number(moved(first + size, more) - moved(first, more)).c_str();
    };
    const std::vector<double> size = numbers(element.attribute("data-size").value());
    if (size.size() == 2) element.attribute("data-size") = (number(size[0] + moreWidth) + " " + number(size[1] + moreHeight)).c_str();

    if (isElement(element, "rect")) {
        stretch("x", "width", moreWidth);
        stretch("y", "height", moreHeight);
    } else if (isElement(element, "path")) {
        const std::string old = element.attribute("d").value();
        static const std::regex point("(-?[0-9.]+),(-?[0-9.]+)");
        std::string changed;
        auto last = old.begin();
        for (std::sregex_iterator it(old.begin(), old.end(), point), end; it != end; ++it) {
            changed.append(last, (*it)[0].first);
            changed += number(moved(std::stod((*it)[1]), moreWidth)) + "," + number(moved(std::stod((*it)[2]), moreHeight));
            last = (*it)[0].second;
        }
        element.attribute("d") = changed.append(last, old.end()).c_str();
    } else if (element.attribute("transform")) {
        const std::string old = element.attribute("transform").value();
        if (!old.starts_with("translate(")) return;
        const std::size_t close = old.find(')');
        std::vector<double> place = numbers(old.substr(0, close));
        place.resize(2);
        element.attribute("transform") =
            fmt::format("translate({},{}", number(moved(place[0], moreWidth)), number(moved(place[1], moreHeight)))
                .append(old, close)
                .c_str();
    } else {
        for (const auto& [name, more] : {std::pair("x", moreWidth), {"cx", moreWidth}, {"y", moreHeight}, {"cy", moreHeight}})
            if (pugi::xml_attribute attribute = element.attribute(name)) attribute = number(moved(attribute.as_double(), more)).c_str();
        if (pugi::xml_attribute box = element.attribute("data-box")) {
            std::vector<double> sides = numbers(box.value());
            std::string grown = number(sides.at(0) + moreWidth);
            if (sides.size() > 1) grown += " " + number(sides[1] + moreHeight);
            box = grown.c_str();
        }
        for (pugi::xml_node child : element.children())
            if (child.type() == pugi::node_element) grow(child, moreWidth, moreHeight);
    }
}

// ---- icons

struct Icons::Index {
    simdjson::padded_string text;
    std::map<std::string_view, std::string_view> bodies;  // as they stand in the file
};

Icons::Icons(const std::filesystem::path& file) : index_(std::make_unique<Index>()) {
    if (simdjson::padded_string::load(file.string()).get(index_->text) != simdjson::SUCCESS)
        throw Mistake(fmt::format("{} is missing: run \"npm ci\"", file.string()));
    // The file has one line for each body, right below its name.
    const std::string_view text = index_->text;
    constexpr std::string_view mark = "\n\t\t\t\"body\": ";
    for (std::size_t at = 0; (at = text.find(mark, at)) != text.npos;) {
        const std::size_t nameEnd = text.rfind('"', at), nameStart = text.rfind('"', nameEnd - 1) + 1;
        const std::size_t start = at + mark.size(), end = text.find('\n', start);
        const std::size_t bodyEnd = text.rfind('"', end) + 1;
        index_->bodies[text.substr(nameStart, nameEnd - nameStart)] = text.substr(start, bodyEnd - start);
        at = end;
    }
}

Icons::~Icons() = default;

std::string Icons::body(std::string_view name) const {
    const auto found = index_->bodies.find(name);
    return found == index_->bodies.end() ? std::string() : base::parseJson(found->second).text();
}

std::string Icons::similar(std::string_view name) const {
    constexpr std::size_t enough = 300;
    std::string result;
    for (std::size_t from = 0; from < name.size();) {
        const std::size_t end = std::min(name.find('-', from), name.size());
        for (const auto& [other, body] : index_->bodies)
            if (result.size() < enough && other.find(name.substr(from, end - from)) != other.npos)
                result.append(result.empty() ? "" : ", ").append(other);
        from = end + 1;
    }
    return result.empty() ? "none" : result;
}

// ---- drawings

Kit::Kit(const std::filesystem::path& folder) {
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
        if (entry.path().extension() != ".svg") continue;
        File& file = files[entry.path().filename()];
        load(file.document, entry.path());
        file.parts = partsOf(file.document);
    }
}

std::unique_ptr<pugi::xml_document> expand(const std::filesystem::path& path, const Kit& kit, const Icons& icons) {
    auto document = std::make_unique<pugi::xml_document>();
    load(*document, path);
    pugi::xml_node root = document->document_element();
    Expansion expansion(*document, kit, icons);
    const Kit::Parts ownParts = partsOf(*document);
    for (pugi::xml_node child : root.children())
        if (!isElement(child, "defs")) expansion.parts(child, ownParts);
    for (pugi::xml_node definitions : root.children("defs"))
        while (definitions.remove_child("g")) {
        }
    expansion.icons(root);
    for (const auto& [name, file] : kit.files) {
        const pugi::xml_node source = file.document.document_element();
        if (std::filesystem::path(name) == path.filename()) continue;
        for (const pugi::xml_node& style : source.children("style")) root.prepend_copy(style);
        for (const pugi::xml_node& definitions : source.children("defs"))
            for (const pugi::xml_node& definition : definitions.children())
                if (!isElement(definition, "g")) root.last_child().append_copy(definition);
    }
    dropUnused(root);
    return document;
}

}  // namespace art
