#pragma once
#include <cmath>
#include <cstdint>
#include <numbers>
#include <string>
#include <string_view>

#include "base/time_source.h"
#include "base/value.h"
#include "stage/container.h"

// Numbers, dates and places as content writes them and art shows them; see base/numbers.h for the conversions, base/random.h for
// chance and base/time_source.h for moments.
namespace frame::NumberUtils {

// Degrees, clockwise from the right, as everything on the stage.
inline constexpr double DEG_TO_RAD = std::numbers::pi / 180, RAD_TO_DEG = 180 / std::numbers::pi;
constexpr double deg2rad(double degrees) { return degrees * DEG_TO_RAD; }
constexpr double rad2deg(double radians) { return radians * RAD_TO_DEG; }
inline double getAngle(stage::Point to, stage::Point from) { return rad2deg(std::atan2(to.y - from.y, to.x - from.x)); }
inline double calcX(double distance, double degrees) { return std::cos(deg2rad(degrees)) * distance; }
inline double calcY(double distance, double degrees) { return std::sin(deg2rad(degrees)) * distance; }
inline double calcDist(stage::Point a, stage::Point b) { return std::hypot(a.x - b.x, a.y - b.y); }

int parseInteger(std::string_view text);                                     // -1 where there is none, or a larger one than fits
int fetchInt(const base::Value& list, std::size_t index, int fallback = 0);  // the fallback only where there is no list
std::string toCommaSeparatedString(std::int64_t number);                     // 1,234,567, in every language

std::string dateStamp(const base::Date& date);  // "20130730": what can be had once a day is remembered with it
int dayOfYear(const base::Date& date);          // from 1

// Both ends included; false when one of the dates of the content can't be read.
bool checkDateInRangeGMT(std::int64_t current, std::string_view start, std::string_view end);
bool checkDateInWindowGMT(std::int64_t current, std::string_view window);  // "2030/01/31-2030/02/14", without its ends

stage::Point locToPoint(std::string_view place, double factor = 1);  // "12|-30"

// Shows a number on the clips "number1", "number2" and so on, whose frames are the digits from 0 on. A number of one digit gets a 0
// before it.
void setNumberDigitMovieclip(std::int64_t number, stage::Container* parent, std::string_view prefix, bool appendZero = true);
void showNumberDigitMovieclip(stage::Container* parent, std::string_view prefix, bool show);

}  // namespace frame::NumberUtils
