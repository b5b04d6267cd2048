#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// All conversions between numbers and text. None of them depends on the machine's language settings.
namespace base {

// Cut toward zero, wrapped to 32 bits; NaN and the infinities give 0. Never cast a real to an integer by hand.
std::int32_t toInt32(double number);
// Cut toward zero and held at the ends of the range; NaN gives 0. For sums of money and milliseconds.
std::int64_t toInt64(double number);
std::int32_t clampToInt32(std::int64_t number);

// The four readings of text as a number. NaN where there is none.
double leadingInteger(std::string_view text);  // "12abc" and " 12.7" are 12, "0x1f" is 31, "" and "abc" are NaN
double leadingReal(std::string_view text);     // "1.5e2x" is 150, "" and "abc" are NaN
double wholeNumber(std::string_view text);     // the whole text: " 12 " and "0xc" are 12, "" is 0, "12abc" is NaN
std::uint32_t hexadecimal(std::string_view text);  // colours: "0xff8800", "ff8800"; "" and "#ff8800" are 0

// leadingInteger as a 32-bit integer, 0 where there is none: how content cells and stored counters are read.
inline std::int32_t parseInt(std::string_view text) { return toInt32(leadingInteger(text)); }

// The shortest text that reads back as the same number, whole numbers without a point, no exponent below 1e21: 100000 is
// "100000". This is what is stored, sent and signed.
std::string numberToText(double number);
std::string numberToText(std::int64_t number);

// Halves go up, also below zero: -2.5 becomes -2.
double roundHalfUp(double number);

}  // namespace base
