/*
 * Fits the mobile shell to Android: music on or off becomes gaining or giving up the device's
 * audio focus, and the flags below keep repeated activations and the first headset report from
 * having an effect.
 */
#pragma once
#include "shell/mobile_shell.h"

namespace shell {

// Phones with Google Play or the store of Amazon. After each interruption the first tap gives the sound back.
class AndroidShell : public MobileShell {
public:
    explicit AndroidShell(frame::SystemContext& context, const AppStore& store = AppStoreConsts::googlePlay)
        : MobileShell(context, store) {}

    // For Amazon this is false without asking the base class.
    bool isAccountRestricted() const override { return *appStore != AppStoreConsts::amazon && MobileShell::isAccountRestricted(); }
    void setMusicStateChange(bool enabled) override {
        enabled ? deviceManager.androidAudioGainFocus() : deviceManager.androidAudioAbandonFocus();
    }
    void exitGame() override;

protected:
    std::deque<Step> startSteps() override;
    void onDeactivate() override;
    void onActivate() override;
    void deactivateAudio() override;
    void configureTapJoy() override;
    void createInAppPurchaseManager() override;

private:
    void initReceivers();
    void initAnalytics();
    void initAmazonRotation();
    void onHeadset(const DeviceEvent& event);
    void onBattery(const DeviceEvent& event);
    void interrupt();
    void onGetGoogleAdsId();

    // The shell starts as active, so the first onDeactivate gets through to the base class, while
    // isHeadsetReady_ turns true with the first headset report.
    bool isAppActive_ = true, isHeadsetReady_ = false;
    platform::Timers::Timer comesBack_;
};

}  // namespace shell
