/*
 * Takes the program from its first frame to the running game as a chain of start-up steps. The
 * constructor prepares the local store, the splash and the listeners; the first frame then hands
 * the steps to startup_, which goes on when a step reports its task as completed, at once or from
 * a later callback. Configuration comes first, since language, login, parameters and game draw on
 * it. A refresh or relogin runs a shorter chain that repeats the login and the parameters between
 * steps of the game, so testConnection and initFacebookApp must bear being run more than once.
 */
#include "frame/mobile_main.h"

#include <stdexcept>

#include "analytics/zest_bi_events.h"
#include "assets/asset_loader.h"
#include "assets/cms.h"
#include "base/encoding.h"
#include "base/log.h"
#include "base/text.h"
#include "commands/server_communication_manager.h"
#include "frame/device_tuning.h"
#include "frame/hashtable.h"
#include "frame/log.h"
#include "frame/mobile_context.h"
#include "frame/native_dialog_manager.h"
#include "frame/session_locale.h"
#include "frame/system_const.h"
#include "game/zestoria_tag_handlers.h"
#include "localserver/packaged_content.h"
#include "localserver/server.h"
#include "reel/anim_parser.h"
#include "reel/simple_demo_manager.h"
#include "shell/desktop_shell.h"

namespace frame {
namespace {

constexpr std::int64_t splashLength = 2000, backKeyPause = 800;
// Another value here makes openLocalStore empty a device's store at its next start, apart from the
// game's id.
constexpr const char* localStoreVersion = "0.1";

}  // namespace

// The class declares context before startup_ and preLogin_, so both are built on a finished one.
// Keep the members in that order.
MobileMain::MobileMain(platform::Platform& platform, const StartOptions& options)
    : context(platform), options_(options), startup_(context), preLogin_(context) {
    context.log->info(".Main: SS 1 - starting frame 1", this);
    context.startupSeq = &startup_;
    // The login reaches the loading bar, the failure message and the game through these callbacks,
    // so they must be set before testConnection runs it.
    preLogin_.progress = [this] { startup_.incLoader(5); };
    preLogin_.failed = [this](const std::string& problem) { startup_.fail(problem); };
    // What a queue that has lost step still holds goes on under the new login.
    preLogin_.authenticated = [this] {
        // During the first login there is no game yet and so no queue to clear; after a restart
        // there is one.
        if (game_) game_->context.serverCommunicationManager->commandQueue.clearDesynced();
    };
    openLocalStore();
    tuneForDevice(context);
    base::guard("splash", [this] { showSplash(); });
    context.stage->addEventListener(stage::events::enterFrame, base::on<&MobileMain::start>(this));
    context.stage->addEventListener(stage::events::keyDown, base::on<&MobileMain::keyPressed>(this));
    context.stage->addEventListener(SystemContext::GAME_REFRESH_EVENT, base::on<&MobileMain::refresh>(this));
    context.stage->addEventListener(SystemContext::GAME_RELOGIN_EVENT, base::on<&MobileMain::relogin>(this));
}

// Some of these may not be registered at this moment: start takes itself off at the first frame,
// and the two application signals are added after a successful login.
MobileMain::~MobileMain() {
    context.stage->removeEventListener(stage::events::enterFrame, base::on<&MobileMain::start>(this));
    context.stage->removeEventListener(stage::events::keyDown, base::on<&MobileMain::keyPressed>(this));
    context.stage->removeEventListener(SystemContext::GAME_REFRESH_EVENT, base::on<&MobileMain::refresh>(this));
    context.stage->removeEventListener(SystemContext::GAME_RELOGIN_EVENT, base::on<&MobileMain::relogin>(this));
    context.platform->application->activated.remove(base::on<&MobileMain::activated>(this));
    context.platform->application->deactivated.remove(base::on<&MobileMain::deactivated>(this));
    if (splash_) splash_->removeFromParent();
}

// What the device remembers beside the player's values. Another version of it starts anew, but for the game's id.
void MobileMain::openLocalStore() {
    platform::Store& store = context.platform->stores->open("QuillMobile");
    context.sharedObject = &store;
    if (store.get("dbVersion").text() == localStoreVersion) return;
    // Has to be read before the store is cleared. A kept "Quill-Mobile" comes back as
    // "quill-mobile", and an empty one becomes the same.
    const std::string gameId = base::lowerCase(store.get("gameId").text());
    store.clear();
    store.setAll(base::Value::record({{"dbVersion", localStoreVersion}, {"gameId", gameId.empty() ? "quill-mobile" : gameId}}));
}

// The game starts underneath.
void MobileMain::showSplash() {
    splash_ = startup_.picture();
    context.stage->addChild(splash_);
    context.topLayer->visible = false;
    // The start-up goes on during these 2 seconds; the timer only swaps the picture for the top
    // layer.
    splashTime_ = context.platform->timers->after(splashLength, [this] {
        // The exchange empties splash_ first, so the destructor won't remove the picture a second
        // time.
        std::exchange(splash_, nullptr)->removeFromParent();
        context.topLayer->visible = true;
    });
}

void MobileMain::start() {
    // This event comes with each frame, so without the removal the next one would begin the
    // sequence again.
    context.stage->removeEventListener(stage::events::enterFrame, base::on<&MobileMain::start>(this));
    // A step has to complete its task or report a failure, or the chain stands still. The last
    // one, startGame, does so in runStartScript, once the script has been loaded and processed.
    startup_.startSequence({
        [this] {
            startup_.initLoadBar();
            context.startupTasks->taskCompleted();
        },
        base::on<&MobileMain::loadConfig>(this),
        base::on<&MobileMain::loadLocaleData>(this),
        base::on<&MobileMain::testConnection>(this),
        base::on<&MobileMain::initFacebookApp>(this),
        base::on<&MobileMain::createSystemObjects>(this),
        base::on<&MobileMain::startGame>(this),
    });
}

std::string MobileMain::packaged(const std::string& file) const {
    const auto text = context.platform->files->read(platform::Folder::package, file);
    if (!text) throw std::runtime_error(file + " is missing");
    return *text;
}

// "gameServer" is the address the packaged configuration is written for. Without a server in the
// options, the one inside the program answers under that address; otherwise the address is
// exchanged for the given one.
void MobileMain::loadConfig() {
    std::string text = packaged("config-app.json");
    base::Value config = base::parseJson(text);
    const std::string prefix = config["gameServer"].text();
    if (prefix.empty()) throw std::runtime_error("config-app.json names no game server");
    if (options_.server.empty()) {
        startLocalServer(prefix);
    } else {
        // Replaced in the raw text and parsed anew, so that other entries which contain the
        // address follow too, not just "gameServer".
        config = base::parseJson(base::replaceAll(text, prefix, options_.server));
        context.networkInfo->setServerIsLocal(base::contains(options_.server, "//localhost") || base::contains(options_.server, "//127."));
    }
    context.mobileContext->config = context.loaderInfo = config;
    context.parameters = config["parameters"];
    // A shell that is already there is kept, and then network and isAndroid stay as they were set
    // before.
    if (!context.nativeShell) {
        context.nativeShell = context.own(std::make_unique<shell::DesktopShell>(context));
        context.network = context.nativeShell->appStore->network;
        context.isAndroid = base::contains(context.platform->device.manufacturer, "Android");
    }
    context.startupTasks->taskCompleted();
    startup_.incLoader(5);
}

// Keeps the progress in "server.db" where it can. When there is no path for the file or opening it
// fails, the server is made again with an empty path, and play goes on without being kept.
void MobileMain::startLocalServer(const std::string& prefix) {
    const platform::Files& files = *context.platform->files;
    const auto open = [&](const std::filesystem::path& database) {
        server_ = std::make_unique<localserver::Server>(database, localserver::packagedContent(files));
    };
    const auto file = files.path(platform::Folder::storage, "server.db");
    if (!file || !base::guard("What is reached now can't be kept", [&] { open(*file); })) open({});
    // The handler uses server_ whenever a request comes, so the server is made before the binding.
    // Each request is answered with the platform's time at that moment.
    context.platform->http->bind(
        prefix, [this](const platform::HttpRequest& request) { return server_->answer(request, context.platform->time->sinceEpoch()); });
}

// Neither file is needed to go on: whatever is missing costs a warning and a default, and the task
// is completed all the same.
void MobileMain::loadLocaleData() {
    const MobileContext& mobile = *context.mobileContext;
    const auto read = [this](const char* file) { return context.platform->files->read(platform::Folder::package, file); };
    SessionLocale locale{.privacyURL = mobile.systemConfiguration("PRIVACY_URL")};
    if (const auto text = read("locale.json"))
        locale = SessionLocale::choose(*text, context.platform->device, mobile.config["enable_locale"].truthy(), locale.privacyURL,
                                       *context.log);
    else
        context.log->warning("Main.localeDataFail failed to load locale.json");
    // If reading or parsing throws, setup isn't reached and the dialogs have just their built-in
    // words. Those are English, so the session's language becomes en_US as well, whatever was
    // chosen above.
    try {
        mobile.nativeDialogManager->setup(base::parseJson(packaged("native_dialog.json")), locale.language);
    } catch (const std::exception&) {
        context.log->warning("Main.nativeDialogFail failed to load native_dialog.json");
        locale.language = "en_US";
    }
    context.language = locale.language;
    context.privacyURL = locale.privacyURL;
    context.startupTasks->taskCompleted();
    startup_.incLoader(5);
}

// Without a real server there is no login: the step passes at once if the offline tutorial is
// enabled and fails otherwise. With one, it ends when the login has succeeded.
void MobileMain::testConnection() {
    base::Value& config = context.mobileContext->config;
    if (!config["useRealServer"].truthy()) {
        if (!config["enableOfflineTutorial"].truthy()) return startup_.fail("the configuration names no server");
        return context.startupTasks->taskCompleted();
    }
    // The completion is taken now and called later, because run answers through the callback.
    preLogin_.run([this, done = context.startupTasks->completion()] {
        // Added after the login, so that a change to the background before it doesn't reach
        // setActive.
        context.platform->application->activated.add(base::on<&MobileMain::activated>(this));
        context.platform->application->deactivated.add(base::on<&MobileMain::deactivated>(this));
        done();
    });
}

void MobileMain::initFacebookApp() {
    const base::Value& config = context.mobileContext->config;
    context.useRealServer = config["useRealServer"].truthy();
    context.localDev = config["localDev"].truthy();
    context.showResourceLoading = true;
    // Offline, these three entries replace the parameters of the configuration altogether, so
    // "baseUrl" and "biTag" are then empty.
    if (!context.useRealServer)
        context.parameters = base::Value::record({{"cmsCodeName", "quill"}, {"cmsEnvironment", "dev"}, {"cmsUseAPI", "false"}});
    context.urlPrefix = context.useRealServer ? context.parameters["baseUrl"].text() : "";
    context.log->info(context.urlPrefix.empty() ? "The base URL comes from the build" : "The base URL comes from the start parameters");
    context.nativeShell->initBI();
    // Has to come after the parameters are settled, since it reads "biTag" from them. In a restart
    // it also follows the new login, so it sees the player of that session.
    startAnalytics();
    context.startupTasks->taskCompleted();
    startup_.incLoader(5);
}

void MobileMain::startAnalytics() {
    // Made once and owned by the context; a restart initializes the same tracker again.
    if (!context.tracker) context.tracker = context.own(std::make_unique<analytics::BITrack>(context));
    context.tracker->markUninitialized();  // after a restart somebody else may play
    // Until a player is known, the device's id stands for the user.
    context.tracker->initialize({.userID = context.playerId.empty() ? context.deviceId : context.playerId,
                                 .appString = context.parameters["biTag"].text(),
                                 .networkID = context.network,
                                 .appVersion = context.platform->device.appVersion,
                                 .flushInterval = 5000,
                                 .viewNetworkID = context.network,
                                 .language = context.language,
                                 .deviceID = context.deviceId});
    analytics::InGameBITracking(context).trackClickedLink(context.mobileContext->isNewUser);
}

// A restart leaves this step out, so the listeners are added once. They must be there before
// startGame, which sends EVENT_LOG_INFO.
void MobileMain::createSystemObjects() {
    context.dispatcher->addKeyListener(SystemConst::EVENT_LOG_INFO,
                                       [this](const std::string&, const base::Value& value) { context.log->info(value.text()); });
    context.dispatcher->addKeyListener("init.countdown", [this](const std::string&, const base::Value& value) {
        context.log->info(".watchInitCountdown: SS 10 - " + value.text(), &startup_);
    });
    const Hashtable& config = *context.config;
    // Only frame's own Log takes these settings; another implementation behind the pointer is left
    // as it is.
    if (auto* log = dynamic_cast<Log*>(context.log))
        log->init(config.getBoolean(SystemConst::KEY_SHOW_LOG_TIME, true), config.getBoolean(SystemConst::KEY_SHOW_LOG_LINE_NUMBERS, true),
                  config.getBoolean(SystemConst::KEY_SHOW_LOG_IN_CONSOLE, true), {}, false);
    context.startupTasks->taskCompleted();
}

void MobileMain::startGame() {
    startup_.logVersion();
    context.dispatcher->dispatchKeyEvent(SystemConst::EVENT_LOG_INFO, "StartupSequence.startGame: SS 2 - starting frame 2");
    analytics::ZestBIEvents(context).logClientLoadStarted();
    analytics::ZestBIEvents(context).logGameLoadStart("map_initialize");
    context.dispatcher->once("map.init", [this] { analytics::ZestBIEvents(context).logGameLoadEnd("map_initialize"); });
    // Must listen before the script is processed, because the script's request for the frame
    // "game" is what creates the game.
    context.dispatcher->addKeyListener("tags.frame.missing", base::on<&MobileMain::buildGame>(this));
    context.demoMgr->start();
    context.cms->init("zestoria", "dev", [this] {
        context.assetLoader->load({.url = context.cms->getFileUri("reel/zestoriaCorvane.xml")},
                                  base::on<&MobileMain::runStartScript>(this));
    });
}

void MobileMain::runStartScript(const assets::LoadItem& script) {
    // The task stays open here, so the chain doesn't go on. "missing_files" is also a name for
    // which NativeDialogManager has words without its own file.
    if (!script.error.empty()) return startup_.fail(script.error, "missing_files");
    context.animParser->processString(script.data);
    context.startupTasks->taskCompleted();
}

// The start script asks for the steps of the game.
void MobileMain::buildGame(const std::string&, const base::Value& frame) {
    // Other frames are ignored, and a second request for "game" must not build another one. The
    // context owns the object; game_ only points to it.
    if (frame.text() != "game" || game_) return;
    game_ = context.own(std::make_unique<game::ZestoriaTagHandlers>(context));
    context.nativeShell->initialize();
    startup_.incLoader(5);
}

// Does nothing before the game is built, since most of these steps belong to it. Configuration,
// language and server stay as the first start left them. The flag is set first so that the steps
// can tell a relogin from a refresh.
void MobileMain::restart(bool relogin) {
    if (!game_) return;
    context.isSomaGameRelogin = relogin;
    startup_.startSequence({
        base::on<&game::Restart::handleGameRestartBegin>(&game_->restart),
        base::on<&MobileMain::testConnection>(this),
        base::on<&MobileMain::initFacebookApp>(this),
        base::on<&game::Restart::handleGameRelogin>(&game_->restart),
        base::on<&game::Restart::reloadContent>(&game_->restart),
        base::on<&game::Restart::handleGameRestartComplete>(&game_->restart),
    });
}

// The back key never leaves the game by itself. It works like a finger that is slow: one press in 800 ms.
void MobileMain::keyPressed(stage::Event& event) {
    if (event.keyCode != stage::keys::back && event.keyCode != stage::keys::escape) return;
    // Done even for a press that is then ignored, so that the platform's own reaction stays out in
    // that case too.
    event.preventDefault();
    if (backKeyPause_.running()) return;
    if (context.nativeShell && !startup_.isStartupSequenceShowing()) context.nativeShell->backKey.handleBackButton();
    // The timer has nothing to do but run. With presses at 0, 500 and 900 ms, the second is
    // dropped without prolonging the pause, and the third counts because the pause ended at 800.
    backKeyPause_ = context.platform->timers->after(backKeyPause, [] {});
}

// Writes only a change, so a repeated signal leaves the game state untouched.
void MobileMain::setActive(bool active) {
    if (context.gameState->getBoolean(SystemConst::KEY_GAME_ACTIVE) != active)
        context.gameState->setBoolean(SystemConst::KEY_GAME_ACTIVE, active);
}

}  // namespace frame
