#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace commands {

struct CryptographyUtil {
    // Proves to the server who is asking: the id and an end, signed with the player's secret. `serverTime` is in seconds.
    static std::string generateRequestToken(std::string_view id, std::string_view secret, std::int64_t serverTime);
};

}  // namespace commands
