/*
 * Gives the base class the named start steps and turns what the device reports into pauses and
 * returns of the game. Headset reports go straight to deviceManager, while a low battery and a
 * special key pass through interrupt(), which deactivates the shell and sets a timer that
 * activates it again. onDeactivate and onActivate share isAppActive_, so the base class hears of a
 * change of state and not of repeated calls. The "device" step has to run early, because later
 * steps speak to deviceManager.
 */
#include "shell/android_shell.h"

#include "analytics/in_game_bi_tracking.h"
#include "base/numbers.h"
#include "frame/mobile_context.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "services/in_app_purchase_manager_google_play.h"
#include "services/itap_joy_manager.h"

namespace shell {

// The order counts: "device" prepares deviceManager, which "analytics" then asks for the device's
// data. A step with an empty callback keeps its name in the list and does nothing.
std::deque<MobileShell::Step> AndroidShell::startSteps() {
    return {
        {"device", base::on<&AndroidShell::initReceivers>(this)},
        {"attribution", base::on<&AndroidShell::initAdjust>(this)},
        {"analytics", base::on<&AndroidShell::initAnalytics>(this)},
        {"rotation", base::on<&AndroidShell::initAmazonRotation>(this)},
        {"advertisements", base::on<&AndroidShell::initAds>(this)},
        {"notifications", base::on<&AndroidShell::initNotifications>(this)},
        {"offer wall", base::on<&AndroidShell::initTapJoy>(this)},
        {"game circle", {}},  // no store has one
        {"first advertisement", base::on<&AndroidShell::postInitAds>(this)},
    };
}

void AndroidShell::initReceivers() {
    // Has to stay first, since all the lines below, setMusicStateChange included, call
    // deviceManager.
    initDeviceManager();
    // The player's choice may have been known before the device could be told.
    if (context_.gameContext && context_.gameContext->metaDataReady) setMusicStateChange(!audioManager->storedMusicMutedState());
    deviceManager.androidInitHeadsetPlug(base::on<&AndroidShell::onHeadset>(this));
    deviceManager.androidBatteryStateRegisterReceiver(base::on<&AndroidShell::onBattery>(this));
    deviceManager.androidSpecialKeyPress(base::on<&AndroidShell::interrupt>(this));
}

// The advertising id only tells that the device has answered.
void AndroidShell::initAnalytics() { deviceInfo = deviceManager.getDeviceInfo(base::on<&AndroidShell::onGetGoogleAdsId>(this)); }

// Reads what initAnalytics stored in deviceInfo, not anything from the report. Where the device
// gave no record, nothing is stored in the context and nothing is tracked.
void AndroidShell::onGetGoogleAdsId() {
    const DeviceInfo& info = deviceInfo;
    if (!info) return;
    context_.mobileContext->mobileModel = info["model"];
    context_.mobileContext->mobileOSVersion = info["systemVersion"];
    analytics::InGameBITracking(context_).trackDeviceInfo({.timestamp = base::parseInt(context_.mobileContext->serverTime()),
                                                           .machine = info["platform"],
                                                           .model = info["model"],
                                                           .osVersion = info["systemVersion"],
                                                           .network = context_.network,
                                                           .viewNetwork = context_.network,
                                                           .mToken = info["mac"],
                                                           .imei = info["IMEI"],
                                                           .deviceId = info["deviceID"]});
}

// The game is played lying, and whichever way the phone lies.
void AndroidShell::initAmazonRotation() {
    // The extension may not be there; then the step ends without having done anything.
    if (const auto system = context_.platform->extensions.open("com.zestoria.system")) system->tell("letTurn", {true});
}

// The first report only says how things stand.
void AndroidShell::onHeadset(const DeviceEvent& event) {
    // The exchange returns the old flag, so with the reports "true", "true", "false" the first is
    // swallowed, the second pauses and the third resumes.
    if (!std::exchange(isHeadsetReady_, true)) return;
    event.level == "true" ? deviceManager.pauseGameAndAudio() : deviceManager.resumeGameAndAudio();
}

void AndroidShell::onBattery(const DeviceEvent& event) {
    // Charging is reported under the same operation as a low battery, so the code has to be
    // checked before the game is interrupted.
    if (event.code != AndroidExtension::LOW_BATTERY) return;
    context_.log->info("low battery.");
    interrupt();
}

// As if the player had looked away for a second.
void AndroidShell::interrupt() {
    constexpr std::int64_t moment = 1000;
    onDeactivate();
    // A second interruption before the timer ends finds isAppActive_ already false, so the base
    // class isn't told again.
    comesBack_ = context_.platform->timers->after(moment, base::on<&AndroidShell::onActivate>(this));
}

void AndroidShell::onDeactivate() {
    if (!std::exchange(isAppActive_, false)) return;
    MobileShell::onDeactivate();
}

// The wait for a tap is set up even if the shell was active already; the base class is told only
// after a real deactivation.
void AndroidShell::onActivate() {
    awaitTap();
    if (!std::exchange(isAppActive_, true)) MobileShell::onActivate();
}

void AndroidShell::deactivateAudio() {
    deviceManager.pauseGameAndAudio();
    context_.audio->stopAll();
    setMusicStateChange(false);
}

// Needs a gameContext, which is dereferenced here.
void AndroidShell::configureTapJoy() {
    setTapJoyManager(context_.own(std::make_unique<services::TapJoyManagerMobile>(*context_.gameContext)));
}

// Before there is a gameContext, iapManager stays as it was.
void AndroidShell::createInAppPurchaseManager() {
    if (context_.gameContext) iapManager = context_.own(std::make_unique<services::InAppPurchaseManagerGooglePlay>(*context_.gameContext));
}

// Gives up the audio focus while the program still runs, then leaves the rest to the base class.
void AndroidShell::exitGame() {
    setMusicStateChange(false);
    MobileShell::exitGame();
}

}  // namespace shell
