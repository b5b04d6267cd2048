#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/rand.h>

#include <stdexcept>

#include "base/encoding.h"

namespace base {
namespace {

std::string digest(const EVP_MD* kind, std::string_view bytes) {
    unsigned char result[EVP_MAX_MD_SIZE];
    unsigned size = 0;
    if (EVP_Digest(bytes.data(), bytes.size(), result, &size, kind, nullptr) != 1) throw std::runtime_error("A digest failed.");
    return std::string(reinterpret_cast<char*>(result), size);
}

}  // namespace

std::string md5(std::string_view bytes) { return digest(EVP_md5(), bytes); }
std::string sha1(std::string_view bytes) { return digest(EVP_sha1(), bytes); }
std::string sha256(std::string_view bytes) { return digest(EVP_sha256(), bytes); }

std::string hmacSha256(std::string_view key, std::string_view bytes) {
    unsigned char result[EVP_MAX_MD_SIZE];
    unsigned size = 0;
    if (!HMAC(EVP_sha256(), key.data(), static_cast<int>(key.size()), reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size(),
              result, &size))
        throw std::runtime_error("A signature failed.");
    return std::string(reinterpret_cast<char*>(result), size);
}

std::string secureRandomBytes(std::size_t count) {
    std::string result(count, '\0');
    if (RAND_bytes(reinterpret_cast<unsigned char*>(result.data()), static_cast<int>(count)) != 1)
        throw std::runtime_error("The machine gives no random bytes.");
    return result;
}

bool isSameSecret(std::string_view a, std::string_view b) {
    return a.size() == b.size() && CRYPTO_memcmp(a.data(), b.data(), a.size()) == 0;
}

}  // namespace base
