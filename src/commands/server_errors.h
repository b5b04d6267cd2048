#pragma once
#include <string>

namespace content {
class MetaData;
}

namespace commands {

// Why an invite code wasn't taken.
struct ServerErrors {
    static std::string getErrorNameFromCode(int code);
    static std::string getErrorStringFromCode(const content::MetaData& metaData, int code);  // for the player
};

}  // namespace commands
