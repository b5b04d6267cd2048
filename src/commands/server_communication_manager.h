#pragma once
#include <cstdint>
#include <string>

#include "commands/command_queue.h"
#include "commands/player_command_manager.h"
#include "commands/session.h"

namespace commands {

// Where the server is, from the start parameters.
struct ServerConfig {
    static constexpr const char* FAKE_SERVER_URL = "fake.server.url";  // there is none: the game answers itself from files

    explicit ServerConfig(const base::Value& parameters);

    std::string serverUrl = FAKE_SERVER_URL, authKey = "no.server", authId = "1000000001";  // until the parameters name a server
    std::int64_t serverStartTimeSec = 0;
};

// The road to the game server, from the login to the end of the run. Make it when the login's answer stands in the session.
class ServerCommunicationManager {
public:
    ServerCommunicationManager(frame::SystemContext& context, const Session& session);

    void start() { commandQueue.start(); }
    void updateLastLoginTime(std::int64_t seconds);  // the session holds the answer to a new login

    const ServerConfig serverConfig;
    CommandQueue commandQueue;
    PlayerCommandManager playerCommandManager;

private:
    frame::SystemContext& context_;
    const Session& session_;
};

}  // namespace commands
