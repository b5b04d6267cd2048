#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "frame/interfaces.h"
#include "frame/system_context.h"
#include "start/pre_login.h"
#include "start/startup_sequence.h"

namespace game {
class CorvaneContext;
class ZestoriaTagHandlers;
}  // namespace game

namespace start {

struct StartOptions {
    std::string server{};                                   // address of a game server; empty: the one inside the program
    base::Value parameters{};                               // what the page around the game sets of the start parameters
    std::function<void(std::string_view key)> witness{};    // hears every event of the game's bus
    std::function<void(std::string_view line)> complain{};  // hears each warning and error
    int percentLoaded = 0;                                  // of all there is to load, as the load screen has shown before the first frame
    bool forDevelopers = true;                              // they may open the console
};

// The program from its first frame on: it makes the contexts, reads its configuration, chooses the language, finds its server, logs
// in, and hands over to the game.
class MobileMain : public base::Object, public frame::ILoader {
public:
    MobileMain(platform::Platform& platform, const StartOptions& options);
    ~MobileMain() override;

    frame::SystemContext context;

    void loadResource(std::string_view url, int timeout, bool skipCache = false) override;

private:
    void openLocalStore();
    void showSplash();
    void start();

    // The steps of the start-up, in their order
    void loadConfig();
    void loadLocaleData();
    void openProgress();
    void testConnection();
    void initFacebookApp();  // sets the start parameters
    void createSystemObjects();
    void makeConsole();
    void addGameWords(game::CorvaneContext& game);
    void finishStartupSequence();  // of a restart, too
    void startGame();              // by the script "zestoriaCorvane"
    void waitForGame();            // until the player can play

    // The start script asks for the steps of the engine ("core") and of the game ("game").
    void watchTagsFrameMissing(const std::string& key, const base::Value& frame);
    void watchMapInit();

    // A new session in the running game; a relogin keeps its content.
    void refresh() { initRestartupSequence(false); }
    void relogin() { initRestartupSequence(true); }
    void initRestartupSequence(bool relogin);

    void startAnalytics();
    void trackClickedLink(bool fromStart);
    bool startLocalServer(const std::string& prefix);     // true when something of its progress was damaged
    std::string packaged(const std::string& file) const;  // throws when it is missing
    void keyPressed(stage::Event& event);
    void onActivate() { setActive(true); }
    void onDeactivate() { setActive(false); }
    void setActive(bool active);

    const StartOptions options_;
    StartupSequence startup_;
    PreLogin preLogin_;
    game::ZestoriaTagHandlers* tagHandlers_ = nullptr;  // until the start script asks for it
    bool waitsForGame_ = false;
    std::weak_ptr<stage::Bitmap> splash_;  // while it shows
    platform::Timers::Timer splashTime_, backKeyPause_;
};

}  // namespace start
