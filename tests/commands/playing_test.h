#pragma once
#include <memory>
#include <string>

#include "commands/player_data_gorvex.h"
#include "commands/player_loader.h"
#include "content/meta_data.h"
#include "frame/key_dispatcher.h"
#include "frame/mobile_context.h"
#include "frame/string_utils.h"
#include "start/pre_login.h"
#include "tests/commands/game_server_test.h"

namespace commands {

// The same with somebody who has logged in and plays.
struct PlayingTest : GameServerTest {
    PlayingTest() { logIn(); }
    ~PlayingTest() override { leave(); }

    // As the start-up does it, or a restart in place.
    void logIn() {
        if (game) game->server.commandQueue.endSession();
        context->mobileContext->config.set("healthCheckUrl", "http://game/health");
        const auto preLogin = std::make_shared<start::PreLogin>(*context);
        preLogin->authenticated = [this] {
            if (game) game->server.commandQueue.clearDesynced();
        };
        bool done = false;
        preLogin->failed = [&](const std::string&) { preLogin->run([&] { done = true; }); };  // the player asks again
        preLogin->run([&] { done = true; });
        for (int frames = 0; !done && frames < 6000; ++frames) pass(0.1);
        ASSERT_TRUE(done);
        const base::Value login = base::parseJson(frame::StringUtils::unescape(context->parameters["playerLoginResponse"].text()));
        session.loginResponse = base::Value::record({{"status", login["status"]}, {"result", login}});
        session.lastLoginTimeSec = login["liveness"]["lastLoginTime"].toInt64();
        if (game) {
            game->server.updateLastLoginTime(session.lastLoginTimeSec);
            game->values.resetLocalScalars();
        } else {
            game = std::make_unique<Game>(*context, session);
            game->server.start();
        }
        game->loader.processLoginResponse();
        if (beforeContent) beforeContent();
        game->metaData.read({{"test", base::parseJson("{\"content\": {\"objects\": " + content + "}}")}});
        game->values.filterDeviceSpecificValues();
        batches.clear();
    }
    void leave() { game.reset(); }
    void startAgain() override {
        leave();
        GameServerTest::startAgain();
        logIn();
    }

    double known(const std::string& key) { return server.records.value(context->playerId, key).number(); }  // by the server

    struct Game {
        Game(frame::SystemContext& context, Session& session)
            : metaData(*context.log),
              server(context, session),
              values(context, session, server, metaData),
              loader(context, session, server, values, metaData) {}
        content::MetaData metaData;
        ServerCommunicationManager server;
        PlayerDataGorvexMobile values;
        PlayerLoader loader;
    };
    Session session;
    std::unique_ptr<Game> game;
    std::string content = "{}";  // sheets, read after the login
    std::function<void()> beforeContent;
};

}  // namespace commands
