#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/callback.h"
#include "base/value.h"
#include "frame/retry.h"
#include "platform/http.h"

namespace frame {
class SystemContext;
}

namespace commands {

class Journal;

// Speaks to the game server before the game and its command queue exist: single commands, for the login and what comes before
// it. One object carries one call at a time; its callbacks may make the next one. Letting go of the object ends its call.
//
// A server that can't be reached is asked again until it answers, and the player is told. So is one that refuses the command,
// unless the caller has a failure callback.
class PreloadServerCommunicationManager {
public:
    // Gets the whole reply: {protocolVersion, serverTimestamp, serverTime, hasSite, data: [{status, result, messages}]}.
    using Callback = base::Callback<void(const base::Value& reply)>;

    // The address is "serverUrl" of the context's parameters.
    explicit PreloadServerCommunicationManager(frame::SystemContext& context);

    void call(const base::Value& args, std::string_view action, std::string_view authKey, std::string_view requestToken, Callback callback,
              Callback failureCallback = {});
    // Brings what a player has done and the server doesn't know yet.
    void sendJournal(const std::shared_ptr<Journal>& journal, const std::string& authKey, base::Callback<void()> callback);
    void cancel();

private:
    void begin(platform::HttpRequest request, Callback callback, Callback failureCallback);
    bool succeeded(const base::Value& reply) const;
    void send();
    void answered(const platform::HttpAnswer& answer);

    frame::SystemContext& context_;
    platform::HttpRequest request_;
    std::optional<std::size_t> journalled_;  // so many commands of a journal are on their way
    Callback callback_, failureCallback_;
    std::shared_ptr<frame::Retry> retry_;
    std::shared_ptr<platform::Http::Request> inFlight_;
};

}  // namespace commands
