#pragma once
#include <deque>
#include <string>

#include "shell/desktop_shell.h"
#include "shell/device_manager.h"

namespace services {
class MobileNotificationsManager;
}

namespace shell {

// What all phones and tablets share. The services of a phone start one after the other, every fourth frame, so that the game stays
// smooth; a call, a headset and an empty battery silence the game, and a level that was being played waits behind its pause popup.
class MobileShell : public DesktopShell {
public:
    MobileShell(frame::SystemContext& context, const AppStore& store);
    ~MobileShell() override;

    void initBI() override;
    void initialize() override;
    void checkMobileUpdate() override;
    void exitGame() override;
    void copyStringToClipBoard(std::string_view text) override { deviceManager.setClipboardString(text); }
    bool isAccountRestricted() const override { return deviceManager.isAppRestricted(); }

    DeviceManager deviceManager;
    DeviceInfo deviceInfo;  // none until the start has asked for it

protected:
    // The services, in their order. One that throws is logged, and the others follow.
    struct Step {
        const char* name;
        base::Callback<void()> start;
    };
    virtual std::deque<Step> startSteps() = 0;
    void initDeviceManager();
    void initAdjust();
    void initAds();
    void initNotifications();
    void initTapJoy();
    void postInitAds();
    void tellTiming(std::string_view step) const;  // to the analytics, once in a run

    void onDeactivate() override;
    void onActivate() override;
    virtual void deactivateAudio() = 0;  // what else becomes of the sound in the background
    void awaitTap();                     // the next one gives the sound back, and so does a key
    virtual void onTapActivate();
    void initInAppPurchaseManager() override;
    virtual void createInAppPurchaseManager() {}  // of the phone's own store
    virtual void configureTapJoy() {}

private:
    void aneInitNext();
    void pauseGame();
    void awaitNoTap();

    std::deque<Step> extInitList_;
    int frameCount_ = 0;
    MobileAudioManager audio_;
    services::MobileNotificationsManager* notifications_;
};

}  // namespace shell
