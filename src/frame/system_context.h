#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "base/callback.h"
#include "base/ordered_map.h"
#include "base/value.h"
#include "frame/ilog.h"
#include "frame/key_dispatcher.h"
#include "platform/platform.h"
#include "stage/bitmap.h"
#include "stage/clip.h"

namespace clips {
class ControlHarness;
}
namespace start {
class StartupSequence;
}
namespace analytics {
class BITrack;
}
namespace assets {
class AssetGroups;
class AssetLoader;
class AssetManager;
class AssetTracker;
class CMS;
class DisplayObjectFactory;
class LoaderQueue;
class PreloadHandler;
class SimpleAssets;
class SpriteSheets;
class UiFactory;
}  // namespace assets
namespace commands {
class ServerClock;
}
namespace content {
class MetaData;
}
namespace debug {
class DebugConsole;
class DebugCommandProcessor;
class MetadataVisualizer;
}  // namespace debug
namespace game {
class CorvaneContext;
}
namespace reel {
class AnimControl;
class AnimParser;
class SimpleDemoManager;
}  // namespace reel
namespace shell {
class INativeShell;
}

namespace frame {

class Clock;
class EnterFrameDispatcher;
class GTimerManager;
class Hashtable;
class LocalizationUtils;
class MobileContext;
class SoundControl;
class SubscribableHashtable;
class TaskSequence;
class WebConnectionTester;

// What the whole game reaches through its contexts: made once at start-up and kept for the run. The context makes the layers, the
// log, the buses, clocks, timers, tables and stores of art itself; what later rooms build is null until their turn in the start-up has
// come. The game's own context takes a copy, so only what never changes stands here.
struct Services {
    platform::Platform* platform = nullptr;
    ILog* log = nullptr;
    KeyDispatcher* dispatcher = nullptr;

    std::shared_ptr<stage::Stage> stage;
    // Bottom to top. `playfieldLayer` is the one named "objLayer".
    std::shared_ptr<stage::Container> topLayer, bgLayer, playfieldLayer, fxLayer, hudLayer, popupLayer, tutLayer, tutCtrlLayer, introLayer,
        spinnerLayer, introStoryLayer, importantPopupLayer, debugLayer;

    shell::INativeShell* nativeShell = nullptr;
    platform::NetworkInfo* networkInfo = nullptr;
    WebConnectionTester* connectionTester = nullptr;
    EnterFrameDispatcher* enterFrameDispatcher = nullptr;
    Clock* clock = nullptr;
    reel::AnimControl* animControl = nullptr;       // nearly everything that moves; pausing it freezes a kitchen level
    reel::AnimControl* pauseAnimControl = nullptr;  // what goes on meanwhile
    reel::AnimParser* animParser = nullptr;
    Hashtable* animVars = nullptr;  // variables of scene scripts
    Hashtable* config = nullptr;
    LocalizationUtils* localization = nullptr;  // countdowns and amounts, as people of this language write them
    SubscribableHashtable* gameState = nullptr;
    assets::SimpleAssets* assetHash = nullptr;  // pictures, frames of sprite sheets and sounds by key
    assets::AssetLoader* assetLoader = nullptr;
    assets::CMS* cms = nullptr;  // the address of each content file
    assets::DisplayObjectFactory* dobFactory = nullptr;
    assets::UiFactory* uiFactory = nullptr;  // clips by name
    assets::LoaderQueue* loaderQueue = nullptr;
    assets::PreloadHandler* preloadHandler = nullptr;
    assets::AssetManager* assetMgr = nullptr;
    assets::SpriteSheets* spriteSheets = nullptr;
    assets::AssetTracker* assetTracker = nullptr;
    assets::AssetGroups* assetGroups = nullptr;  // the pictures of a screen, and the loading spinner
    SoundControl* audio = nullptr;
    GTimerManager* gtimerManager = nullptr;
    commands::ServerClock* serverClock = nullptr;  // what ends, starts and regenerates in the game goes by it
    reel::SimpleDemoManager* demoMgr = nullptr;
    debug::DebugConsole* dcon = nullptr;
    debug::DebugCommandProcessor* debugCommandProcessor = nullptr;
    debug::MetadataVisualizer* mv = nullptr;
    platform::Store* sharedObject = nullptr;  // "QuillMobile"
    start::StartupSequence* startupSeq = nullptr;

    // The build and the screen, fixed on the first frame. `mobileVersion` is true on computers, too: see `platform->device.isPhone()`.
    bool webVersion = false, mobileVersion = false, desktopVersion = false, mobileSim = false;
    std::string mobileDeployPath = "deploy_ipad1/";  // art folder by screen size
    int assetTargetWidth = 0, assetTargetHeight = 0;
    double screenResolutionX = 0, screenResolutionY = 0;  // longer and shorter side
    int gamePlayableWidth = 2048, gamePlayableHeight = 1536;
    int viewW = 2048, viewH = 1536;  // likewise, for the tools of developers
    int marginW = 0, marginH = 0;    // by which a window is larger than that; devices have none
};

// The one context of the program: everything that lives as long as a run, and what the session learns on its way. Whoever needs it
// gets it from its maker.
class SystemContext : public Services, public base::Object {
public:
    static constexpr const char* GAME_RELOGIN_EVENT = "RELOGIN_EVENT";
    static constexpr const char* GAME_REFRESH_EVENT = "REFRESH_EVENT";

    explicit SystemContext(platform::Platform& platform);
    ~SystemContext() override;  // releases what it owns, the newest first

    // Keeps a service until the run ends: `context.audio = context.own(std::make_unique<SoundControl>(context));`
    template <class T>
    T* own(std::unique_ptr<T> service) {
        T* const plain = service.get();
        owned_.push_back(std::shared_ptr<void>(std::move(service)));
        return plain;
    }

    MobileContext* mobileContext = nullptr;
    game::CorvaneContext* gameContext = nullptr;  // null until the game frame
    content::MetaData* metaData = nullptr;        // null until then, too
    analytics::BITrack* tracker = nullptr;
    std::shared_ptr<TaskSequence> startupTasks;  // the running list of start-up or restart

    // What the session learns
    std::string language, privacyURL, appVersion, urlPrefix;
    std::string authKey, playerId, deviceId;
    std::string network = "f";  // store network code
    int playerAge = -1;         // not known
    bool isAndroid = false, isPreviousGPGSLoggedIn = false, isSomaGameRelogin = false;
    bool localDev = false, useRealServer = false;
    bool showResourceLoading = false, showGroupLoading = false;
    bool musicMuted = false, soundsMuted = false;
    int loadPercent = 0;
    static constexpr int dayInSeconds = 86400;
    bool isPlayerAgeQualified() const { return true; }
    void savePreviousGPGSLoggedIn(bool loggedIn);  // the next run knows it, too

    base::Value loaderInfo = base::Value::record();  // "config-app.json"
    base::Value parameters = base::Value::record();  // the start parameters: the same record as "parameters" of `loaderInfo`

    // The console's
    std::vector<std::string> consoleCommandStack;  // what was typed, the oldest first
    int consoleCommandStackIndex = -1;
    bool hideDebugButton = false;
    std::vector<std::string> restrictBundlesTest;  // only the pictures of these bands of levels are loaded, "a" and "b"

    // Shared with the game context, which reads and writes them here.
    std::shared_ptr<clips::ControlHarness> viewHarness;  // of the view on top
    std::shared_ptr<stage::Container> animationLayer;    // see ViewUtils::createAnimationLayer
    std::shared_ptr<stage::Bitmap> logo;
    std::shared_ptr<stage::Clip> loaderMc;

    // The text that the content has for a key ("s_ok"); anything else is a text itself.
    std::string text(std::string_view textOrKey) const;
    std::string getReelPath(std::string_view name) const;  // of a scene script; empty when the name leads out of its folder

    // Starts a refresh or a relogin of the session in place; `finished` is called when all of it is done.
    void refreshApp(bool isSomaGameRelogin = false, base::Callback<void()> finished = {});
    void refreshFinish();
    base::Callback<void()> beforeRefresh;  // the game ends what can't go on: a tutorial, a pause

private:
    std::vector<base::Callback<void()>> refreshCallbacks_;
    std::vector<std::shared_ptr<void>> owned_;
};

}  // namespace frame
