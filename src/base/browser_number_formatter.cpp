#include <emscripten.h>

#include <cstdlib>

#include "base/number_formatter.h"

namespace {

// The unit is a currency, "%" or nothing. The caller frees the text. It takes long to make a format, so each is kept.
// clang-format off
EM_JS(char*, writtenNumber, (const char* locale, double value, int decimals, const char* unit), {
    const language = UTF8ToString(locale).replace('_', '-'), kind = UTF8ToString(unit);
    const formats = Module.numberFormats = Module.numberFormats || new Map(), name = [ language, decimals, kind ].join();
    if (!formats.has(name)) {
        const options = {maximumFractionDigits : decimals};
        if (kind === '%') options.style = 'percent';
        if (kind && kind !== '%') Object.assign(options, {style : 'currency', currency : kind, maximumFractionDigits : undefined});
        let format = {format : String};  // no such locale, or no such currency
        try {
            format = new Intl.NumberFormat(language, options);
        } catch (error) {
        }
        formats.set(name, format);
    }
    return stringToNewUTF8(formats.get(name).format(value));
});
// clang-format on

}  // namespace

namespace base {

struct NumberFormatter::Work {
    std::string write(double value, int decimals, const std::string& unit) const {
        const std::unique_ptr<char, decltype(&std::free)> text(writtenNumber(locale.c_str(), value, decimals, unit.c_str()), &std::free);
        return text.get();
    }
    std::string locale, currency;
};

NumberFormatter::NumberFormatter(std::string_view locale, std::string_view currency)
    : work_(new Work{std::string(locale), std::string(currency)}) {}

std::string NumberFormatter::number(double value, int decimals) const { return work_->write(value, decimals, ""); }
std::string NumberFormatter::percent(double value, int decimals) const { return work_->write(value / 100, decimals, "%"); }
std::string NumberFormatter::price(double value) const { return work_->write(value, 0, work_->currency); }

}  // namespace base
