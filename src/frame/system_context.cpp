#include "frame/system_context.h"

#include <algorithm>
#include <utility>

#include "assets/asset_groups.h"
#include "assets/asset_loader.h"
#include "assets/asset_manager.h"
#include "assets/asset_tracker.h"
#include "assets/cms.h"
#include "assets/display_object_factory.h"
#include "assets/loader_queue.h"
#include "assets/preload_handler.h"
#include "assets/simple_assets.h"
#include "assets/sprite_sheets.h"
#include "assets/ui_factory.h"
#include "base/text.h"
#include "commands/authentication_manager.h"
#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "frame/clock.h"
#include "frame/enter_frame_dispatcher.h"
#include "frame/gtimer_manager.h"
#include "frame/hashtable.h"
#include "frame/localization_utils.h"
#include "frame/log.h"
#include "frame/mobile_context.h"
#include "frame/native_dialog_manager.h"
#include "frame/sound_control.h"
#include "frame/task_sequence.h"
#include "frame/web_connection_tester.h"
#include "reel/anim_parser.h"
#include "reel/core_tag_handlers.h"
#include "reel/simple_demo_manager.h"

namespace frame {
namespace {

// From the lowest to the highest.
void makeLayers(SystemContext& context) {
    context.topLayer = stage::Container::make("topLayer");
    context.stage->addChild(context.topLayer);
    for (const auto& [layer, name] : {std::pair{&context.bgLayer, "bgLayer"},
                                      {&context.playfieldLayer, "objLayer"},
                                      {&context.fxLayer, "fxLayer"},
                                      {&context.hudLayer, "hudLayer"},
                                      {&context.popupLayer, "popupLayer"},
                                      {&context.tutLayer, "tutLayer"},
                                      {&context.tutCtrlLayer, "tutCtrlLayer"},
                                      {&context.introLayer, "introLayer"},
                                      {&context.spinnerLayer, "spinnerLayer"},
                                      {&context.introStoryLayer, "introStoryLayer"},
                                      {&context.importantPopupLayer, "importantPopupLayer"},
                                      {&context.debugLayer, "debugLayer"}}) {
        *layer = stage::Container::make(name);
        context.topLayer->addChild(*layer);
    }
    context.fxLayer->mouseEnabled = context.fxLayer->mouseChildren = false;
    context.spinnerLayer->mouseEnabled = false;  // its scrim takes taps, if there is one
    context.introLayer->mouseEnabled = false;
    context.popupLayer->mouseEnabled = false;  // popups and their scrims do, and not what only flies by
}

}  // namespace

SystemContext::SystemContext(platform::Platform& system) {
    platform = &system;
    networkInfo = &system.network;
    log = own(std::make_unique<Log>(system, "Zestoria"));
    dispatcher = own(std::make_unique<KeyDispatcher>());
    mobileContext = own(std::make_unique<MobileContext>());
    mobileContext->nativeDialogManager = own(std::make_unique<NativeDialogManager>(*this));
    connectionTester = own(std::make_unique<WebConnectionTester>(*this));
    startupTasks = TaskSequence::make();

    stage = system.stage;
    makeLayers(*this);
    enterFrameDispatcher = own(std::make_unique<EnterFrameDispatcher>(stage));
    clock = own(std::make_unique<Clock>(*system.time));
    clock->init(*enterFrameDispatcher);
    for (const auto control : {&animControl, &pauseAnimControl}) {
        *control = own(std::make_unique<reel::AnimControl>(*system.time, log, gamePlayableWidth, gamePlayableHeight));
        (*control)->start(*enterFrameDispatcher);
    }
    gtimerManager = own(std::make_unique<GTimerManager>(*system.time, *dispatcher, *enterFrameDispatcher));
    gtimerManager->systemStart();
    serverClock = own(std::make_unique<commands::ServerClock>(*system.time));
    config = own(std::make_unique<Hashtable>());
    localization = own(std::make_unique<LocalizationUtils>(*this));
    animVars = own(std::make_unique<Hashtable>());
    animVars->setString("artPath", "art/");
    gameState = own(std::make_unique<SubscribableHashtable>());

    dobFactory = own(std::make_unique<assets::DisplayObjectFactory>(*log));
    uiFactory = own(std::make_unique<assets::UiFactory>(*dobFactory));
    assetHash = own(std::make_unique<assets::SimpleAssets>(*dobFactory));
    assetLoader = own(std::make_unique<assets::AssetLoader>(*this));
    audio = own(std::make_unique<SoundControl>(*this, *assetHash));
    cms = own(std::make_unique<assets::CMS>(*this));
    spriteSheets = own(std::make_unique<assets::SpriteSheets>(*assetHash));
    loaderQueue = own(std::make_unique<assets::LoaderQueue>(*this));
    preloadHandler = own(std::make_unique<assets::PreloadHandler>(*this));
    assetMgr = own(std::make_unique<assets::AssetManager>(*this));
    assetTracker = own(std::make_unique<assets::AssetTracker>(*assetHash, *spriteSheets));
    assetGroups = own(std::make_unique<assets::AssetGroups>(*this));
    for (reel::AnimControl* const control : {animControl, pauseAnimControl}) {
        control->assets = assetHash;
        control->bitmapAssets = assetHash;
    }

    animParser = own(std::make_unique<reel::AnimParser>(*this));
    reel::CoreTagHandlers(*this).initHandlers();
    animParser->preloadHandler = [this](const reel::Preload& wanted, const base::Hold& running) {
        preloadHandler->handlePreload(wanted, running);
    };
    demoMgr = own(std::make_unique<reel::SimpleDemoManager>(*this));

    webVersion = system.device.webVersion;
    mobileVersion = hideDebugButton = system.device.mobileVersion;
    mobileSim = system.device.mobileSim;
}

SystemContext::~SystemContext() {
    startupTasks->destroy();
    for (const auto control : {animControl, pauseAnimControl}) control->clearAll();  // their steps let go of what ends now
    topLayer->removeFromParent();
    stage->aim = nullptr;
    while (!owned_.empty()) owned_.pop_back();
}

std::string SystemContext::text(std::string_view textOrKey) const {
    return metaData ? metaData->getStringValue(textOrKey, textOrKey) : std::string(textOrKey);
}

std::string SystemContext::getReelPath(std::string_view name) const {
    const auto plain = [](char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_' || c == '-' || c == '/' || c == '.'; };
    if (name.empty() || base::contains(name, "..") || !std::all_of(name.begin(), name.end(), plain)) {
        log->warning(".getReelPath: no script has the name " + std::string(name), this);
        return {};
    }
    return urlPrefix + "reel/" + std::string(name) + ".xml";
}

void SystemContext::savePreviousGPGSLoggedIn(bool loggedIn) { mobileContext->authenticationManager->setIsPreviousLoggedInGPGS(loggedIn); }

void SystemContext::refreshApp(bool relogin, base::Callback<void()> finished) {
    if (finished) refreshCallbacks_.push_back(std::move(finished));
    if (platform->page->available()) {
        log->info(".refreshApp: refreshing the browser...", this);
        if (platform->page->tell("startover")) return;
    }
    if (beforeRefresh) beforeRefresh();
    stage->dispatchEvent(relogin ? GAME_RELOGIN_EVENT : GAME_REFRESH_EVENT);
}

void SystemContext::refreshFinish() {
    for (const auto& finished : std::exchange(refreshCallbacks_, {})) finished();
}

}  // namespace frame
