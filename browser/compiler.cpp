#include "browser/compiler.h"

#include <fmt/format.h>

#include <cerrno>
#include <cstdlib>
#include <string>

#if _LIBCPP_VERSION < 200000
namespace std {

from_chars_result from_chars(const char* first, const char* last, double& value) {
    const char* at = first;
    const auto digits = [&] {
        const char* const from = at;
        while (at < last && *at >= '0' && *at <= '9') ++at;
        return at > from;
    };
    if (at < last && *at == '-') ++at;
    bool any = digits();
    if (at < last && *at == '.') {
        ++at;
        any = digits() || any;
    }
    if (!any) return {first, errc::invalid_argument};
    if (const char* const plain = at; at < last && (*at == 'e' || *at == 'E')) {
        ++at;
        if (at < last && (*at == '+' || *at == '-')) ++at;
        if (!digits()) at = plain;
    }
    errno = 0;
    const double read = strtod(string(first, at).c_str(), nullptr);
    if (errno == ERANGE) return {at, errc::result_out_of_range};
    value = read;
    return {at, {}};
}

}  // namespace std
#endif

#if _LIBCPP_VERSION < 16000
namespace std {

to_chars_result to_chars(char* first, char* last, double value, chars_format format) {
    const bool isLarge = format == chars_format::fixed && (value >= 1e15 || value <= -1e15);  // a whole number, written in full
    const string text = isLarge ? fmt::format("{:.0f}", value) : fmt::format("{}", value);     // "-1.25e-07"
    const size_t exponentAt = min(text.find('e'), text.size()), start = text[0] == '-';
    string digits = text.substr(start, exponentAt - start);
    const size_t fraction = min(digits.find('.'), digits.size());
    int point = static_cast<int>(fraction) + (exponentAt < text.size() ? atoi(&text[exponentAt + 1]) : 0);  // how many digits stand before it
    if (fraction < digits.size()) digits.erase(fraction, 1);
    const size_t zeros = min(digits.find_first_not_of('0'), digits.size() - 1);
    digits.erase(0, zeros);
    point -= static_cast<int>(zeros);
    while (digits.size() > 1 && digits.back() == '0') digits.pop_back();

    string written(text, 0, start);
    const int count = static_cast<int>(digits.size());
    if (format == chars_format::scientific)
        written += fmt::format("{}{}{}e{:+03}", digits[0], count > 1 ? "." : "", digits.substr(1), value == 0 ? 0 : point - 1);
    else if (point <= 0)
        written += value == 0 ? "0" : "0." + string(static_cast<size_t>(-point), '0') + digits;
    else if (point >= count)
        written += digits + string(static_cast<size_t>(point - count), '0');
    else
        written += digits.substr(0, static_cast<size_t>(point)) + "." + digits.substr(static_cast<size_t>(point));
    if (written.size() > static_cast<size_t>(last - first)) return {last, errc::value_too_large};
    return {copy(written.begin(), written.end(), first), {}};
}

}  // namespace std
#endif
