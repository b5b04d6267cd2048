#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "stage/text_field.h"

// Texts as the game shows them; see base/text.h for the plain operations.
namespace frame::StringUtils {

std::string leadingZero(std::int64_t number, std::size_t digits);  // the last digits of a longer one
std::string plural(std::int64_t amount);                           // "s", unless there is one
std::string formatTime(std::int64_t seconds);                      // 62:05
std::string formatTimeHMS(std::int64_t seconds);                   // 01:02:05, without whole days
// Texts in the start parameters, which a web page may have written: "%20", and "%u20AC" for what lies beyond one byte.
std::string escape(std::string_view text);
std::string unescape(std::string_view text);              // a broken escape stays as it is
void addEllipsis(stage::TextField& field, double width);  // cuts the text until it fits, dots included

}  // namespace frame::StringUtils
