#include "base/numbers.h"

#include <charconv>
#include <cmath>
#include <limits>

namespace base {
namespace {

constexpr double nan = std::numeric_limits<double>::quiet_NaN();

bool isSpace(char c) {
    return c == ' ' || (c >= '\t' && c <= '\r');
}

std::string_view trimmed(std::string_view text) {
    while (!text.empty() && isSpace(text.front())) text.remove_prefix(1);
    while (!text.empty() && isSpace(text.back())) text.remove_suffix(1);
    return text;
}

bool takeSign(std::string_view& text) {
    const bool negative = !text.empty() && text.front() == '-';
    if (!text.empty() && (text.front() == '-' || text.front() == '+')) text.remove_prefix(1);
    return negative;
}

bool takeHexMark(std::string_view& text) {
    if (text.size() < 2 || text[0] != '0' || (text[1] != 'x' && text[1] != 'X')) return false;
    text.remove_prefix(2);
    return true;
}

// Digits of a base from the front of the text; `used` tells how many there were.
double digits(std::string_view text, int base, std::size_t& used) {
    double number = 0;
    for (used = 0; used < text.size(); ++used) {
        const char c = text[used];
        const int digit = c >= '0' && c <= '9' ? c - '0' : c >= 'a' && c <= 'f' ? c - 'a' + 10 : c >= 'A' && c <= 'F' ? c - 'A' + 10 : 99;
        if (digit >= base) break;
        number = number * base + digit;
    }
    return number;
}

// A decimal number from the front of the text.
double real(std::string_view text, std::size_t& used) {
    used = 0;
    if (text.empty() || !(text.front() == '.' || (text.front() >= '0' && text.front() <= '9'))) return nan;  // no "inf", no "nan"
    double number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error == std::errc::invalid_argument) return nan;
    used = static_cast<std::size_t>(end - text.data());
    if (error == std::errc::result_out_of_range) {
        const std::string_view taken = text.substr(0, used);
        const std::size_t exponent = taken.find_first_of("eE");
        const bool tiny = exponent != std::string_view::npos && taken.find('-', exponent) != std::string_view::npos;
        return tiny ? 0 : std::numeric_limits<double>::infinity();
    }
    return number;
}

}  // namespace

std::int32_t toInt32(double number) {
    if (!std::isfinite(number)) return 0;
    const double wrapped = std::fmod(std::trunc(number), 4294967296.0);
    return static_cast<std::int32_t>(static_cast<std::uint32_t>(static_cast<std::int64_t>(wrapped)));
}

std::int64_t toInt64(double number) {
    if (std::isnan(number)) return 0;
    if (number >= 9223372036854775808.0) return std::numeric_limits<std::int64_t>::max();
    if (number <= -9223372036854775808.0) return std::numeric_limits<std::int64_t>::min();
    return static_cast<std::int64_t>(number);
}

std::int32_t clampToInt32(std::int64_t number) {
    constexpr std::int64_t least = std::numeric_limits<std::int32_t>::min(), most = std::numeric_limits<std::int32_t>::max();
    return static_cast<std::int32_t>(number < least ? least : number > most ? most : number);
}

double leadingInteger(std::string_view text) {
    text = trimmed(text);
    const bool negative = takeSign(text);
    const bool hex = takeHexMark(text);
    std::size_t used = 0;
    const double number = digits(text, hex ? 16 : 10, used);
    return used == 0 ? nan : negative ? -number : number;
}

double leadingReal(std::string_view text) {
    text = trimmed(text);
    const bool negative = takeSign(text);
    std::size_t used = 0;
    const double number = real(text, used);
    return negative ? -number : number;
}

double wholeNumber(std::string_view text) {
    text = trimmed(text);
    if (text.empty()) return 0;
    const bool negative = takeSign(text);
    std::size_t used = 0;
    const double number = takeHexMark(text) ? digits(text, 16, used) : real(text, used);
    if (used == 0 || used != text.size()) return nan;
    return negative ? -number : number;
}

std::uint32_t hexadecimal(std::string_view text) {
    text = trimmed(text);
    takeHexMark(text);
    std::size_t used = 0;
    return static_cast<std::uint32_t>(toInt32(digits(text, 16, used)));
}

std::string numberToText(double number) {
    if (std::isnan(number)) return "NaN";
    if (std::isinf(number)) return number < 0 ? "-Infinity" : "Infinity";
    if (number == 0) return "0";  // -0 too
    const double size = std::fabs(number);
    const bool plain = size >= 1e-6 && size < 1e21;
    char buffer[64];
    const auto [end, error] = std::to_chars(buffer, buffer + sizeof buffer, number, plain ? std::chars_format::fixed : std::chars_format::scientific);
    std::string text(buffer, end);
    // The exponent has no leading zero: 1e-7.
    if (const std::size_t exponent = text.find('e'); exponent != std::string::npos && text[exponent + 2] == '0') text.erase(exponent + 2, 1);
    return text;
}

std::string numberToText(std::int64_t number) {
    char buffer[24];
    return std::string(buffer, std::to_chars(buffer, buffer + sizeof buffer, number).ptr);
}

double roundHalfUp(double number) {
    return std::floor(number + 0.5);
}

}  // namespace base
