#pragma once
#include <memory>
#include <string>

#include "frame/pre_login.h"
#include "frame/startup_sequence.h"
#include "frame/system_context.h"

namespace assets {
struct LoadItem;
}
namespace game {
class ZestoriaTagHandlers;
}
namespace localserver {
class Server;
}

namespace frame {

struct StartOptions {
    std::string server;  // address of a game server; empty: the one inside the program
};

// The program from its first frame on: it makes the contexts, reads its configuration, chooses the language, finds its server, logs
// in, and hands over to the game.
class MobileMain : public base::Object {
public:
    MobileMain(platform::Platform& platform, const StartOptions& options);
    ~MobileMain() override;

    SystemContext context;

private:
    void openLocalStore();
    void showSplash();
    void start();

    // The steps of the start-up, in their order
    void loadConfig();
    void loadLocaleData();
    void testConnection();
    void initFacebookApp();  // sets the start parameters
    void createSystemObjects();
    void startGame();  // by the script "zestoriaCorvane"
    void runStartScript(const assets::LoadItem& script);
    void buildGame(const std::string& key, const base::Value& frame);

    // A new session in the running game; a relogin keeps its content.
    void refresh() { restart(false); }
    void relogin() { restart(true); }
    void restart(bool relogin);

    void startAnalytics();
    void startLocalServer(const std::string& prefix);
    std::string packaged(const std::string& file) const;  // throws when it is missing
    void keyPressed(stage::Event& event);
    void activated() { setActive(true); }
    void deactivated() { setActive(false); }
    void setActive(bool active);

    const StartOptions options_;
    std::unique_ptr<localserver::Server> server_;
    StartupSequence startup_;
    PreLogin preLogin_;
    game::ZestoriaTagHandlers* game_ = nullptr;  // until the start script asks for it
    std::shared_ptr<stage::Bitmap> splash_;
    platform::Timers::Timer splashTime_, backKeyPause_;
};

}  // namespace frame
