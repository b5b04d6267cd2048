#include "base/time_window.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "base/time_source.h"

namespace base {
namespace {

std::string written(std::int64_t moment) {
    const Date date = Date::utc(moment);
    return fmt::format("{:04}/{:02}/{:02} {:02}:{:02}:{:02}", date.year, date.month, date.day, date.hour, date.minute, date.second);
}

}  // namespace

std::optional<TimeWindow> TimeWindow::parse(std::string_view text) {
    const std::vector<std::string> moments = split(text, "-");
    if (moments.size() != 2) return std::nullopt;
    const auto start = getUTCTime(moments[0]), end = getUTCTime(moments[1]);
    return start && end ? std::optional(TimeWindow{*start, *end}) : std::nullopt;
}

std::string presentWindow(std::string_view window, std::int64_t now) {
    constexpr std::string_view mark = " every ";
    constexpr std::int64_t day = 86400000;
    const std::size_t at = window.find(mark);
    if (at == std::string_view::npos) return std::string(window);
    const auto first = TimeWindow::parse(window.substr(0, at));
    const std::int64_t rhythm = parseInt(window.substr(at + mark.size())) * day;
    if (!first || rhythm <= 0) return {};
    const std::int64_t later = std::max<std::int64_t>(0, now - first->start) / rhythm * rhythm;
    return written(first->start + later) + "-" + written(first->end + later);
}

bool runs(std::string_view window, std::int64_t now) {
    const auto present = TimeWindow::parse(presentWindow(window, now));
    return present && present->contains(now);
}

}  // namespace base
