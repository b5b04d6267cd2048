/*
 * Brings the program from its first frame to the running game, and through a restart in place when
 * the player refreshes or logs in again. The constructor ties callbacks and listeners to the
 * context; the first frame then hands an ordered list of steps to the startup sequence. Steps
 * share their results through the context and report the end of their work to its startup tasks,
 * some at once, others from a later callback. A restart runs a shorter list that uses some of the
 * same steps again, so these must bear being called more than once.
 */
#include "start/mobile_main.h"

#include <stdexcept>

#include "analytics/zest_bi_events.h"
#include "assets/asset_loader.h"
#include "base/encoding.h"
#include "base/log.h"
#include "base/text.h"
#include "commands/authentication_manager.h"
#include "commands/server_communication_manager.h"
#include "content/patch_manager.h"
#include "debug/debug_command_processor.h"
#include "debug/debug_console.h"
#include "debug/metadata_visualizer.h"
#include "debug/zestoria_debug_commands.h"
#include "frame/hashtable.h"
#include "frame/localization_utils.h"
#include "frame/log.h"
#include "frame/mobile_context.h"
#include "frame/native_dialog_manager.h"
#include "frame/system_const.h"
#include "game/zestoria_tag_handlers.h"
#include "localserver/network.h"
#include "localserver/packaged_content.h"
#include "localserver/server.h"
#include "reel/anim_control.h"
#include "reel/events.h"
#include "reel/loading.h"
#include "reel/simple_demo_manager.h"
#include "screens/shell_link.h"
#include "shell/android_shell.h"
#include "shell/desktop_shell.h"
#include "shell/ios_shell.h"
#include "start/device_tuning.h"
#include "start/program.h"
#include "start/session_locale.h"

namespace start {
namespace {

// Both in milliseconds, as the timers take them.
constexpr std::int64_t splashLength = 2000, backKeyPause = 800;
constexpr const char* SHARED_OBJ_VER = "0.1";  // of what "QuillMobile" holds

using Shell = std::unique_ptr<shell::INativeShell>;
using MakeShell = Shell (*)(frame::SystemContext&);

// By the maker of the device, and on phones by the store that the game came from. Null where nobody has made one.
Shell createInstanceByPlatform(MakeShell desktop, MakeShell ios, MakeShell android, frame::SystemContext& context) {
    using namespace shell::AppStoreConsts;
    const std::string& maker = context.platform->device.manufacturer;
    // Compares with the network in the context, which the constructor sets long before loadConfig
    // asks for a shell.
    const auto from = [&](const shell::AppStore& store) { return context.network == store.network; };
    // This test has to come first: storeOf gives a computer the network of googlePlay, so the test
    // for Android below would fit it too.
    if (desktop && !base::contains(maker, "iOS") && !base::contains(maker, "Android")) return desktop(context);
    if (ios && from(iTunes)) return ios(context);
    if (android && (from(googlePlay) || from(amazon))) return android(context);
    return nullptr;
}

// Tells apart only a web page and a maker with "iOS" in its name. Everything else, a desktop
// computer included, counts as googlePlay.
const shell::AppStore& storeOf(const platform::DeviceProfile& device) {
    if (device.webVersion) return shell::AppStoreConsts::facebook;
    return base::contains(device.manufacturer, "iOS") ? shell::AppStoreConsts::iTunes : shell::AppStoreConsts::googlePlay;
}

Shell makeDesktopShell(frame::SystemContext& context) {
    if (context.webVersion) return std::make_unique<shell::NativeShell>(context);  // a page has no store
    return std::make_unique<shell::DesktopShell>(context);
}
Shell makeIosShell(frame::SystemContext& context) { return std::make_unique<shell::IOSShell>(context); }
Shell makeAndroidShell(frame::SystemContext& context) { return std::make_unique<shell::AndroidShell>(context); }

const char* word(bool flag) { return flag ? "true" : "false"; }

}  // namespace

// Only prepares: the sequence itself waits for the first enterFrame event, which calls start. What
// is bound to this object here is taken off again in the destructor.
MobileMain::MobileMain(platform::Platform& platform, const StartOptions& options)
    : context(platform), options_(options), startup_(context), preLogin_(context) {
    context.dispatcher->witness = options.witness;
    // Only frame::Log has this hook. With another kind of log the cast gives null and the option
    // has no effect.
    if (auto* const log = dynamic_cast<frame::Log*>(context.log)) log->complain = options.complain;
    context.log->info(".Main: SS 1 - starting frame 1", this);
    context.startupSeq = &startup_;
    preLogin_.progress = [this] { startup_.incLoader(5); };
    preLogin_.failed = [this](const std::string& problem) { startup_.fail(problem); };
    // What a queue that has lost step still holds goes on under the new login.
    preLogin_.authenticated = [this] {
        // The command queue belongs to the game's tag handlers, which don't exist yet at the first
        // login of a start. So this matters only for logins after the game has come up.
        if (tagHandlers_) tagHandlers_->context.serverCommunicationManager->commandQueue.clearDesynced();
    };
    preLogin_.loggedIn = [this] {
        // Before startAnalytics has run there is no tracker, and that method reports the link
        // itself, with true. Logins after it are reported here, with false.
        if (context.tracker) trackClickedLink(false);
    };
    tuneForDevice(context);
    context.isAndroid = base::contains(platform.device.manufacturer, "Android");
    context.network = storeOf(platform.device).network;
    // A start that already stands at some percent gets no splash. The same number goes to the
    // loading bar in start.
    if (options.percentLoaded == 0) base::guard("splash", [this] { showSplash(); });
    context.stage->addEventListener(stage::events::enterFrame, base::on<&MobileMain::start>(this));
    context.stage->addEventListener(stage::events::keyDown, base::on<&MobileMain::keyPressed>(this));
    context.stage->addEventListener(frame::SystemContext::GAME_REFRESH_EVENT, base::on<&MobileMain::refresh>(this));
    context.stage->addEventListener(frame::SystemContext::GAME_RELOGIN_EVENT, base::on<&MobileMain::relogin>(this));
}

// The stage and the application would go on calling listeners bound to this object, so each one is
// taken off here. The one for enterFrame is still there if the program ends before its first
// frame, and those for activation are added only after a login.
MobileMain::~MobileMain() {
    context.dispatcher->fallSilent();
    context.stage->removeEventListener(stage::events::enterFrame, base::on<&MobileMain::start>(this));
    context.stage->removeEventListener(stage::events::keyDown, base::on<&MobileMain::keyPressed>(this));
    context.stage->removeEventListener(frame::SystemContext::GAME_REFRESH_EVENT, base::on<&MobileMain::refresh>(this));
    context.stage->removeEventListener(frame::SystemContext::GAME_RELOGIN_EVENT, base::on<&MobileMain::relogin>(this));
    context.platform->application->activated.remove(base::on<&MobileMain::onActivate>(this));
    context.platform->application->deactivated.remove(base::on<&MobileMain::onDeactivate>(this));
    // splash_ doesn't keep the picture alive, so it may be gone by now.
    if (const auto splash = splash_.lock()) splash->removeFromParent();
}

void MobileMain::loadResource(std::string_view url, int /*timeout*/, bool skipCache) {
    context.assetLoader->loadText("", url, {}, true, skipCache);
}

// What the device remembers beside the player's values. Another version of it starts anew, but for the game's id.
void MobileMain::openLocalStore() {
    platform::Store& store = context.platform->stores->open("QuillMobile");
    context.sharedObject = &store;
    if (store.get("dbVersion").text() == SHARED_OBJ_VER) return;
    // Has to be read before the store is cleared. An old store with the id "ABC" comes out holding
    // just the current version and "abc"; an empty id becomes "quill-mobile".
    const std::string gameId = base::lowerCase(store.get("gameId").text());
    store.clear();
    store.setAll(base::Value::record({{"dbVersion", SHARED_OBJ_VER}, {"gameId", gameId.empty() ? "quill-mobile" : gameId}}));
}

// The game starts underneath.
void MobileMain::showSplash() {
    const auto picture = startup_.picture();
    splash_ = picture;
    context.stage->addChild(picture);
    // Hidden until the timer fires, and shown again right before the fade, so that the fading
    // picture uncovers it.
    context.topLayer->visible = false;
    splashTime_ = context.platform->timers->after(splashLength, [this] {
        context.topLayer->visible = true;
        startup_.fadeOut(splash_.lock());
    });
}

void MobileMain::start() {
    // The listener goes first, or the next frame would begin the whole sequence again.
    context.stage->removeEventListener(stage::events::enterFrame, base::on<&MobileMain::start>(this));
    // The order carries meaning. loadConfig supplies the configuration and the shell that later
    // steps use, loadLocaleData the language and the dialogs, and openProgress opens the stores
    // and binds the local server before testConnection logs in. Analytics, in initFacebookApp,
    // wants the language and the player's id, so it follows them all.
    startup_.startSequence({
        [this] {
            startup_.initLoadBar();
            startup_.updateLoaderMc(options_.percentLoaded);
            context.startupTasks->taskCompleted();
        },
        base::on<&MobileMain::loadConfig>(this),
        base::on<&MobileMain::loadLocaleData>(this),
        base::on<&MobileMain::openProgress>(this),
        base::on<&MobileMain::testConnection>(this),
        base::on<&MobileMain::initFacebookApp>(this),
        base::on<&MobileMain::createSystemObjects>(this),
        base::on<&MobileMain::finishStartupSequence>(this),
        base::on<&MobileMain::startGame>(this),
        base::on<&MobileMain::waitForGame>(this),
    });
}

// Throws where the package lacks the file, with its name in the message. loadLocaleData catches
// that for the dialogs and carries on, while loadConfig lets it through, since nothing works
// without the configuration.
std::string MobileMain::packaged(const std::string& file) const {
    const auto text = context.platform->files->read(platform::Folder::package, file);
    if (!text) throw std::runtime_error(file + " is missing");
    return *text;
}

void MobileMain::loadConfig() {
    std::string text = packaged("config-app.json");
    base::Value config = base::parseJson(text);
    const std::string prefix = config["gameServer"].text();
    if (prefix.empty()) throw std::runtime_error("config-app.json names no game server");
    // An empty option keeps the packaged prefix, and openProgress then binds this prefix to the
    // server inside the program.
    if (!options_.server.empty()) {
        // Replaced in the raw text and parsed anew, so that every value with this prefix moves
        // along, not just "gameServer": with prefix P and server S, "P/cms" becomes "S/cms".
        config = base::parseJson(base::replaceAll(text, prefix, options_.server));
        context.networkInfo->setServerIsLocal(base::contains(options_.server, "//localhost") || base::contains(options_.server, "//127."));
    }
    context.mobileContext->config = context.loaderInfo = config;
    // The packaged parameters go in first, so a start option of the same name overrides them.
    context.parameters = config["parameters"];
    for (const auto& [name, value] : options_.parameters.entries()) context.parameters.set(name, value);
    // Logins change those, but not what the site has said: "authId" names the player's account, and "authKey" proves it to a server
    // elsewhere. The one inside the program has an account for every name.
    base::Value site = options_.parameters.copy();
    // Done on the copy, so the start options keep what was handed in.
    if (options_.server.empty()) site.erase("authKey");
    if (options_.server.empty() && site["authId"].truthy()) site.set("authId", localserver::accountNamed(site["authId"].text()));
    config.set("site", site);
    // A shell that is there already stays.
    if (!context.nativeShell)
        context.nativeShell = context.own(createInstanceByPlatform(makeDesktopShell, makeIosShell, makeAndroidShell, context));
    context.startupTasks->taskCompleted();
    startup_.incLoader(5);
}

// What is there and can't be read must not look like the game of a new player.
void MobileMain::openProgress() {
    context.platform->stores->openFiles();
    // Needs the store files open, so it follows openFiles.
    openLocalStore();
    bool lost = context.platform->stores->haveLost();
    // The call has to stand left of the "||": on the right it would be skipped once a store is
    // known to be damaged, and the game would have no server to talk to.
    if (options_.server.empty()) lost = startLocalServer(context.mobileContext->config["gameServer"].text()) || lost;
    // Relies on loadLocaleData, which has set up the dialogs one step earlier. It only informs:
    // the start goes on with what is left.
    if (lost) context.mobileContext->nativeDialogManager->showNativeDialog("progress_damaged");
    context.startupTasks->taskCompleted();
}

// The platform keeps it: what a program sends with its last breath still arrives. Gives whether progress is lost: also where a file that
// was there doesn't know who has played on this device.
bool MobileMain::startLocalServer(const std::string& prefix) {
    const platform::Platform& platform = *context.platform;
    // Gives no path where the storage folder can't be reached. Without one there is nowhere to
    // keep progress, so the start is broken off with an exception.
    const auto file = platform.files->path(platform::Folder::storage, "server.db");
    if (!file) throw platform::DatabaseError("The folder of the game's progress can't be entered.");
    std::error_code ignored;  // the database tells what is wrong with the folder
    std::filesystem::create_directories(file->parent_path(), ignored);
    // Looked up before the server opens the file. Only a database that was there before can have
    // forgotten its player; on a new device the name stays empty and nothing counts as lost.
    const std::string player =
        std::filesystem::exists(*file, ignored) ? commands::AuthenticationManager::rememberedPlayer(*platform.stores) : "";
    const auto server = std::make_shared<localserver::Server>(*file, localserver::packagedContent(*platform.files));
    // The server is held by shared pointer, here and in recallPlayer, and lives as long as either
    // function does. Neither captures this object, so requests can still be answered after it is
    // gone. The clock is held by reference and must outlive the handler.
    platform.http->bind(prefix, [server, &time = *platform.time](const platform::HttpRequest& request) {
        return server->answer(request, time.sinceEpoch());
    });
    // Both arguments go in and out. With player and secret given, they are handed to the records
    // to be restored. Otherwise the player is looked up and both are overwritten, or left as they
    // were if nobody is known.
    context.mobileContext->recallPlayer = [server](std::string& player, std::string& secret) {
        if (!player.empty() && !secret.empty()) return server->records.restoreSecret(player, secret);
        const auto known = server->records.identityOf(player);
        if (!known.player.empty()) player = known.player, secret = known.secret;
    };
    // If the device remembers "p1" but the records have no secret for "p1", the progress is gone
    // although the database opened without complaint.
    return server->records.database.hasLost() || (!player.empty() && server->records.secretOf(player).empty());
}

void MobileMain::loadLocaleData() {
    const frame::MobileContext& mobile = *context.mobileContext;
    const auto read = [this](const char* file) { return context.platform->files->read(platform::Folder::package, file); };
    // This is also the result when locale.json can't be read: the privacy address from the
    // configuration, and the defaults of SessionLocale for the rest.
    SessionLocale locale{.privacyURL = mobile.systemConfiguration("PRIVACY_URL")};
    if (const auto text = read("locale.json"))
        locale = SessionLocale::choose(*text, context.platform->device, mobile.config["enable_locale"].truthy(), locale.privacyURL,
                                       *context.log);
    else
        context.log->warning("Main.localeDataFail failed to load locale.json");
    // A missing file, broken JSON and a failing setup all end in the same way: the start goes on,
    // but in "en_US". This changes the language of the whole session, since context.language is
    // taken from the same value below.
    try {
        mobile.nativeDialogManager->setup(base::parseJson(packaged("native_dialog.json")), locale.language);
        startup_.incLoader(5);
    } catch (const std::exception&) {
        context.log->warning("Main.nativeDialogFail failed to load native_dialog.json");
        locale.language = "en_US";
    }
    context.language = locale.language;
    context.localization->numberFormatter = base::NumberFormatter(locale.numbers, locale.currency);
    context.privacyURL = locale.privacyURL;
    context.startupTasks->taskCompleted();
}

void MobileMain::testConnection() {
    base::Value& config = context.mobileContext->config;
    if (!config["useRealServer"].truthy()) {
        // Returns without completing the task, so the sequence doesn't move on from here.
        if (!config["enableOfflineTutorial"].truthy()) return startup_.fail("the configuration names no server");
        preLogin_.goWithoutServer();
        return context.startupTasks->taskCompleted();
    }
    // The step stays open until the login calls back; a login that fails is reported through
    // preLogin_.failed instead. The activation listeners go on before done, so the following steps
    // already run with them in place.
    preLogin_.run([this, done = context.startupTasks->completion()] {
        context.platform->application->activated.add(base::on<&MobileMain::onActivate>(this));
        context.platform->application->deactivated.add(base::on<&MobileMain::onDeactivate>(this));
        done();
    });
}

// Carries the switches of the configuration into the context, then starts analytics. It also runs
// in every restart, after testConnection, because the player may have changed.
void MobileMain::initFacebookApp() {
    const base::Value& config = context.mobileContext->config;
    context.useRealServer = config["useRealServer"].truthy();
    context.localDev = config["localDev"].truthy();
    context.assetLoader->assetCaching = context.mobileVersion && !context.localDev;
    context.showResourceLoading = true;
    // Replaces the whole record, so what loadConfig merged from the package and the start options
    // no longer counts in a run without a server.
    if (!context.useRealServer)
        context.parameters = base::Value::record({{"cmsCodeName", "quill"}, {"cmsEnvironment", "dev"}, {"cmsUseAPI", "false"}});
    context.urlPrefix = context.useRealServer ? context.parameters["baseUrl"].text() : "";
    context.log->info(context.urlPrefix.empty() ? "The base URL comes from the build" : "The base URL comes from the start parameters");
    // Uses the shell that loadConfig made, and comes before the tracker is set up.
    context.nativeShell->initBI();
    startAnalytics();
    context.startupTasks->taskCompleted();
    startup_.incLoader(5);
}

void MobileMain::startAnalytics() {
    // Made once and kept over restarts; only its values are set anew below.
    if (!context.tracker) context.tracker = context.own(std::make_unique<analytics::BITrack>(context));
    context.tracker->markUninitialized();  // after a restart somebody else may play
    // As long as no player is known, the device's id stands in for the player's.
    context.tracker->initialize({.userID = context.playerId.empty() ? context.deviceId : context.playerId,
                                 .appString = context.loaderInfo["parameters"]["biTag"].text(),
                                 .networkID = context.network,
                                 .appVersion = context.platform->device.appVersion,
                                 .flushInterval = 5000,
                                 .viewNetworkID = context.network,
                                 .language = context.language,
                                 .deviceID = context.deviceId});
    // Has to follow initialize, so that the event goes out under the user set there.
    trackClickedLink(true);
}

// Only the first login of a start can be that of a new player. On the web the game tells it, once the page has said from where the
// player came.
void MobileMain::trackClickedLink(bool fromStart) {
    if (context.webVersion) return;
    const bool isNewUser = context.mobileContext->isNewUser;
    context.log->info(std::string("fromLogin =") + word(fromStart) + " MobileContext.instance.isNewUser =" + word(isNewUser));
    // Both must hold. A new player's first start sends true, while a later login in the same run
    // sends false even if isNewUser is still set.
    analytics::InGameBITracking(context).trackClickedLink(fromStart && isNewUser);
}

void MobileMain::createSystemObjects() {
    // From here on, an event with this key becomes a line in the log. The first entry of the list
    // in startGame is such an event.
    context.dispatcher->addKeyListener(frame::SystemConst::EVENT_LOG_INFO,
                                       [this](const std::string&, const base::Value& value) { context.log->info(value.text()); });
    context.dispatcher->addKeyListener("init.countdown", [this](const std::string&, const base::Value& value) {
        context.log->info(".watchInitCountdown: SS 10 - " + value.text(), &startup_);
    });
    // Comes before the log is set up, because the log gets the console's append function below.
    // Where no console was made, it gets an empty one.
    makeConsole();
    const frame::Hashtable& config = *context.config;
    frame::Log::Console console;
    if (context.dcon) console = {base::on<&debug::DebugConsole::append>(context.dcon), context.dcon->singleLine};
    if (auto* log = dynamic_cast<frame::Log*>(context.log))
        log->init(config.getBoolean(frame::SystemConst::KEY_SHOW_LOG_TIME, true),
                  config.getBoolean(frame::SystemConst::KEY_SHOW_LOG_LINE_NUMBERS, true),
                  config.getBoolean(frame::SystemConst::KEY_SHOW_LOG_IN_CONSOLE, true), std::move(console), context.mobileVersion);
    context.startupTasks->taskCompleted();
}

// For developers, where the configuration allows it: whoever knows the access word can do everything with a player.
void MobileMain::makeConsole() {
    const base::Value& settings = context.mobileContext->config["console"];
    // A console that exists already is kept. A new one needs both the start option and the
    // configuration to allow it.
    if (context.dcon || options_.console == StartOptions::Console::none || !settings["enabled"].truthy()) return;
    const bool hidesButton = context.hideDebugButton || options_.console == StartOptions::Console::byWord;
    const double width = context.gamePlayableWidth, height = context.gamePlayableHeight;
    // Takes the full width and the upper half of the playable area: 800 by 600 gives 800 by 300.
    context.dcon = context.own(std::make_unique<debug::DebugConsole>(
        context, debug::DebugConsole::Settings{settings["accessWord"].text(), {0, 0, width, height / 2}, hidesButton}));
    std::set<std::string> players;
    for (const base::Value& player : settings["autoplayPlayers"].items()) players.insert(player.text());
    context.debugCommandProcessor = context.own(std::make_unique<debug::DebugCommandProcessor>(
        context, debug::DebugCommandProcessor::Autoplay{settings["autoplayCode"].text(), std::move(players)}));
    // Captures a plain pointer; the context owns the processor.
    context.dcon->commandProcessor = [processor = context.debugCommandProcessor](const std::string& text) {
        return processor->processConsoleCommand(text);
    };
    context.dcon->append("Type ? to see the command list.");
    context.mv = context.own(std::make_unique<debug::MetadataVisualizer>(context));
}

void MobileMain::addGameWords(game::CorvaneContext& game) {
    // Without a console there is no processor to add words to. The game's own words need a further
    // switch, beside the one that allows the console.
    if (!context.debugCommandProcessor || !context.mobileContext->config["console"]["gameWords"].truthy()) return;
    auto* const words = context.own(std::make_unique<debug::ZestoriaDebugCommands>(game));
    context.debugCommandProcessor->addProcessor({debug::ZestoriaDebugCommands::helpText(), debug::ZestoriaDebugCommands::otherWords(),
                                                 [words](const std::string& text) { return words->processConsoleCommand(text); }});
}

void MobileMain::finishStartupSequence() {
    analytics::ZestBIEvents events(context);
    events.logClientLoadStarted();
    // The listeners have to be in place before startGame runs, because the missing frame "game" is
    // what completes that step.
    context.dispatcher->addKeyListener("tags.frame.missing", base::on<&MobileMain::watchTagsFrameMissing>(this));
    context.dispatcher->addKeyListener("map.init", base::on<&MobileMain::watchMapInit>(this));
    // Must come before the direct call below, or after a restart the end of the load would be
    // logged ahead of its beginning.
    events.logGameLoadStart("map_initialize");
    if (tagHandlers_) watchMapInit();  // after a restart in place the map is there already
    context.startupTasks->taskCompleted();
    startup_.incLoader(5);
}

// Doesn't complete its task itself. The list asks for tags and content, and the step ends in
// watchTagsFrameMissing when the frame "game" is reported.
void MobileMain::startGame() {
    startup_.logVersion();
    context.demoMgr->start();
    const auto alist = context.animControl->attachAnimList(&startup_);
    reel::Dispatch::makeEvent(*alist, context, frame::SystemConst::EVENT_LOG_INFO, "StartupSequence.startGame: SS 2 - starting frame 2");
    reel::Tags::make(*alist, context, "core", {.block = true});
    reel::Cms::make(*alist, context, "zestoria", "dev", {.block = true});
    reel::Dispatch::makeEvent(*alist, context, "next.demo", "zestoriaCorvane");
}

// "Retry" comes here again, and by then the listeners of the start are used up: all of it begins anew.
void MobileMain::waitForGame() {
    // exchange gives the old value: false on the first call, which goes on to wait for
    // "startup_finished", and true on any later one, which asks for a reload instead.
    if (std::exchange(waitsForGame_, true)) return void(context.topLayer->dispatchEvent({.type = ReloadEvent::RELOAD}));
    context.dispatcher->once("startup_finished", context.startupTasks->completion());
}

// The first "game" makes the handlers and ends the step that startGame left open. "core" only
// moves the loading bar. Any other frame, and a "game" that comes when the handlers exist, changes
// nothing.
void MobileMain::watchTagsFrameMissing(const std::string&, const base::Value& frame) {
    if (frame.text() == "game" && !tagHandlers_) {
        tagHandlers_ = context.own(std::make_unique<game::ZestoriaTagHandlers>(context));
        addGameWords(tagHandlers_->context);
        // The patch manager is part of the game context made just above, so this can't be set
        // earlier. Compression needs a real server as well as the switch.
        tagHandlers_->context.patchMgr->useGzip = context.useRealServer && context.mobileContext->config["use_gzip"].truthy();
        context.nativeShell->initialize();
        // Last, so that the handlers and the shell are ready before the next step begins.
        context.startupTasks->taskCompleted();
    } else if (frame.text() != "core") {
        return;
    }
    startup_.incLoader(5);
}

void MobileMain::watchMapInit() { analytics::ZestBIEvents(context).logGameLoadEnd("map_initialize"); }

// Refresh and new login run the same list and differ only in the flag put into the context.
// Configuration, locale and stores stay as the first start left them. The steps are bound to the
// restart object inside the tag handlers, so these must exist.
void MobileMain::initRestartupSequence(bool relogin) {
    if (!tagHandlers_) return;  // the start is still on its way to the same end
    context.isSomaGameRelogin = relogin;
    startup_.restartSequence({
        base::on<&game::Restart::handleGameRestartBegin>(&tagHandlers_->restart),
        base::on<&MobileMain::testConnection>(this),
        base::on<&MobileMain::initFacebookApp>(this),
        base::on<&game::Restart::handleGameRelogin>(&tagHandlers_->restart),
        base::on<&game::Restart::reloadContent>(&tagHandlers_->restart),
        base::on<&game::Restart::handleGameRestartComplete>(&tagHandlers_->restart),
        base::on<&MobileMain::finishStartupSequence>(this),
    });
}

// The back key never leaves the game by itself. It works like a finger that is slow: one press in 800 ms.
void MobileMain::keyPressed(stage::Event& event) {
    // There is no shell before loadConfig, and while the startup sequence is showing, keys are not
    // meant for the game.
    const bool isPlaying = context.nativeShell && !startup_.isStartupSequenceShowing();
    if (event.keyCode == stage::keys::enter && isPlaying && context.gameContext && context.gameContext->popupsReady)
        return screens::goOn(*context.gameContext);
    if (event.keyCode != stage::keys::back && event.keyCode != stage::keys::escape) return;
    // Stands before the check of the pause, so that a press that comes too soon is swallowed too
    // and doesn't get the platform's default action.
    event.preventDefault();
    if (backKeyPause_.running()) return;
    if (isPlaying) context.nativeShell->backKey.handleBackButton();
    // The timer does nothing when it ends; it only counts as running until then. After a press at
    // 0 ms, one at 500 is ignored and doesn't lengthen the pause, and one at 900 works again.
    backKeyPause_ = context.platform->timers->after(backKeyPause, [] {});
}

// Writes only a real change, so a repeated activation doesn't set the same value again.
void MobileMain::setActive(bool active) {
    if (context.gameState->getBoolean(frame::SystemConst::KEY_GAME_ACTIVE) != active)
        context.gameState->setBoolean(frame::SystemConst::KEY_GAME_ACTIVE, active);
}

}  // namespace start
