/*
 * Keeps a player's unsent changes and unanswered commands in one store, which belongs to that
 * player and server. Values lie there as lists of value and time, commands as records under their
 * tokens, and this shape alone tells them apart. A command answered late may stay with an "answer"
 * until takeLateAnswers fetches it; it no longer waits then.
 */
#include "commands/journal.h"

#include <algorithm>
#include <vector>

#include "frame/system_context.h"

namespace commands {

Journal::Journal(const frame::SystemContext& context, std::string_view playerId, std::int64_t lastChange)
    : playerId(playerId),
      store_(context.platform->stores->open("journal of " + this->playerId + " for " + context.parameters["serverUrl"].text(), true)),
      lastTime_(lastChange) {
    // Changes left from an earlier run may be later than lastChange, and new ones must be later
    // still.
    for (const auto& [key, change] : values().entries()) lastTime_ = std::max(lastTime_, change[1].toInt64());
}

void Journal::changed(std::string_view key, const base::Value& value, std::int64_t serverTime) {
    // After 5000, a clock at 4000 gives 5001, and one at 9000 gives 9000.
    lastTime_ = std::max(lastTime_ + 1, serverTime);
    store_.set(key, base::Value::list({value, lastTime_}));
}

base::Value Journal::values() const {
    base::Value values = base::Value::record();
    for (const auto& [key, entry] : store_.all().entries())
        if (entry.isList()) values.set(key, entry);
    return values;
}

base::Value Journal::commands() const {
    base::Value commands = base::Value::list();
    for (auto& [token, entry] : store_.all().entries()) {
        if (!waits(entry)) continue;
        // What was given while somebody logged in may name the device's own player.
        if (entry["args"].has("playerId")) entry.mutableEntries()["args"].set("playerId", playerId);
        commands.push(entry);
    }
    return commands;
}

void Journal::answeredLate(const base::Value& command, const base::Value& answer) {
    const std::string token = command["token"].text();
    command.has("userData") ? store_.set(token, command.copy().set("answer", answer)) : store_.erase(token);
}

base::Value Journal::takeLateAnswers() {
    base::Value late = base::Value::list();
    std::vector<std::string> tokens;
    for (const auto& [token, entry] : store_.all().entries())
        if (entry.has("answer")) {
            late.push(entry);
            tokens.push_back(token);
        }
    store_.erase(tokens);
    return late;
}

void Journal::arrived(const base::Value& values) {
    std::vector<std::string> known;
    // The time decides: a value sent with 5000 and changed at 5001 before the answer came stays
    // for the next post.
    for (const auto& [key, change] : values.entries())
        if (store_.get(key)[1] == change[1]) known.push_back(key);
    store_.erase(known);
}

}  // namespace commands
