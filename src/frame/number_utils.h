#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/time_source.h"
#include "stage/container.h"

// Numbers, dates and places as content writes them and art shows them; see base/numbers.h for the conversions.
namespace frame::NumberUtils {

// Degrees, clockwise from the right, as everything on the stage.
double getAngle(stage::Point to, stage::Point from);
double calcX(double distance, double degrees);
double calcY(double distance, double degrees);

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
