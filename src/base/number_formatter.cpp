#include "base/number_formatter.h"

#include <unicode/nounit.h>
#include <unicode/numberformatter.h>

namespace base {
namespace {

std::string toText(const icu::number::FormattedNumber& formatted) {
    UErrorCode status = U_ZERO_ERROR;
    std::string text;
    formatted.toString(status).toUTF8String(text);
    return text;
}

}  // namespace

struct NumberFormatter::Work {
    icu::number::LocalizedNumberFormatter formatter;
    std::string currency;
};

NumberFormatter::NumberFormatter(std::string_view locale, std::string_view currency)
    : work_(new Work{icu::number::NumberFormatter::withLocale(icu::Locale(std::string(locale).c_str())), std::string(currency)}) {}

std::string NumberFormatter::number(double value, int decimals) const {
    UErrorCode status = U_ZERO_ERROR;
    return toText(work_->formatter.precision(icu::number::Precision::maxFraction(decimals)).formatDouble(value, status));
}

std::string NumberFormatter::percent(double value, int decimals) const {
    UErrorCode status = U_ZERO_ERROR;
    const auto formatter = work_->formatter.unit(icu::NoUnit::percent()).precision(icu::number::Precision::maxFraction(decimals));
    return toText(formatter.formatDouble(value, status));
}

std::string NumberFormatter::price(double value) const {
    UErrorCode status = U_ZERO_ERROR;
    const icu::CurrencyUnit unit(work_->currency, status);
    return toText(work_->formatter.unit(unit).formatDouble(value, status));
}

}  // namespace base
