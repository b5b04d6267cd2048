#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "base/value.h"
#include "stage/text_field.h"

// Texts as the game shows them; see base/text.h for the plain operations.
namespace frame::StringUtils {

// Amounts and times
std::string leadingZero(std::int64_t number, std::size_t digits);      // the last digits of a longer one
std::string leadingSpaces(std::string_view text, std::size_t length);  // the end of a longer one
std::string plural(std::int64_t amount);                               // "s", unless there is one
std::string formatTime(std::int64_t seconds);                          // 62:05
std::string formatTimeHMS(std::int64_t seconds);                       // 01:02:05, without whole days
struct TimeFields {
    std::int64_t days, hours, minutes, seconds;
};
TimeFields formatTimeIndividual(std::int64_t seconds);

// Changes. `replace` also finds what a replacement has just made: "aa" by "a" leaves one of many.
std::string replace(std::string_view text, std::string_view search, std::string_view replacement);
std::string fixBackslashes(std::string_view text);                                     // "\n" as two letters becomes a new line
std::string insert(std::string_view text, std::int64_t place, std::string_view part);  // beyond the ends: there
std::string removeAllWhitespace(std::string_view text);
std::string removeQuotes(std::string_view text);
void addEllipsis(stage::TextField& field, double width);  // cuts the text until it fits, dots included

// Values
std::string arrayToString(const base::Value& list, std::string_view delimiter = ",");
std::string JSONobjectToString(const base::Value& value);  // {"a":"1"}: for people. Only texts and records show; see base::writeJson

// Texts in the start parameters, which a web page may have written: "%20", and "%u20AC" for what lies beyond one byte.
std::string escape(std::string_view text);
std::string unescape(std::string_view text);  // a broken escape stays as it is

std::string getStackTrace();  // who called, for error reports; empty where the machine can't tell

}  // namespace frame::StringUtils
