#include "frame/string_utils.h"

#include <fmt/format.h>

#include <array>
#include <cctype>
#include <cstdlib>
#include <memory>
#if __has_include(<execinfo.h>)
#include <execinfo.h>
#endif

#include "base/numbers.h"
#include "base/text.h"

namespace frame::StringUtils {

namespace {

// The last characters, with others before them where they are too few.
std::string padded(std::string_view text, std::size_t length, char with) {
    const std::size_t count = base::characterCount(text);
    if (count >= length) return base::characters(text, count - length, length);
    return std::string(length - count, with).append(text);
}

}  // namespace

std::string leadingZero(std::int64_t number, std::size_t digits) { return padded(base::numberToText(number), digits, '0'); }
std::string leadingSpaces(std::string_view text, std::size_t length) { return padded(text, length, ' '); }

std::string plural(std::int64_t amount) { return amount == 1 ? "" : "s"; }

std::string formatTime(std::int64_t seconds) { return base::numberToText(seconds / 60) + ":" + leadingZero(seconds % 60, 2); }

std::string formatTimeHMS(std::int64_t seconds) {
    const TimeFields time = formatTimeIndividual(seconds);
    return leadingZero(time.hours, 2) + ":" + leadingZero(time.minutes, 2) + ":" + leadingZero(time.seconds, 2);
}

TimeFields formatTimeIndividual(std::int64_t seconds) { return {seconds / 86400, seconds / 3600 % 24, seconds / 60 % 60, seconds % 60}; }

std::string replace(std::string_view text, std::string_view search, std::string_view replacement) {
    if (search.empty() || search == replacement || replacement.size() > search.size())  // these might never end
        return base::replaceAll(text, search, replacement);
    std::string result(text);
    for (std::size_t at; (at = result.find(search)) != std::string::npos;) result.replace(at, search.size(), replacement);
    return result;
}

std::string fixBackslashes(std::string_view text) { return replace(text, "\\n", "\n"); }

std::string insert(std::string_view text, std::int64_t place, std::string_view part) {
    const auto at = static_cast<std::size_t>(std::max<std::int64_t>(place, 0));
    return base::characters(text, 0, at).append(part) + base::characters(text, at, text.size());
}

std::string removeAllWhitespace(std::string_view text) {
    std::string result(text);
    std::erase_if(result, [](char c) { return c == ' ' || (c >= '\t' && c <= '\r'); });
    return result;
}

std::string removeQuotes(std::string_view text) {
    return std::string(text.starts_with('"') ? text.substr(1, std::max<std::size_t>(text.size(), 2) - 2) : text);
}

std::string arrayToString(const base::Value& list, std::string_view delimiter) {
    std::vector<std::string> parts;
    for (const base::Value& item : list.items()) parts.push_back(item.text());
    return base::join(parts, delimiter);
}

std::string JSONobjectToString(const base::Value& value) {
    if (value.isText()) return value.text();
    std::vector<std::string> parts;
    for (const auto& [key, entry] : value.entries()) parts.push_back('"' + key + "\":\"" + JSONobjectToString(entry) + '"');
    return "{" + base::join(parts, ",") + "}";
}

std::string escape(std::string_view text) {
    std::string result;
    for (const char32_t letter : base::toCodePoints(text)) {
        const bool plain =
            letter < 128 && (std::isalnum(static_cast<int>(letter)) || base::contains("@*_+-./", base::fromCodePoint(letter)));
        if (plain)
            result += static_cast<char>(letter);
        else if (letter < 0x100)
            result += fmt::format("%{:02X}", static_cast<std::uint32_t>(letter));
        else if (letter < 0x10000)
            result += fmt::format("%u{:04X}", static_cast<std::uint32_t>(letter));
        else  // in two halves
            result += fmt::format("%u{:04X}%u{:04X}", 0xD800 + ((letter - 0x10000) >> 10), 0xDC00 + (letter & 0x3FF));
    }
    return result;
}

std::string unescape(std::string_view text) {
    std::string result;
    char32_t firstHalf = 0;
    while (!text.empty()) {
        const bool wide = text.starts_with("%u");
        const std::string_view digits = text.substr(std::min<std::size_t>(wide ? 2 : 1, text.size()), wide ? 4 : 2);
        const bool isEscape = text[0] == '%' && digits.size() == (wide ? 4u : 2u) &&
                              digits.find_first_not_of("0123456789abcdefABCDEF") == std::string_view::npos;
        if (!isEscape) {
            result += text[0];
            text.remove_prefix(1);
            continue;
        }
        const char32_t unit = base::hexadecimal(digits);
        if (unit >= 0xD800 && unit < 0xDC00)
            firstHalf = unit;
        else if (unit >= 0xDC00 && unit < 0xE000)
            result += base::fromCodePoint(0x10000 + ((firstHalf - 0xD800) << 10) + (unit - 0xDC00));
        else
            result += base::fromCodePoint(unit);
        text.remove_prefix(digits.size() + (wide ? 2 : 1));
    }
    return result;
}

void addEllipsis(stage::TextField& field, double width) {
    const std::string whole = field.text();
    for (std::size_t kept = base::characterCount(whole); kept > 0 && field.textWidth() > width;)
        field.setText(base::characters(whole, 0, --kept) + "...");
}

std::string getStackTrace() {
    std::string text;
#if __has_include(<execinfo.h>)
    std::array<void*, 32> calls;
    const int count = backtrace(calls.data(), static_cast<int>(calls.size()));
    const std::unique_ptr<char*, decltype(&std::free)> names(backtrace_symbols(calls.data(), count), &std::free);
    for (int i = 1; names && i < count; ++i) text += "\n    " + std::string(names.get()[i]);
#endif
    return text;
}

}  // namespace frame::StringUtils
