#pragma once
#include <string_view>

#include "base/value.h"
#include "commands/player_command_manager.h"
#include "commands/session.h"

namespace commands {

// Tells the server of values that were set to be kept, each at once. During a restart they gather, and leave with the next one.
class CorvanePlayerData {
public:
    CorvanePlayerData(frame::SystemContext& context, const Session& session, PlayerCommandManager& commands);
    ~CorvanePlayerData();

    void setPlayerString(std::string_view key, std::string_view value) { pending_.set(key, base::Value::list({value, player()})); }
    void sendStrings();

private:
    const base::Value& player() const { return session_.loginResponse["result"]["playerId"]; }

    frame::SystemContext& context_;
    const Session& session_;
    PlayerCommandManager& commands_;
    base::Value pending_ = base::Value::record();  // each with its player: after a restart it may be another one
};

}  // namespace commands
