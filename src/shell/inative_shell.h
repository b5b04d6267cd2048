#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/callback.h"
#include "base/object.h"
#include "base/value.h"
#include "shell/android_back_button_manager.h"
#include "shell/app_store_consts.h"

namespace services {
class IAdManager;
class IInAppPurchaseManager;
class ITapJoyManager;
class InAppPurchaseModel;
class INotifications;
}  // namespace services
namespace social {
class AchievementsController;
class ISocialNetworks;
}  // namespace social
namespace stage {
class Container;
}

namespace shell {

class IAudioManager;

// All that depends on the platform or the store, in one object. Whatever a platform doesn't have keeps the neutral answer that
// stands here: nothing happens, nobody is signed in, nothing is enabled. A shell writes only what it does otherwise.
class INativeShell : public base::Object {
public:
    using Done = base::Callback<void()>;

    // The store of this build; null for none.
    const AppStore* appStore = nullptr;

    // Friends and reminders. Never null: where a platform has none, they give neutral answers.
    social::ISocialNetworks* social = nullptr;
    services::INotifications* notifications = nullptr;

    // What serves this platform. Each is made by its own room and owned by the context; null until then.
    IAudioManager* audioManager = nullptr;
    services::IInAppPurchaseManager* iapManager = nullptr;  // ask `getInAppPurchaseManager` for it
    services::InAppPurchaseModel* iapModel = nullptr;
    social::AchievementsController* achievementsController = nullptr;

    // These two can't be taken away again: null changes nothing but the log.
    services::IAdManager* adManager() const { return adManager_; }
    virtual void setAdManager(services::IAdManager* manager) = 0;
    virtual services::ITapJoyManager* getTapJoyManager() const = 0;
    virtual void setTapJoyManager(services::ITapJoyManager* manager) = 0;

    // Its life: the analytics address, the game is being built, it stands, a restart in place has ended.
    virtual void startLog() {}
    virtual void startPreloadBITrack() {}
    virtual void initBI() {}
    virtual void initialize() {}
    virtual void postInitialize() {}
    virtual void handleGameRestartComplete() {}
    virtual void exitGame() {}
    virtual void onGameError(int /*code*/, std::string_view /*title*/ = {}, std::string_view /*message*/ = {}) {}

    // Boxes over everything else, with the words of "native_dialog.json". The first button is the plain way out.
    virtual void showNativeDialog(std::string_view name, Done closed = {}, std::vector<Done> others = {}) = 0;
    // Or with texts of the content, by their keys.
    virtual void showNativeDialogCustom(std::string_view title, std::string_view message, std::string_view close, Done closed = {},
                                        const std::vector<std::string>& otherButtons = {}, std::vector<Done> others = {}) = 0;
    virtual void copyStringToClipBoard(std::string_view) {}

    // Store
    services::IInAppPurchaseManager* getInAppPurchaseManager() {  // null where nothing can be bought
        if (!iapManager) initInAppPurchaseManager();
        return iapManager;
    }
    void showInAppProducts(std::string_view tab, std::string_view caller = {}) {
        getInAppPurchaseManager();
        game.showBank(tab, caller);
    }
    virtual bool isAccountRestricted() const { return false; }
    virtual void rateMe() {}  // opens the page where the store asks for it
    virtual void significantEventForRate() {}
    virtual bool getRateMeShown() const { return false; }
    virtual void checkMobileUpdate() {}  // and asks for it, when this version is too old for the server
    virtual void showMobileUpdate() {}   // asks for it in any case

    // Sound
    virtual bool isDeviceMusicPlaying() const { return false; }  // by somebody else
    virtual void setMusicStateChange(bool /*enabled*/) {}
    virtual void postInitAudio(bool /*subsequent*/ = false) {}

    // For developers
    virtual void emailLog(std::string_view /*recipient*/) {}
    virtual void launchTestMediationSuite() {}
    virtual void launchIronSourceTestMediationSuite() {}

    // What a shell asks of the game that runs in it. The game answers once it is built.
    struct Game {
        std::function<bool()> isTutorialShowing = [] { return false; };
        std::function<bool()> isLevelPlaying = [] { return false; };
        std::function<void()> pauseLevel = [] {};     // with its popup
        std::function<void()> returnedToMap = [] {};  // news may have come in meanwhile
        std::function<void(std::string_view tab, std::string_view caller)> showBank = [](auto, auto) {};
        std::function<void(bool mute)> muteMusic = [](bool) {}, muteSounds = [](bool) {};  // the player's choices stay as they are
    } game;
    AndroidBackButtonManager backKey;

protected:
    virtual void initInAppPurchaseManager() {}  // sets `iapManager`, if there can be one

    services::IAdManager* adManager_ = nullptr;
};

}  // namespace shell
