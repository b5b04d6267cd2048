#pragma once
#include <memory>
#include <string>
#include <string_view>

namespace base {

// Writes amounts and prices as people of a locale ("de_DE") do.
class NumberFormatter {
public:
    explicit NumberFormatter(std::string_view locale, std::string_view currency = "USD");

    std::string number(double value, int decimals = 0) const;   // 12.345 or 0,5: no more decimals than it needs
    std::string percent(double value, int decimals = 0) const;  // 25 % or 25%
    std::string price(double value) const;                      // 4,99 €

private:
    struct Work;
    std::shared_ptr<const Work> work_;
};

}  // namespace base
