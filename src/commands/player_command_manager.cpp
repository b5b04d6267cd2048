/*
 * Turns the player's actions into calls for the command queue and spreads the answers over
 * registered handlers. Each call sent gets handleResponseSuccess and handleLoginMismatch attached,
 * so its answer comes back here. A successful entry goes first to the handlers of its messages,
 * then to those of its results.
 */
#include "commands/player_command_manager.h"

#include <utility>

#include "base/log.h"
#include "base/text.h"
#include "frame/key_dispatcher.h"
#include "frame/system_context.h"

namespace commands {

PlayerCommandManager::Call PlayerCommandManager::makeCall(const ServerApiCall& command, const std::vector<base::Value>& values) {
    const auto call = std::make_shared<CommandCall>(command);
    const std::vector<std::string> names = base::split(command.arguments, " ");
    // Names and values pair up by position, so there must be a value for each name; make checks
    // the count when it is compiled.
    for (std::size_t i = 0; i < names.size(); ++i) call->param(names[i], values[i]);
    return call;
}

void PlayerCommandManager::sendPlayerCommand(const Call& call) {
    const Sent sent = call->apiCall.sent;
    // True for what is neither web nor mobile, and for a mobile simulation; commands marked
    // byPlayers are dropped there.
    const bool simulated = !context_.webVersion && (!context_.mobileVersion || context_.mobileSim);
    if (sent == Sent::byPlayers && simulated) return;
    if (sent != Sent::withoutPlayerId) call->param("playerId", context_.playerId);
    // Both handlers keep a pointer to this manager, which must outlive the calls that it has sent.
    call->onSuccessDataHandler([this](const base::Value& entry, const CommandCall& command) { handleResponseSuccess(entry, &command); });
    call->onFailure(base::on<&PlayerCommandManager::handleLoginMismatch>(this));
    sent == Sent::batched ? queue_.queueCommand(call) : queue_.callCommand(call);
}

void PlayerCommandManager::add(Handlers& handlers, std::string_view key, Handler handler, bool alone) {
    auto& list = handlers[std::string(key)];
    // Drops only the handlers added so far; later ones still join the list.
    if (alone) list.clear();
    list.push_back(std::move(handler));
}

void PlayerCommandManager::addWaitingMessageHandler(std::string_view type, const Handler& handler) {
    addMessageHandler(type, handler);
    // The same handler listens on two ways: to messages of its type, and to the "messages" result,
    // which holds lists by type.
    addResultHandler("messages", [type = std::string(type), handler](const base::Value& messages, const CommandCall* call) {
        if (messages.has(type)) handler(messages[type], call);
    });
}

void PlayerCommandManager::call(const Handlers& handlers, const std::string& key, const base::Value& value, const CommandCall* call) {
    const auto found = handlers.find(key);
    if (found == handlers.end()) return;
    // Runs over a copy, so that a handler may add or replace handlers for the same key. Each has a
    // guard of its own.
    for (const Handler& handler : std::vector(found->second)) base::guard("answer " + key, [&] { handler(value, call); });
}

void PlayerCommandManager::handleResponseSuccess(const base::Value& entry, const CommandCall* command) {
    // With any other status, neither messages nor results are handed on.
    if (entry["status"].toInt() != 0) {
        handleLoginMismatch(entry);
        return;
    }
    for (const auto& [type, messages] : entry["messages"].entries()) call(messageHandlers_, type, messages, command);
    // The player's values come first: other results read and change them.
    const base::Value& result = entry["result"];
    if (result.has("scalars")) call(resultHandlers_, "scalars", result["scalars"], command);
    for (const auto& [key, value] : result.entries())
        if (key != "scalars") call(resultHandlers_, key, value, command);
}

bool PlayerCommandManager::handleLoginMismatch(const base::Value& entry) {
    if (entry["status"].toInt() != loginMismatch) return false;
    context_.log->error(std::string(".handleLoginMismatch: login mismatch detected") + (loginMismatchRefresh ? "." : " - popup disabled."),
                        "PlayerCommandManager");
    // Set before the event, so that its listeners can already read it.
    playsElsewhere = entry["result"] == "elsewhere";
    if (loginMismatchRefresh) context_.dispatcher->dispatchKeyEvent("refresh.needed");
    // With the refresh turned off, a mismatch returns false, just as other failures do.
    return loginMismatchRefresh;
}

}  // namespace commands
