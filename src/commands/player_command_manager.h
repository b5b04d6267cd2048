#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "commands/command_queue.h"

namespace commands {

// Sends what the player does, and hands each part of the server's answers to whoever handles it.
class PlayerCommandManager {
public:
    using Call = CommandQueue::Call;
    // `call` is null for what came with the login.
    using Handler = base::Callback<void(const base::Value& value, const CommandCall* call)>;

    PlayerCommandManager(frame::SystemContext& context, CommandQueue& queue) : context_(context), queue_(queue) {}

    // commands.send<PLAYER_PAY_TOLL>(gate->uid, tokens);
    template <const ServerApiCall& command, class... Values>
    void send(Values&&... values) {
        sendPlayerCommand(make<command>(std::forward<Values>(values)...));
    }
    // The same in two steps, for who wants to know how it went: the call's own handlers come before those below.
    template <const ServerApiCall& command, class... Values>
    static Call make(Values&&... values) {
        static_assert(command.argumentCount() == sizeof...(values), "the command has other arguments");
        return makeCall(command, {base::Value(std::forward<Values>(values))...});
    }
    void sendPlayerCommand(const Call& call);

    // Messages come in lists, [{message: …}, …], by their type; results by their key. Messages are handled first.
    void addMessageHandler(std::string_view type, Handler handler) { add(messageHandlers_, type, std::move(handler), false); }
    // The same for messages of which only the game counts what they bring. Those of the time when nobody played come with the login: as a
    // result, since the player's values hold by then what the server has counted.
    void addWaitingMessageHandler(std::string_view type, const Handler& handler);
    void addResultHandler(std::string_view key, Handler handler, bool overrideExistingCallback = false) {
        add(resultHandlers_, key, std::move(handler), overrideExistingCallback);
    }
    void handleResponseSuccess(const base::Value& entry, const CommandCall* call = nullptr);

    bool loginMismatchRefresh = true;  // the player is asked to start anew when somebody else has logged in as the same one
    bool playsElsewhere = false;       // that was himself, on another device

private:
    using Handlers = std::map<std::string, std::vector<Handler>, std::less<>>;

    static Call makeCall(const ServerApiCall& command, const std::vector<base::Value>& values);
    static void add(Handlers& handlers, std::string_view key, Handler handler, bool alone);
    static void call(const Handlers& handlers, const std::string& key, const base::Value& value, const CommandCall* call);
    bool handleLoginMismatch(const base::Value& entry);

    frame::SystemContext& context_;
    CommandQueue& queue_;
    Handlers messageHandlers_, resultHandlers_;
};

}  // namespace commands
