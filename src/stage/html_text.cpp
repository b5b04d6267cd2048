#include "stage/html_text.h"

#include "base/numbers.h"
#include "base/text.h"

namespace stage {
namespace {

// What stands between "<" and ">".
struct Tag {
    std::string name;  // with its slash when it closes: "/b"
    std::vector<std::pair<std::string, std::string>> attributes;

    explicit Tag(std::string_view text) {
        name = base::lowerCase(takeWord(text, " \t\n/", text.starts_with('/')));
        while (!(text = trimmed(text)).empty()) {
            const std::string key = base::lowerCase(takeWord(text, " \t\n=", true));
            text = trimmed(text);
            if (!text.starts_with('=')) continue;
            text = trimmed(text.substr(1));
            const char quote = text.empty() ? 0 : text[0];
            const bool quoted = quote == '"' || quote == '\'';
            if (quoted) text.remove_prefix(1);
            attributes.emplace_back(key, takeWord(text, quoted ? std::string_view(&quote, 1) : " \t\n", false));
            if (quoted && !text.empty()) text.remove_prefix(1);
        }
    }

private:
    static std::string_view trimmed(std::string_view text) {
        text.remove_prefix(std::min(text.find_first_not_of(" \t\n/"), text.size()));
        return text;
    }
    static std::string takeWord(std::string_view& text, std::string_view ends, bool atLeastOne) {
        const std::size_t end = std::min(text.find_first_of(ends, atLeastOne ? 1 : 0), text.size());
        const std::string word(text.substr(0, end));
        text.remove_prefix(end);
        return word;
    }
};

TextFormat changed(TextFormat format, const Tag& tag) {
    if (tag.name == "b") format.bold = true;
    for (const auto& [key, value] : tag.attributes) {
        if (key == "face") format.font = value;
        if (key == "size" && base::leadingReal(value) > 0) format.size = base::leadingReal(value);
        if (key == "color") format.colour = base::hexadecimal(value.starts_with('#') ? value.substr(1) : value) & 0xffffff;
        if (key == "align") format.align = value == "center" ? Align::centre : value == "right" ? Align::right : Align::left;
    }
    return format;
}

// The character that "&amp;" and its like stand for; the text itself where it is none.
std::string resolved(std::string_view reference) {
    constexpr std::pair<std::string_view, const char*> names[] = {{"amp", "&"},   {"lt", "<"},   {"gt", ">"},
                                                                  {"quot", "\""}, {"apos", "'"}, {"nbsp", "\u00A0"}};
    for (const auto& [name, character] : names)
        if (name == reference) return character;
    if (reference.starts_with("#x")) return base::fromCodePoint(base::hexadecimal(reference.substr(2)));
    if (reference.starts_with("#") && reference.size() > 1)
        return base::fromCodePoint(static_cast<char32_t>(base::parseInt(reference.substr(1))));
    return "&" + std::string(reference) + ";";
}

}  // namespace

std::vector<FormattedText> readHtml(std::string_view html, const TextFormat& format) {
    std::vector<FormattedText> result;
    std::vector<TextFormat> formats{format};
    bool paragraphEnded = false;
    const auto add = [&](std::string_view text) {
        if (paragraphEnded && !result.empty()) result.back().text += '\n';
        paragraphEnded = false;
        if (result.empty() || !(result.back().format == formats.back())) result.push_back({{}, formats.back()});
        result.back().text += text;
    };
    while (!html.empty()) {
        const char first = html[0];
        const std::size_t end = first == '<' ? html.find('>') : first == '&' ? html.substr(0, 10).find(';') : std::string_view::npos;
        if (end == std::string_view::npos) {
            const std::size_t next = std::min(html.find_first_of("<&", 1), html.size());
            add(html.substr(0, next));
            html.remove_prefix(next);
            continue;
        }
        const std::string_view inside = html.substr(1, end - 1);
        html.remove_prefix(end + 1);
        if (first == '&') {
            add(resolved(inside));
            continue;
        }
        const Tag tag(inside);
        if (tag.name == "br") add("\n");
        if (tag.name == "p" || tag.name == "/p") paragraphEnded = true;
        if (tag.name == "b" || tag.name == "p" || tag.name == "font") formats.push_back(changed(formats.back(), tag));
        if ((tag.name == "/b" || tag.name == "/p" || tag.name == "/font") && formats.size() > 1) formats.pop_back();
    }
    return result;
}

}  // namespace stage
