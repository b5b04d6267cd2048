#pragma once
#include <cstdint>
#include <string>

namespace frame {

class SystemContext;

// How long it is until a moment (milliseconds since 1970), by the server's clock. The letters of the units come from the content.
namespace TimerUtil {

std::int64_t getRemainingTime(const SystemContext& context, std::int64_t time);  // milliseconds; below 0 once it has passed
inline bool hasDatePast(const SystemContext& context, std::int64_t time) { return getRemainingTime(context, time) < 0; }

std::string calculateRemainingTime(const SystemContext& context, std::int64_t endTime);          // 1d 2h 3m 4s
std::string calculateRemainingTimeHMS(const SystemContext& context, std::int64_t endTime);       // the same; 2h 3m 4s on the last day
std::string calculateRemainingTimeDHMS(const SystemContext& context, std::int64_t endTime);      // 1d 2h 3m, then 2h 3m, then 3m
std::string calculateRemainingTimeHms(const SystemContext& context, std::int64_t endTime);       // 26:3:4
std::string calculateRemainingTimeDayOrHMS(const SystemContext& context, std::int64_t endTime);  // 1 day, then 2:3:4

}  // namespace TimerUtil
}  // namespace frame
