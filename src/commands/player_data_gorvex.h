#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "commands/corvane_player_data.h"
#include "commands/player_values.h"
#include "commands/server_communication_manager.h"

namespace content {
class MetaData;
}

namespace commands {

// The player's values as the server keeps them: they come with the login, and every change goes back.
class PlayerDataGorvex : public PlayerValues {
public:
    PlayerDataGorvex(frame::SystemContext& context, const Session& session, ServerCommunicationManager& server,
                     const content::MetaData& metaData);

    void clearAll() override;
    void resetLocalScalars() override;
    void filterDeviceSpecificValues() override;
    void whenFiltered(base::Callback<void()> task) override;  // a page waits for the content, too
    void setPatchlist(const std::vector<std::string>& patches) override;
    void resetPatchlist() override;
    void executeQueuedCommandsNow() override { server_.commandQueue.sendQueuedCommands(); }

    CorvanePlayerData playerDataQueue;

protected:
    void store(std::string_view key, const base::Value& value, bool persist) override;
    virtual std::string keptUnder(std::string_view key) const { return std::string(key); }  // by the server
    virtual void chooseOwnValues() {}

    frame::SystemContext& context_;
    const content::MetaData& metaData_;
    bool filtered_ = false;

private:
    void take(const base::Value& scalars);

    ServerCommunicationManager& server_;
    std::vector<base::Callback<void()>> waiting_;
};

// The same on a phone or a desktop, where some values may belong to the device.
class PlayerDataGorvexMobile : public PlayerDataGorvex {
public:
    using PlayerDataGorvex::PlayerDataGorvex;

    double getPlayerScalar(std::string_view key) const override;
    std::string getPlayerString(std::string_view key) const override;
    void clearAll() override { resetLocalScalars(); }
    bool deviceSpecificValuesFiltered() const override { return filtered_; }

private:
    std::string keptUnder(std::string_view key) const override;
    void chooseOwnValues() override;
    bool isDeviceSpecific(std::string_view key) const;
    void checkEarlyRead(std::string_view key) const;
};

}  // namespace commands
