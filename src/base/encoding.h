#pragma once
#include <cstddef>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "base/value.h"

// Formats that leave or enter the program. Byte strings are std::string.
namespace base {

// Tells the line and what was expected there.
struct ParseError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

Value parseJson(std::string_view text);  // throws ParseError; integers that fit 64 bits stay exact
// Compact, in insertion order; objects, NaN and the infinities become null, broken bytes of a text U+FFFD.
std::string writeJson(const Value& value);
std::string writeJsonLines(const Value& value);  // indented, for files that people read

std::string uriEncode(std::string_view text);                 // one component: all but letters, digits and -_.!~*'()
std::string uriEncodeWhole(std::string_view address);         // a whole address: the characters that part it stay
std::optional<std::string> uriDecode(std::string_view text);  // none if an escape is broken

std::string base64Encode(std::string_view bytes);  // without line breaks
std::optional<std::string> base64Decode(std::string_view text);
std::string hexEncode(std::string_view bytes);

std::string md5(std::string_view bytes);  // the digests give plain bytes: hexEncode them to show them
std::string sha1(std::string_view bytes);
std::string sha256(std::string_view bytes);
std::string hmacSha256(std::string_view key, std::string_view bytes);
std::string secureRandomBytes(std::size_t count);
bool isSameSecret(std::string_view a, std::string_view b);  // takes as long whatever differs

// None when the data is damaged, cut short, or would grow past `limit`.
std::optional<std::string> gunzip(std::string_view bytes, std::size_t limit = 256u << 20);
bool gunzipTo(std::string_view bytes, void* target, std::size_t size);  // where its size is known: false when it has another one
std::string gzip(std::string_view bytes);

}  // namespace base
