/*
 * Turns numbers, dates and places into the text that content uses and back, and shows numbers on
 * digit clips. The functions keep no state; moments are passed in as milliseconds. Content that
 * can't be read leads to a plain result such as -1, false or a default point.
 */
#include "frame/number_utils.h"

#include "base/numbers.h"
#include "base/time_window.h"
#include "clips/find_child.h"
#include "frame/string_utils.h"

namespace frame::NumberUtils {
namespace {

constexpr std::int64_t dayLength = 86400000;

stage::Clip* digitClip(stage::Container* parent, std::string_view prefix, std::size_t place) {
    return clips::FindChild::byNameAsMovieClip(std::string(prefix) + base::numberToText(static_cast<std::int64_t>(place)), parent);
}

std::optional<base::TimeWindow> presentWindow(std::string_view window, std::int64_t now) {
    return base::TimeWindow::parse(base::presentWindow(window, now));
}

}  // namespace

// The value must survive the way through 32 bits: 3000000000 doesn't fit, so the comparison fails
// and gives -1. A written "-1" can't be told from a failure.
int parseInteger(std::string_view text) {
    const double number = base::leadingInteger(text);
    return number == base::toInt32(number) ? base::toInt32(number) : -1;
}

int fetchInt(const base::Value& list, std::size_t index, int fallback) {
    return list.isList() ? base::parseInt(list[index].text()) : fallback;
}

std::string toCommaSeparatedString(std::int64_t number) {
    std::string text = base::numberToText(number);
    const std::size_t first = number < 0 ? 1 : 0;
    // Goes from the right in threes: 1234567 becomes "1234,567", then "1,234,567". `first` leaves
    // out the minus sign, so -123456 gives "-123,456" and not "-,123,456".
    for (std::size_t at = text.size(); at > first + 3;) text.insert(at -= 3, ",");
    return text;
}

std::string dateStamp(const base::Date& date) {
    return base::numberToText(std::int64_t{date.year}) + StringUtils::leadingZero(date.month, 2) + StringUtils::leadingZero(date.day, 2);
}

int dayOfYear(const base::Date& date) {
    // The time of day is dropped and both dates are counted as UTC, where no change of clocks
    // shortens a day. 1 February is 31 days after the first, so it gives 32.
    const base::Date day{.year = date.year, .month = date.month, .day = date.day}, first{.year = date.year};
    return static_cast<int>((day.sinceEpochAsUtc() - first.sinceEpochAsUtc()) / dayLength) + 1;
}

bool checkDateInRangeGMT(std::int64_t current, std::string_view start, std::string_view end) {
    return base::runs(std::string(start) + "-" + std::string(end), current);
}

bool checkDateInWindowGMT(std::int64_t current, std::string_view window) {
    const auto present = presentWindow(window, current);
    return present && current > present->start && current < present->end;
}

// "12|-30" with factor 2 gives (24, -60). Without a bar it is the default point.
stage::Point locToPoint(std::string_view place, double factor) {
    const std::size_t bar = place.find('|');
    if (bar == std::string_view::npos) return {};
    return {factor * base::parseInt(place.substr(0, bar)), factor * base::parseInt(place.substr(bar + 1))};
}

// Place 1 is the leftmost digit: 7 becomes "07", with clip 1 on frame 1 and clip 2 on frame 8.
// Expects a number from 0 up. Clips beyond its length stay as they are, so after 123 a 45 leaves
// the third one showing unless it is hidden first.
void setNumberDigitMovieclip(std::int64_t number, stage::Container* parent, std::string_view prefix, bool appendZero) {
    const std::string digits = (appendZero && number < 10 ? "0" : "") + base::numberToText(number);
    // Begins with the last place, so a number too long for the art returns before a clip is
    // changed.
    for (std::size_t place = digits.size(); place > 0; --place) {
        stage::Clip* const clip = digitClip(parent, prefix, place);
        if (!clip) return;  // there is no room for so many digits
        clip->gotoAndStop(digits[place - 1] - '0' + 1);
        clip->visible = true;
    }
}

void showNumberDigitMovieclip(stage::Container* parent, std::string_view prefix, bool show) {
    // Ends at the first place without a clip, so the places must be numbered without gaps.
    for (std::size_t place = 1; stage::Clip* const clip = digitClip(parent, prefix, place); ++place) clip->visible = show;
}

}  // namespace frame::NumberUtils
