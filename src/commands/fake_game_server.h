#pragma once
#include <string>

#include "platform/http.h"
#include "platform/platform.h"

namespace commands {

// Stands in for the game server where there is none: it answers each command from a file of the package,
// "fakeResponses/player.login.txt", and any other one with an empty success.
class FakeGameServer {
public:
    FakeGameServer(const platform::Platform& platform, std::string urlPrefix) : platform_(platform), urlPrefix_(std::move(urlPrefix)) {}

    platform::Http::LocalAnswer answer(const platform::HttpRequest& request) const;

private:
    const platform::Platform& platform_;
    const std::string urlPrefix_;
};

}  // namespace commands
