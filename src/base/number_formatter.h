#pragma once
#include <memory>
#include <string>
#include <string_view>

namespace base {

// Writes amounts and prices as people of a locale ("de_DE") do.
class NumberFormatter {
public:
    explicit NumberFormatter(std::string_view locale);
    ~NumberFormatter();

    std::string number(double value, int decimals = 0) const;              // 12.345 or 0,5: no more decimals than it needs
    std::string percent(double value, int decimals = 0) const;             // 25 % or 25%
    std::string price(double value, std::string_view currencyCode) const;  // 4,99 €

private:
    // Latin America is number 419 to the rest of the world, and "LA" is Laos.
    static std::string_view known(std::string_view locale) { return locale == "es_LA" ? "es_419" : locale; }

    struct Work;
    std::unique_ptr<Work> work_;
};

}  // namespace base
