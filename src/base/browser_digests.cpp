#include <mbedtls/md.h>
#include <unistd.h>

#include <algorithm>
#include <stdexcept>

#include "base/encoding.h"

extern "C" {  // which this one of its headers doesn't say itself
#include <mbedtls/constant_time.h>
}

namespace base {
namespace {

const unsigned char* start(std::string_view bytes) { return reinterpret_cast<const unsigned char*>(bytes.data()); }

std::string digest(mbedtls_md_type_t kind, std::string_view bytes) {
    const mbedtls_md_info_t* const info = mbedtls_md_info_from_type(kind);
    std::string result(mbedtls_md_get_size(info), '\0');
    if (mbedtls_md(info, start(bytes), bytes.size(), reinterpret_cast<unsigned char*>(result.data())) != 0)
        throw std::runtime_error("A digest failed.");
    return result;
}

}  // namespace

std::string md5(std::string_view bytes) { return digest(MBEDTLS_MD_MD5, bytes); }
std::string sha1(std::string_view bytes) { return digest(MBEDTLS_MD_SHA1, bytes); }
std::string sha256(std::string_view bytes) { return digest(MBEDTLS_MD_SHA256, bytes); }

std::string hmacSha256(std::string_view key, std::string_view bytes) {
    const mbedtls_md_info_t* const info = mbedtls_md_info_from_type(MBEDTLS_MD_SHA256);
    std::string result(mbedtls_md_get_size(info), '\0');
    if (mbedtls_md_hmac(info, start(key), key.size(), start(bytes), bytes.size(), reinterpret_cast<unsigned char*>(result.data())) != 0)
        throw std::runtime_error("A signature failed.");
    return result;
}

std::string secureRandomBytes(std::size_t count) {
    std::string result(count, '\0');
    constexpr std::size_t most = 256;  // at once
    for (std::size_t at = 0; at < count; at += most)
        if (getentropy(&result[at], std::min(most, count - at)) != 0) throw std::runtime_error("The browser gives no random bytes.");
    return result;
}

bool isSameSecret(std::string_view a, std::string_view b) {
    return a.size() == b.size() && mbedtls_ct_memcmp(a.data(), b.data(), a.size()) == 0;
}

}  // namespace base
