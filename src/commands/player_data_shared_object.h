#pragma once
#include "commands/player_command_manager.h"
#include "commands/player_values.h"
#include "platform/stores.h"

namespace commands {

// The player's values on this device, for a game without a server.
class PlayerDataSharedObject : public PlayerValues {
public:
    PlayerDataSharedObject(frame::SystemContext& context, PlayerCommandManager& commands);

    double getPlayerScalar(std::string_view key) const override;
    std::string getPlayerString(std::string_view key) const override;
    void clearAll() override;
    void resetLocalScalars() override {}

private:
    void store(std::string_view key, const base::Value& value, bool persist) override;
    void save();

    platform::Store& file_;
    base::Value unpersisted_ = base::Value::record();  // texts of this run; they hide what is kept under their keys
};

}  // namespace commands
