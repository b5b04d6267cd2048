/*
 * Turns the span between the server's clock and a given moment into countdown text. Each formatter
 * gets its fields from partsUntil and differs only in what it does with the days before the
 * localization writes the text.
 */
#include "frame/timer_util.h"

#include "base/numbers.h"
#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "frame/localization_utils.h"
#include "frame/string_utils.h"
#include "frame/system_context.h"

namespace frame::TimerUtil {
namespace {

StringUtils::TimeFields partsUntil(const SystemContext& context, std::int64_t time) {
    // Integer division drops the started second: 93784999 ms become 93784 s, which is 1 day, 2
    // hours, 3 minutes and 4 seconds.
    return StringUtils::formatTimeIndividual(getRemainingTime(context, time) / 1000);
}

}  // namespace

std::int64_t getRemainingTime(const SystemContext& context, std::int64_t time) { return time - context.serverClock->curServerTimeMS(); }

std::string calculateRemainingTime(const SystemContext& context, std::int64_t endTime) {
    const auto [days, hours, minutes, seconds] = partsUntil(context, endTime);
    return context.localization->getTimerStringFormat(days, hours, minutes, seconds);
}

std::string calculateRemainingTimeHMS(const SystemContext& context, std::int64_t endTime) {
    const auto [days, hours, minutes, seconds] = partsUntil(context, endTime);
    return days > 0 ? calculateRemainingTime(context, endTime) : context.localization->getTimerStringFormatHMS(hours, minutes, seconds);
}

std::string calculateRemainingTimeDHMS(const SystemContext& context, std::int64_t endTime) {
    const auto [days, hours, minutes, seconds] = partsUntil(context, endTime);
    return context.localization->getTimerStringFormatWithCondition(days, hours, minutes, seconds);
}

std::string calculateRemainingTimeHms(const SystemContext& context, std::int64_t endTime) {
    const auto [days, hours, minutes, seconds] = partsUntil(context, endTime);
    // There is no field for days here, so they are folded into the hours: 2 days and 5 hours give
    // 53.
    return context.localization->getTimerStringFormatHms(days * 24 + hours, minutes, seconds);
}

std::string calculateRemainingTimeDayOrHMS(const SystemContext& context, std::int64_t endTime) {
    const auto [days, hours, minutes, seconds] = partsUntil(context, endTime);
    // From exactly 24 hours on only the day count is shown, so 1 day and 23 hours still reads as
    // one day.
    if (days <= 0) return context.localization->getTimerStringFormatHms(hours, minutes, seconds);
    return context.localization->amountOf("s_special_land_icon_desc", static_cast<double>(days));
}

}  // namespace frame::TimerUtil
