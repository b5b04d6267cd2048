#include "hub/formatted_logger.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "base/encoding.h"
#include "base/numbers.h"
#include "base/text.h"

namespace hub {
namespace {

constexpr std::size_t longest = 4096;  // a width or precision above this is a mistake

// What stands between "%" and the letter that ends it.
struct Conversion {
    bool alternate = false, zero = false, left = false, space = false, sign = false;
    std::string width, precision;
    bool hasPrecision = false;
    char kind = 0;

    static std::size_t number(const std::string& text) {
        return std::min(static_cast<std::size_t>(std::max(0, base::toInt32(base::Value(text).number()))), longest);
    }

    // Reads from behind the "%" on; gives where it ends. `kind` stays 0 when the format ends first.
    std::size_t read(std::string_view format, std::size_t at) {
        bool* flag = nullptr;
        const auto flagOf = [&](char c) {
            return c == '#' ? &alternate : c == '0' ? &zero : c == '-' ? &left : c == ' ' ? &space : c == '+' ? &sign : nullptr;
        };
        for (; at < format.size() && (flag = flagOf(format[at])) && !*flag; ++at) *flag = true;
        for (; at < format.size(); ++at) {
            const char c = format[at];
            if (base::contains("diouxXfFcs%", std::string_view(&c, 1))) {
                kind = c;
                return at + 1;
            }
            if (c == '.' && !hasPrecision)
                hasPrecision = true;
            else
                (hasPrecision ? precision : width) += c;
        }
        return at;
    }

    std::string fill(const base::Value* value) const;
};

std::string leftPad(const std::string& text, std::size_t length, char with = ' ') {
    return text.size() < length ? std::string(length - text.size(), with) + text : text;
}

std::string rightPad(std::string text, std::size_t length) {
    text.resize(std::max(text.size(), length), ' ');
    return text;
}

std::string Conversion::fill(const base::Value* value) const {
    const bool givenPrecision = !precision.empty(), isReal = kind == 'f' || kind == 'F', isHex = kind == 'x' || kind == 'X';
    const std::size_t room = number(width), digits = number(precision);
    const double real = value ? value->number() : std::nan("");
    const std::int32_t whole = base::toInt32(real);
    std::string before, text;
    if (kind == 'd' || kind == 'i') {
        text = std::to_string(std::abs(std::int64_t{whole}));
        before = whole < 0 ? "-" : sign ? "+" : "";
    } else if (kind == 'o' || kind == 'u' || isHex) {
        const auto bits = static_cast<std::uint32_t>(whole);
        text = kind == 'o' ? fmt::format("{:o}", bits) : isHex ? fmt::format("{:x}", bits) : fmt::format("{}", bits);
        if (alternate && kind == 'o' && text != "0") text = "0" + text;
        if (alternate && isHex && bits != 0) before = "0x";
    } else if (isReal) {
        text = std::isnan(real) ? "NaN" : fmt::format("{:.{}f}", std::abs(real), givenPrecision ? digits : 6);
        if (alternate && !base::contains(text, ".")) text += ".";
        before = real < 0 ? "-" : sign ? "+" : "";
    } else if (kind == 'c') {
        text = base::fromCodePoint(static_cast<char32_t>(whole));
    } else {
        text = !value ? "undefined" : value->isNone() ? "null" : value->text();
        if (givenPrecision) text.resize(std::min(text.size(), digits));
    }
    const bool isNumber = kind != 'c' && kind != 's';
    if (isNumber && !isReal && givenPrecision) text = leftPad(text, digits, '0');
    if (isNumber && zero && !left && !givenPrecision) text = leftPad(text, room - std::min(room, before.size()), '0');
    text = before + text;
    if (kind == 'X') std::transform(text.begin(), text.end(), text.begin(), [](char c) { return c >= 'a' ? char(c - 'a' + 'A') : c; });
    return left ? rightPad(text, room) : leftPad(text, room);
}

}  // namespace

std::string sprintf(std::string_view format, const base::Value::List& arguments) {
    std::string result;
    std::size_t next = 0;
    for (std::size_t at = 0; at < format.size();) {
        if (format[at] != '%') {
            result += format[at++];
            continue;
        }
        Conversion conversion;
        const std::size_t end = conversion.read(format, at + 1);
        if (conversion.kind == 0)
            result += format.substr(at);  // it has no end
        else if (conversion.kind == '%')
            result += '%';
        else
            result += conversion.fill(next < arguments.size() ? &arguments[next] : nullptr), ++next;
        at = end;
    }
    return result;
}

void TraceLogWriter::write(const char* level, std::string_view source, std::string_view message) {
    std::fprintf(stderr, "%s: [%.*s] %.*s\n", level, static_cast<int>(source.size()), source.data(), static_cast<int>(message.size()),
                 message.data());
}

void FormattedLogger::write(Level level, Write write, std::string_view source, std::string_view format,
                            const base::Value::List& arguments) const {
    if (logLevel >= level && logWriter) (logWriter->*write)(source, sprintf(format, arguments));
}

}  // namespace hub
