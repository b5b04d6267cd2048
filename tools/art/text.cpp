/*
 * Makes text fields of the game from <text> elements. Styles reads the rules of the drawing once
 * and then answers for one property of one element at a time, with inheritance; textPart() asks it
 * for font, colours and spacing, and computes the box from these and the measured font. Lengths
 * are read in units of the drawing and multiplied by the given scale on their way into the result.
 */
#include "text.h"

#include <fmt/format.h>

#include <sstream>

#include "drawing.h"

namespace art {
namespace {

// Text of nothing but white space gives an empty string.
std::string trimmed(std::string_view text) {
    const std::size_t from = text.find_first_not_of(" \t\r\n");
    return from == text.npos ? "" : std::string(text.substr(from, text.find_last_not_of(" \t\r\n") + 1 - from));
}

void readDeclarations(std::string_view text, std::map<std::string, std::string, std::less<>>& into) {
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t end = std::min(text.find(';', at), text.size()), colon = text.find(':', at);
        // The colon must lie before the end of this declaration: in "fill:#fff;;stroke:none" the
        // empty middle one would otherwise take the colon of stroke. A later value for the same
        // name replaces the earlier one.
        if (colon < end) into[trimmed(text.substr(at, colon - at))] = trimmed(text.substr(colon + 1, end - colon - 1));
        at = end + 1;
    }
}

std::uint32_t colourOf(const pugi::xml_node& element, const std::string& text) {
    const std::size_t digits = text.size() - 1;
    // The empty text is tested first; for it, digits has wrapped around to a huge number.
    if (text.empty() || text[0] != '#' || (digits != 3 && digits != 6))
        throw Mistake(element, fmt::format("a text field needs plain colours such as #4a1f0d, not \"{}\"", text));
    std::string full = text.substr(1);
    // Short colours double each digit: #fa0 becomes ffaa00.
    if (digits == 3) full = {full[0], full[0], full[1], full[1], full[2], full[2]};
    return static_cast<std::uint32_t>(std::stoul(full, nullptr, 16));
}

// "64", "64px" or ".17em"
double length(const std::string& text, double em) {
    // The em counts just where the text says so: ".17em" at an em of 64 is 10.88, "64px" is 64.
    // Text without a number gives 0.
    const std::vector<double> value = numbers(text);
    return value.empty() ? 0 : value[0] * (text.find("em") != text.npos ? em : 1);
}

// What the <tspan>s hold, or the text itself. A field that wraps finds its own line breaks.
std::string textOf(const pugi::xml_node& element, bool wraps) {
    std::string text;
    // "Play" and "now" become "Play now" in a field that wraps, else two lines. The element's own
    // text is used when no <tspan> gives any.
    for (const pugi::xml_node& line : element.children("tspan"))
        text += (text.empty() ? "" : wraps ? " " : "\n") + trimmed(line.text().get());
    return text.empty() ? trimmed(element.text().get()) : text;
}

}  // namespace

Styles::Styles(const pugi::xml_document& document) {
    for (const pugi::xml_node& style : document.document_element().children("style")) {
        const std::string text = style.text().get();
        // Each selector of a list such as "text, .title" gets all declarations of its block. A
        // selector that appears again adds to its earlier rules, and the later value wins.
        for (std::size_t at = 0, open; (open = text.find('{', at)) != text.npos;) {
            const std::size_t close = std::min(text.find('}', open), text.size());
            std::istringstream selectors(text.substr(at, open - at));
            for (std::string selector; std::getline(selectors, selector, ',');)
                readDeclarations(std::string_view(text).substr(open + 1, close - open - 1), rules_[trimmed(selector)]);
            at = close + 1;
        }
    }
}

// Goes from the element outwards, and the nearest node that knows the property decides, for every
// property alike. Within a node later sources overwrite earlier ones: attribute, rule for the
// element's name, rules for its classes in the order of the class attribute, style attribute. A
// selector counts if it is just a name or a class; "text.title" is stored but not asked for.
// Nothing found gives an empty string.
std::string Styles::get(const pugi::xml_node& element, std::string_view property) const {
    for (pugi::xml_node node = element; node.type() == pugi::node_element; node = node.parent()) {
        std::map<std::string, std::string, std::less<>> own;
        if (const char* value = node.attribute(std::string(property).c_str()).value(); *value) own[std::string(property)] = value;
        std::istringstream classes(node.attribute("class").value());
        std::vector<std::string> selectors{node.name()};
        for (std::string name; classes >> name;) selectors.push_back("." + name);
        for (const std::string& selector : selectors)
            if (const auto rule = rules_.find(selector); rule != rules_.end())
                for (const auto& [key, value] : rule->second) own[key] = value;
        readDeclarations(node.attribute("style").value(), own);
        if (const auto found = own.find(property); found != own.end()) return found->second;
    }
    return {};
}

stage::TextPart textPart(const pugi::xml_node& element, const Styles& styles, stage::Fonts& fonts, double scale) {
    stage::TextPart part;
    const std::vector<double> box = numbers(element.attribute("data-box").value());
    // Wrapping needs a width and a height; a data-box of one number sets the width alone.
    part.wordWrap = box.size() > 1;
    part.text = textOf(element, part.wordWrap);
    part.input = element.attribute("data-input").as_bool();
    stage::TextFormat& format = part.format;
    // This size stays in units of the drawing, as the em for the lengths below; an em in the
    // font-size itself counts as 16.
    const double size = length(styles.get(element, "font-size"), 16);
    if (!(size > 0)) throw Mistake(element, "a text field needs a font-size");
    const bool title = styles.get(element, "font-family").find("Lilita") != std::string::npos;
    format.font = title ? "Game Title" : "Game Words";
    format.bold = !title && length(styles.get(element, "font-weight"), 1) > 600;
    format.size = size * scale;
    format.colour = colourOf(element, styles.get(element, "fill"));
    format.letterSpacing = length(styles.get(element, "letter-spacing"), size) * scale;
    const std::string stroke = styles.get(element, "stroke");
    if (!stroke.empty() && stroke != "none") {
        // A stroke lies half outside the edge of a letter. The outline is a share of the font
        // size, 8 at size 64 giving .0625, so it needs no scale.
        format.outline = length(styles.get(element, "stroke-width"), size) / 2 / size;
        format.outlineColour = colourOf(element, stroke);
    }
    const std::string anchor = styles.get(element, "text-anchor");
    format.align = anchor == "middle" ? stage::Align::centre : anchor == "end" ? stage::Align::right : stage::Align::left;

    // The box: as data-box says, else around what stands in it. More than one line needs a height.
    const stage::LineHeight line = fonts.height(format);
    constexpr double margin = 2;
    double width = 2 * margin;
    if (!box.empty()) {
        width += box[0] * scale;
    } else {
        std::istringstream lines(part.text);
        // Without a box the longest line decides, with a margin on both sides and one unit to
        // spare.
        for (std::string text; std::getline(lines, text);) width = std::max(width, fonts.width(text, format) + 2 * margin + 1);
    }
    const double lineHeight = line.ascent + line.descent;
    const double height = 2 * margin + (part.wordWrap ? std::max(box[1] * scale, lineHeight) : lineHeight);
    const double x = element.attribute("x").as_double() * scale;
    const pugi::xml_node first = element.child("tspan");
    // The y may stand on the text or on its first <tspan>; dy is added and may count in em.
    const double baseline =
        (element.attribute("y") ? element : first).attribute("y").as_double() + length(element.attribute("dy").value(), size);
    // The margin lies outside the text, so that the text itself meets x. For x = 100 and a width
    // of 54 the field runs from 98 to 152 on the left, from 73 to 127 in the centre and from 48 to
    // 102 on the right. Its top is the baseline less ascent and margin.
    part.field = {format.align == stage::Align::left     ? x - margin
                  : format.align == stage::Align::centre ? x - width / 2
                                                         : x - width + margin,
                  baseline * scale - line.ascent - margin, width, height};
    return part;
}

}  // namespace art
