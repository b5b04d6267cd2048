#include "base/text.h"

namespace base {
namespace {

// The code point at `at`, which moves on; a broken byte counts as one character.
char32_t takeCodePoint(std::string_view text, std::size_t& at) {
    constexpr char32_t broken = 0xFFFD;
    const auto byte = [&](std::size_t i) { return static_cast<unsigned char>(text[i]); };
    const unsigned char first = byte(at++);
    if (first < 0x80) return first;
    const int more = first >= 0xC2 && first < 0xE0 ? 1 : (first & 0xF0) == 0xE0 ? 2 : first >= 0xF0 && first < 0xF5 ? 3 : 0;
    if (more == 0 || at + static_cast<std::size_t>(more) > text.size()) return broken;
    char32_t codePoint = first & (0x3F >> more);
    for (int i = 0; i < more; ++i) {
        const unsigned char next = byte(at + static_cast<std::size_t>(i));
        if ((next & 0xC0) != 0x80) return broken;
        codePoint = codePoint << 6 | (next & 0x3F);
    }
    const bool overlong = (more == 2 && codePoint < 0x800) || (more == 3 && codePoint < 0x10000);
    if (overlong || codePoint > 0x10FFFF || (codePoint >= 0xD800 && codePoint < 0xE000)) return broken;
    at += static_cast<std::size_t>(more);
    return codePoint;
}

std::string replace(std::string_view text, std::string_view search, std::string_view replacement, bool all) {
    std::string result;
    std::size_t from = 0;
    while (!search.empty()) {
        const std::size_t found = text.find(search, from);
        if (found == std::string_view::npos) break;
        result.append(text.substr(from, found - from)).append(replacement);
        from = found + search.size();
        if (!all) break;
    }
    return result.append(text.substr(from));
}

}  // namespace

std::string trimString(std::string_view text) {
    const char* const blanks = " \t\n\v\f\r";
    const std::size_t first = text.find_first_not_of(blanks);
    return first == std::string_view::npos ? std::string() : std::string(text.substr(first, text.find_last_not_of(blanks) - first + 1));
}

std::string lowerCase(std::string_view text) {
    std::string result(text);
    for (char& c : result)
        if (c >= 'A' && c <= 'Z') c = static_cast<char>(c + 32);
    return result;
}

bool startsWith(std::string_view text, std::string_view start) { return text.starts_with(start); }
bool endsWith(std::string_view text, std::string_view end) { return text.ends_with(end); }
bool contains(std::string_view text, std::string_view part) { return text.find(part) != std::string_view::npos; }

std::vector<std::string> split(std::string_view text, std::string_view separator) {
    std::vector<std::string> parts;
    if (text.empty()) return parts;
    std::size_t from = 0;
    while (!separator.empty()) {
        const std::size_t found = text.find(separator, from);
        if (found == std::string_view::npos) break;
        parts.emplace_back(text.substr(from, found - from));
        from = found + separator.size();
    }
    parts.emplace_back(text.substr(from));
    return parts;
}

std::string join(const std::vector<std::string>& parts, std::string_view separator) {
    std::string result;
    for (std::size_t i = 0; i < parts.size(); ++i) {
        if (i > 0) result += separator;
        result += parts[i];
    }
    return result;
}

std::string replaceAll(std::string_view text, std::string_view search, std::string_view replacement) {
    return replace(text, search, replacement, true);
}
std::string replaceFirst(std::string_view text, std::string_view search, std::string_view replacement) {
    return replace(text, search, replacement, false);
}

std::size_t characterCount(std::string_view text) {
    std::size_t count = 0;
    for (std::size_t at = 0; at < text.size(); ++count) takeCodePoint(text, at);
    return count;
}

std::string characters(std::string_view text, std::size_t from, std::size_t count) {
    std::size_t at = 0;
    for (; from > 0 && at < text.size(); --from) takeCodePoint(text, at);
    const std::size_t start = at;
    for (; count > 0 && at < text.size(); --count) takeCodePoint(text, at);
    return std::string(text.substr(start, at - start));
}

std::u32string toCodePoints(std::string_view text) {
    std::u32string result;
    for (std::size_t at = 0; at < text.size();) result += takeCodePoint(text, at);
    return result;
}

std::string fromCodePoint(char32_t c) {
    if (c > 0x10FFFF || (c >= 0xD800 && c < 0xE000)) c = 0xFFFD;
    const auto tail = [c](int shift) { return static_cast<char>(0x80 | (c >> shift & 0x3F)); };
    if (c < 0x80) return {static_cast<char>(c)};
    if (c < 0x800) return {static_cast<char>(0xC0 | c >> 6), tail(0)};
    if (c < 0x10000) return {static_cast<char>(0xE0 | c >> 12), tail(6), tail(0)};
    return {static_cast<char>(0xF0 | c >> 18), tail(12), tail(6), tail(0)};
}

}  // namespace base
