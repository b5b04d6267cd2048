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

    void setPlayerString(std::string_view key, std::string_view value) { pending_.set(key, value); }
    void sendStrings();

private:
    frame::SystemContext& context_;
    const Session& session_;
    PlayerCommandManager& commands_;
    base::Value pending_ = base::Value::record();
};

}  // namespace commands
