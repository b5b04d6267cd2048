#include "frame/number_utils.h"

#include <cmath>
#include <numbers>

#include "base/numbers.h"
#include "frame/find_child.h"
#include "frame/string_utils.h"

namespace frame::NumberUtils {
namespace {

constexpr double degreesInRadian = 180 / std::numbers::pi;
constexpr std::int64_t dayLength = 86400000;

stage::Clip* digitClip(stage::Container* parent, std::string_view prefix, std::size_t place) {
    return FindChild::byNameAsMovieClip(std::string(prefix) + base::numberToText(static_cast<std::int64_t>(place)), parent);
}

}  // namespace

double getAngle(stage::Point to, stage::Point from) { return std::atan2(to.y - from.y, to.x - from.x) * degreesInRadian; }
double calcX(double distance, double degrees) { return std::cos(degrees / degreesInRadian) * distance; }
double calcY(double distance, double degrees) { return std::sin(degrees / degreesInRadian) * distance; }

std::string dateStamp(const base::Date& date) {
    return base::numberToText(std::int64_t{date.year}) + StringUtils::leadingZero(date.month, 2) + StringUtils::leadingZero(date.day, 2);
}

int dayOfYear(const base::Date& date) {
    const base::Date day{.year = date.year, .month = date.month, .day = date.day}, first{.year = date.year};
    return static_cast<int>((day.sinceEpochAsUtc() - first.sinceEpochAsUtc()) / dayLength) + 1;
}

bool checkDateInRangeGMT(std::int64_t current, std::string_view start, std::string_view end) {
    const auto from = base::parseMoment(start), to = base::parseMoment(end);
    return from && to && current >= *from && current <= *to;
}

bool checkDateInWindowGMT(std::int64_t current, std::string_view window) {
    const std::size_t dash = std::min(window.find('-'), window.size());
    const auto from = base::parseMoment(window.substr(0, dash)), to = base::parseMoment(window.substr(std::min(dash + 1, window.size())));
    return from && to && current > *from && current < *to;
}

stage::Point locToPoint(std::string_view place, double factor) {
    const std::size_t bar = place.find('|');
    if (bar == std::string_view::npos) return {};
    return {factor * base::parseInt(place.substr(0, bar)), factor * base::parseInt(place.substr(bar + 1))};
}

void setNumberDigitMovieclip(std::int64_t number, stage::Container* parent, std::string_view prefix, bool appendZero) {
    const std::string digits = (appendZero && number < 10 ? "0" : "") + base::numberToText(number);
    for (std::size_t place = digits.size(); place > 0; --place) {
        stage::Clip* const clip = digitClip(parent, prefix, place);
        if (!clip) return;  // there is no room for so many digits
        clip->gotoAndStop(digits[place - 1] - '0' + 1);
        clip->visible = true;
    }
}

void showNumberDigitMovieclip(stage::Container* parent, std::string_view prefix, bool show) {
    for (std::size_t place = 1; stage::Clip* const clip = digitClip(parent, prefix, place); ++place) clip->visible = show;
}

}  // namespace frame::NumberUtils
