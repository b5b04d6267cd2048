#pragma once
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Text is UTF-8 throughout. "Characters" are code points; no function here cuts inside one.
namespace base {

std::string trimString(std::string_view text);
std::string lowerCase(std::string_view text);  // a to z only: keys and codes, not words for people
bool startsWith(std::string_view text, std::string_view start);
bool endsWith(std::string_view text, std::string_view end);
bool contains(std::string_view text, std::string_view part);

// The parts between separators; an empty text has none.
std::vector<std::string> split(std::string_view text, std::string_view separator);
std::string join(const std::vector<std::string>& parts, std::string_view separator);
// One pass from left to right; an empty search text changes nothing.
std::string replaceAll(std::string_view text, std::string_view search, std::string_view replacement);
std::string replaceFirst(std::string_view text, std::string_view search, std::string_view replacement);

std::size_t characterCount(std::string_view text);
std::string characters(std::string_view text, std::size_t from, std::size_t count);  // empty beyond the end
std::u32string toCodePoints(std::string_view text);  // a broken byte becomes U+FFFD
std::string fromCodePoint(char32_t codePoint);

}  // namespace base
