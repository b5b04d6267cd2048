#include "frame/string_utils.h"

#include "base/numbers.h"
#include "base/text.h"

namespace frame::StringUtils {

std::string leadingZero(std::int64_t number, std::size_t digits) {
    const std::string text = std::string(digits, '0') + base::numberToText(number);
    return text.substr(text.size() - digits);
}

std::string plural(std::int64_t amount) { return amount == 1 ? "" : "s"; }

std::string formatTime(std::int64_t seconds) { return base::numberToText(seconds / 60) + ":" + leadingZero(seconds % 60, 2); }

std::string formatTimeHMS(std::int64_t seconds) {
    return leadingZero(seconds / 3600 % 24, 2) + ":" + leadingZero(seconds / 60 % 60, 2) + ":" + leadingZero(seconds % 60, 2);
}

void addEllipsis(stage::TextField& field, double width) {
    const std::string whole = field.text();
    for (std::size_t kept = base::characterCount(whole); kept > 0 && field.textWidth() > width;)
        field.setText(base::characters(whole, 0, --kept) + "...");
}

}  // namespace frame::StringUtils
