#include "commands/server_communication_manager.h"

#include "commands/fake_game_server.h"
#include "frame/system_context.h"

namespace commands {

ServerConfig::ServerConfig(const base::Value& parameters) : serverStartTimeSec(parameters["serverStartTimeSec"].toInt64()) {
    if (!parameters["serverUrl"].truthy()) return;
    serverUrl = parameters["serverUrl"].text();
    authKey = parameters["authKey"].text();
    authId = parameters["authId"].text();
}

ServerCommunicationManager::ServerCommunicationManager(frame::SystemContext& context, const Session& session)
    : serverConfig(context.parameters),
      commandQueue(context, serverConfig.serverUrl),
      playerCommandManager(context, commandQueue),
      context_(context),
      session_(session) {
    context.log->info("Server URL is " + serverConfig.serverUrl);
    context.playerId = serverConfig.authId;
    context.authKey = serverConfig.authKey;
    if (serverConfig.serverUrl == ServerConfig::FAKE_SERVER_URL)
        context.platform->http->bind(serverConfig.serverUrl, [fake = FakeGameServer(*context.platform, context.urlPrefix)](
                                                                 const platform::HttpRequest& request) { return fake.answer(request); });
    if (context.serverClock->curServerTime() == 0) context.serverClock->reset(serverConfig.serverStartTimeSec);  // nobody has logged in
    updateLastLoginTime(session.lastLoginTimeSec);
}

void ServerCommunicationManager::updateLastLoginTime(std::int64_t seconds) {
    playerCommandManager.playsElsewhere = false;
    const base::Value& login = session_.loginResponse["result"];
    const std::int64_t lastChange = login["liveness"]["lastChange"].toInt64();
    commandQueue.beginSession(seconds,
                              login["keepsValues"].truthy() ? std::make_shared<Journal>(context_, context_.playerId, lastChange) : nullptr);
}

}  // namespace commands
