#include "base/time_source.h"

#include <algorithm>
#include <chrono>
#include <ctime>
#include <limits>

#include "base/numbers.h"
#include "base/sleep_clock.h"
#include "base/text.h"

namespace base {
namespace {

std::int64_t steady() {
    using namespace std::chrono;
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

constexpr std::int64_t momentOf(const Date& date) {
    using namespace std::chrono;
    const sys_days day = sys_days{year(date.year) / January / 1 + months(date.month - 1)} + days(date.day - 1);
    return milliseconds(day.time_since_epoch()).count() + ((date.hour * 60LL + date.minute) * 60 + date.second) * 1000;
}
static_assert(momentOf({9999, 12, 31}) == 253402214400000, "never ends in the page either, where time_t and minutes have 32 bits");

// Exactly `count` numbers between separators, or none.
std::optional<std::vector<int>> numbers(std::string_view text, char separator) {
    std::vector<int> result;
    for (const std::string& part : split(text, std::string_view(&separator, 1))) {
        if (part.empty() || part.size() > 4 || part.find_first_not_of("0123456789") != std::string::npos) return std::nullopt;
        result.push_back(parseInt(part));
    }
    return result;
}

}  // namespace

RealTime::RealTime(double speed) : speed_(speed), start_(steady()), startWithSleep_(steadyWithSleep()) {}

std::int64_t RealTime::passed() const { return toInt64(static_cast<double>(steady() - start_) * speed_); }

std::int64_t RealTime::sinceStart() const { return 1 + restsSince_.value_or(passed()) - rested_; }

void RealTime::rest(bool resting) {
    if (resting == restsSince_.has_value()) return;
    if (!resting) rested_ += passed() - *restsSince_;
    restsSince_ = resting ? std::optional(passed()) : std::nullopt;
}

void RealTime::leaveOut(std::int64_t milliseconds) { rested_ += milliseconds; }

std::int64_t RealTime::sinceStartWithSleep() const {
    return 1 + toInt64(static_cast<double>(steadyWithSleep() - startWithSleep_) * speed_);
}

std::int64_t RealTime::sinceEpoch() const {
    using namespace std::chrono;
    const std::int64_t ahead = speed_ == 1 ? 0 : passed() - (steady() - start_);
    return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count() + ahead;
}

Date Date::utc(std::int64_t sinceEpoch) {
    using namespace std::chrono;
    const sys_time<milliseconds> moment{milliseconds(sinceEpoch)};
    const sys_days today = floor<days>(moment);
    const year_month_day date{today};
    const int second = static_cast<int>(floor<seconds>(moment - today).count());
    return {static_cast<int>(date.year()),
            static_cast<int>(static_cast<unsigned>(date.month())),
            static_cast<int>(static_cast<unsigned>(date.day())),
            second / 3600,
            second / 60 % 60,
            second % 60,
            static_cast<int>(std::chrono::weekday(today).c_encoding())};
}

// Where time_t ends, the zone stays as it was then.
Date Date::local(std::int64_t sinceEpoch) {
    using Seconds = std::numeric_limits<std::time_t>;
    const auto seconds = static_cast<std::time_t>(std::clamp<std::int64_t>(sinceEpoch / 1000, Seconds::min(), Seconds::max()));
    std::tm fields{};
    localtime_r(&seconds, &fields);
    return utc(sinceEpoch + std::int64_t{fields.tm_gmtoff} * 1000);
}

std::int64_t Date::sinceEpochAsUtc() const { return momentOf(*this); }

std::optional<std::int64_t> getUTCTime(std::string_view text) {
    const std::vector<std::string> halves = split(trimString(text), " ");
    if (halves.empty() || halves.size() > 2) return std::nullopt;
    if (const double number = wholeNumber(text); number >= 0) return toInt64(number);
    const auto day = numbers(halves[0], '/');
    const auto time = halves.size() == 2 ? numbers(halves[1], ':') : std::vector<int>{0, 0, 0};
    if (!day || day->size() != 3 || !time || time->size() < 2 || time->size() > 3) return std::nullopt;
    const bool yearFirst = halves[0].find('/') == 4;
    const Date date = yearFirst ? Date{(*day)[0], (*day)[1], (*day)[2], (*time)[0], (*time)[1], time->size() == 3 ? (*time)[2] : 0}
                                : Date{(*day)[2], (*day)[0], (*day)[1], (*time)[0], (*time)[1], time->size() == 3 ? (*time)[2] : 0};
    const bool possible = date.year >= 1970 && date.month >= 1 && date.month <= 12 && date.day >= 1 && date.day <= 31 && date.hour < 24 &&
                          date.minute < 60 && date.second < 60;
    const std::int64_t moment = date.sinceEpochAsUtc();
    return possible && Date::utc(moment).day == date.day ? std::optional(moment) : std::nullopt;  // there is no February 30
}

}  // namespace base
