#include <emscripten.h>

#include <cstdlib>

#include "base/number_formatter.h"

namespace {

// The caller frees the text.
EM_JS(char*, writtenNumber, (const char* locale, double value, int decimals, const char* currency), {
    const code = UTF8ToString(currency);
    const options = code ? {style : 'currency', currency : code} : {maximumFractionDigits : decimals};
    let text = String(value);
    try {
        text = new Intl.NumberFormat(UTF8ToString(locale).replace('_', '-'), options).format(value);
    } catch (error) {  // no such locale, or no such currency
    }
    return stringToNewUTF8(text);
});

}  // namespace

namespace base {

struct NumberFormatter::Work {
    std::string write(double value, int decimals, const std::string& currency) const {
        const std::unique_ptr<char, decltype(&std::free)> text(writtenNumber(locale.c_str(), value, decimals, currency.c_str()), &std::free);
        return text.get();
    }
    std::string locale;
};

NumberFormatter::NumberFormatter(std::string_view locale) : work_(new Work{std::string(locale)}) {}
NumberFormatter::~NumberFormatter() = default;

std::string NumberFormatter::number(double value, int decimals) const { return work_->write(value, decimals, ""); }
std::string NumberFormatter::price(double value, std::string_view code) const { return work_->write(value, 0, std::string(code)); }

}  // namespace base
