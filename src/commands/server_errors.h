#pragma once
#include <string>

namespace content {
class MetaData;
}

namespace commands {

struct ServerErrors {
    // Whether a command has been refused. Else it comes again, now or before the next login, and somebody else tells the player.
    static bool isVerdict(int status);

    // Why an invite code wasn't taken.
    static std::string getErrorNameFromCode(int code);
    static std::string getErrorStringFromCode(const content::MetaData& metaData, int code);  // for the player
};

}  // namespace commands
