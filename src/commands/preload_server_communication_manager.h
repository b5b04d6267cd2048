#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "base/callback.h"
#include "base/value.h"

namespace frame {
class SystemContext;
}

namespace commands {

// Speaks to the game server before the game and its command queue exist: single commands, for the login and what comes before
// it. One object carries one call at a time; its callbacks may make the next one. Letting go of the object ends its call.
//
// A server that can't be reached is asked again until it answers. A command that it refuses goes to `failureCallback`; without
// one a dialog offers to try again, so that `callback` always comes in the end.
class PreloadServerCommunicationManager {
public:
    // Gets the whole reply: {protocolVersion, serverTimestamp, serverTime, data: [{status, result, messages}]}.
    using Callback = base::Callback<void(const base::Value& reply)>;

    // The address is "serverUrl" of the context's parameters.
    explicit PreloadServerCommunicationManager(frame::SystemContext& context);
    ~PreloadServerCommunicationManager();

    void call(const base::Value& args, std::string_view action, std::string_view authKey, std::string_view requestToken, Callback callback,
              Callback failureCallback = {});

private:
    struct Call;
    frame::SystemContext& context_;
    std::unique_ptr<Call> call_;
};

// Proves to the server who is asking: the id and an end, signed with the player's secret. `serverTime` is in seconds.
struct CryptographyUtil {
    static std::string generateRequestToken(std::string_view id, std::string_view secret, std::int64_t serverTime);
};

}  // namespace commands
