/*
 * Signs a JSON claim with HMAC-SHA-256 and packs signature and claim into Base64.
 */
#include "commands/cryptography_util.h"

#include "base/encoding.h"

namespace commands {

std::string CryptographyUtil::generateRequestToken(std::string_view id, std::string_view secret, std::int64_t serverTime) {
    constexpr std::int64_t day = 86400;
    // In milliseconds: a serverTime of 1000 gives (1000 + 86400) * 1000 = 87400000.
    const std::string claim = base::writeJson(base::Value::record({{"userId", id}, {"expires", (serverTime + day) * 1000}}));
    return base::base64Encode(base::hexEncode(base::hmacSha256(secret, claim)) + "." + claim);
}

}  // namespace commands
