#include "frame/timer_util.h"

#include <algorithm>
#include <initializer_list>
#include <utility>

#include "base/numbers.h"
#include "commands/server_clock.h"
#include "frame/string_utils.h"
#include "frame/system_context.h"

namespace frame::TimerUtil {
namespace {

constexpr const char *day = "s_day_abbrev", *hour = "s_hour_abbrev", *minute = "s_min_abbrev", *second = "s_sec_abbrev";

using Parts = StringUtils::TimeFields;
Parts partsUntil(const SystemContext& context, std::int64_t time) {
    return StringUtils::formatTimeIndividual(getRemainingTime(context, time) / 1000);
}

std::string words(const SystemContext& context, std::initializer_list<std::pair<std::int64_t, const char*>> amounts) {
    std::string text;
    for (const auto& [amount, unit] : amounts) {
        if (unit == second && amount < 0) break;
        text += (text.empty() ? "" : " ") + base::numberToText(amount) + context.text(unit);
    }
    return text;
}

std::string clock(std::int64_t hours, const Parts& parts) {
    std::string text = base::numberToText(hours) + ":" + base::numberToText(parts.minutes);
    return parts.seconds < 0 ? text : text + ":" + base::numberToText(parts.seconds);
}

}  // namespace

std::int64_t getRemainingTime(const SystemContext& context, std::int64_t time) { return time - context.serverClock->curServerTimeMS(); }

std::string calculateRemainingTime(const SystemContext& context, std::int64_t endTime) {
    const Parts left = partsUntil(context, endTime);
    return words(context, {{left.days, day}, {left.hours, hour}, {left.minutes, minute}, {left.seconds, second}});
}

std::string calculateRemainingTimeHMS(const SystemContext& context, std::int64_t endTime) {
    const Parts left = partsUntil(context, endTime);
    if (left.days > 0) return calculateRemainingTime(context, endTime);
    return words(context, {{left.hours, hour}, {left.minutes, minute}, {left.seconds, second}});
}

std::string calculateRemainingTimeDHMS(const SystemContext& context, std::int64_t endTime) {
    const Parts left = partsUntil(context, endTime);
    if (left.days > 0) return words(context, {{left.days, day}, {left.hours, hour}, {left.minutes, minute}});
    if (left.hours > 0) return words(context, {{left.hours, hour}, {left.minutes, minute}});
    if (left.minutes > 0) return words(context, {{left.minutes, minute}});
    return words(context, {{0, day}, {0, hour}, {0, minute}, {std::max<std::int64_t>(left.seconds, 0), second}});
}

std::string calculateRemainingTimeHms(const SystemContext& context, std::int64_t endTime) {
    const Parts left = partsUntil(context, endTime);
    return clock(left.days * 24 + left.hours, left);
}

std::string calculateRemainingTimeDayOrHMS(const SystemContext& context, std::int64_t endTime) {
    const Parts left = partsUntil(context, endTime);
    if (left.days > 0) return base::numberToText(left.days) + " " + context.text("s_special_land_icon_desc");
    return clock(left.hours, left);
}

}  // namespace frame::TimerUtil
