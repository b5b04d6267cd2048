#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/number_formatter.h"
#include "frame/locale_consts.h"

namespace frame {

class SystemContext;

// What a language brings along beside the texts of the content: the units of countdowns, and how people write amounts and prices.
class LocalizationUtils {
public:
    explicit LocalizationUtils(const SystemContext& context) : context_(context) {}

    bool isEnabled = true;  // false: there is only English
    std::vector<LocaleConsts> supportedLanguages{locales[0]};
    const LocaleConsts& findLocaleConst(std::string_view code = "en_US") const;  // by its language; English where the game doesn't know it
    bool checkSupportedLanguages(std::string_view code = "en_US") const;

    base::NumberFormatter numberFormatter{"en_US"};
    // "10 gems" or "1 gem". The text may say where the number stands, "{*amount*}"; else it comes first.
    std::string amountOf(std::string_view textOrKey, double amount, int decimals = 0) const;

    // Seconds below 0 are left out.
    std::string getTimerStringFormat(std::int64_t days, std::int64_t hours, std::int64_t minutes, std::int64_t seconds = -1) const;
    std::string getTimerStringFormatHMS(std::int64_t hours, std::int64_t minutes, std::int64_t seconds = -1) const;
    std::string getTimerStringFormatHms(std::int64_t hours, std::int64_t minutes, std::int64_t seconds = -1) const;  // 2:3:4
    // No more than people need to know: 1d 2h 3m, then 2h 3m, then 3m. Seconds only below one minute.
    std::string getTimerStringFormatWithCondition(std::int64_t days, std::int64_t hours, std::int64_t minutes,
                                                  std::int64_t seconds = -1) const;

private:
    struct Amount {
        std::int64_t number;
        const char* unit;
    };
    std::string words(std::initializer_list<Amount> amounts) const;

    const SystemContext& context_;
};

}  // namespace frame
