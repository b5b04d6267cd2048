#include "frame/localization_utils.h"

#include <algorithm>

#include "base/has.h"
#include "base/numbers.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "frame/system_context.h"

namespace frame {
namespace {

constexpr const char *S_D = "s_day_abbrev", *S_H = "s_hour_abbrev", *S_M = "s_min_abbrev", *S_S = "s_sec_abbrev";

}  // namespace

const LocaleConsts& LocalizationUtils::findLocaleConst(std::string_view code) const {
    if (isEnabled)
        for (const LocaleConsts& locale : locales)
            if (code.starts_with(locale.shortCode())) return locale;
    return locales[0];
}

bool LocalizationUtils::checkSupportedLanguages(std::string_view code) const {
    return base::has(supportedLanguages, findLocaleConst(code));
}

std::string LocalizationUtils::amountOf(std::string_view textOrKey, double amount, int decimals) const {
    constexpr const char* place = "{*amount*}";
    const std::string number = numberFormatter.number(amount, decimals), words = context_.metaData->getStringFor(amount, textOrKey);
    return base::contains(words, place) ? base::replaceFirst(words, place, number) : number + " " + words;
}

std::string LocalizationUtils::words(std::initializer_list<Amount> amounts) const {
    std::string text;
    for (const auto& [number, unit] : amounts)
        if (number >= 0 || unit != S_S) text += (text.empty() ? "" : " ") + base::numberToText(number) + context_.text(unit);
    return text;
}

std::string LocalizationUtils::getTimerStringFormat(std::int64_t days, std::int64_t hours, std::int64_t minutes,
                                                    std::int64_t seconds) const {
    return words({{days, S_D}, {hours, S_H}, {minutes, S_M}, {seconds, S_S}});
}

std::string LocalizationUtils::getTimerStringFormatHMS(std::int64_t hours, std::int64_t minutes, std::int64_t seconds) const {
    return words({{hours, S_H}, {minutes, S_M}, {seconds, S_S}});
}

std::string LocalizationUtils::getTimerStringFormatHms(std::int64_t hours, std::int64_t minutes, std::int64_t seconds) const {
    const std::string text = base::numberToText(hours) + ":" + base::numberToText(minutes);
    return seconds < 0 ? text : text + ":" + base::numberToText(seconds);
}

std::string LocalizationUtils::getTimerStringFormatWithCondition(std::int64_t days, std::int64_t hours, std::int64_t minutes,
                                                                 std::int64_t seconds) const {
    if (days > 0) return words({{days, S_D}, {hours, S_H}, {minutes, S_M}});
    if (hours > 0) return words({{hours, S_H}, {minutes, S_M}});
    if (minutes > 0) return words({{minutes, S_M}});
    return getTimerStringFormat(0, 0, 0, std::max<std::int64_t>(seconds, 0));
}

}  // namespace frame
