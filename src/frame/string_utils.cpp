#include "frame/string_utils.h"

#include <fmt/format.h>

#include <cctype>

#include "base/numbers.h"
#include "base/text.h"

namespace frame::StringUtils {

std::string leadingZero(std::int64_t number, std::size_t digits) {
    const std::string text = std::string(digits, '0') + base::numberToText(number);
    return text.substr(text.size() - digits);
}

std::string plural(std::int64_t amount) { return amount == 1 ? "" : "s"; }

std::string formatTime(std::int64_t seconds) { return base::numberToText(seconds / 60) + ":" + leadingZero(seconds % 60, 2); }

std::string formatTimeHMS(std::int64_t seconds) {
    return leadingZero(seconds / 3600 % 24, 2) + ":" + leadingZero(seconds / 60 % 60, 2) + ":" + leadingZero(seconds % 60, 2);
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

}  // namespace frame::StringUtils
