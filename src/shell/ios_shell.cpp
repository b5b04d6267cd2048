/*
 * Starts the services of an iOS device in order and keeps the game's sound out of the way of other
 * music. `startSteps` names the steps that the base class runs one by one; the sound step sets off
 * a repeating timer, and `listenForOthers` mutes or restores on its ticks. Going to the background
 * pauses the game and stops that timer, and coming back undoes both. `isGameMusic_` carries the
 * result of one tick to the next.
 */
#include "shell/ios_shell.h"

#include <utility>

#include "analytics/in_game_bi_tracking.h"
#include "base/masked.h"
#include "base/numbers.h"
#include "frame/clock.h"
#include "frame/mobile_context.h"
#include "game/corvane_context.h"
#include "services/inotifications.h"

namespace shell {
namespace {

constexpr std::pair<std::string_view, std::string_view> models[] = {
    {"iPod5,1", "iPod Touch 5"},    {"iPod7,1", "iPod Touch 6"}, {"iPhone3,3", "iPhone 4"},       {"iPhone4,1", "iPhone 4s"},
    {"iPhone5,2", "iPhone 5"},      {"iPhone5,4", "iPhone 5c"},  {"iPhone6,2", "iPhone 5s"},      {"iPhone7,2", "iPhone 6"},
    {"iPhone7,1", "iPhone 6 Plus"}, {"iPhone8,1", "iPhone 6s"},  {"iPhone8,2", "iPhone 6s Plus"}, {"iPhone9,3", "iPhone 7"},
    {"iPhone9,4", "iPhone 7 Plus"}, {"iPhone8,4", "iPhone SE"},  {"iPad2,4", "iPad 2"},           {"iPad3,3", "iPad 3"},
    {"iPad3,6", "iPad 4"},          {"iPad4,3", "iPad Air"},     {"iPad5,4", "iPad Air 2"},       {"iPad2,7", "iPad Mini"},
    {"iPad4,6", "iPad Mini 2"},     {"iPad4,9", "iPad Mini 3"},  {"iPad5,2", "iPad Mini 4"},      {"iPad6,8", "iPad Pro"},
    {"AppleTV5,3", "Apple TV"},     {"x86_64", "Simulator"},
};

}  // namespace

std::string_view IOSShell::getDeviceName(std::string_view platformId) {
    // "iPhone9,3" gives "iPhone 7". An id without a row comes back as the caller's own view, so it
    // lasts no longer than the text behind it.
    for (const auto& [id, name] : models)
        if (id == platformId) return name;
    return platformId;
}

std::deque<MobileShell::Step> IOSShell::startSteps() {
    // "device" leads because later steps ask `deviceManager`, and "first advertisement" needs the
    // manager that "advertisements" may have set.
    return {
        {"device", base::on<&IOSShell::initDeviceManager>(this)}, {"attribution", base::on<&IOSShell::initAdjust>(this)},
        {"sound", base::on<&IOSShell::initIOSAudio>(this)},       {"analytics", base::on<&IOSShell::initAnalytics>(this)},
        {"advertisements", base::on<&IOSShell::initAds>(this)},   {"notifications", base::on<&IOSShell::initNotifications>(this)},
        {"offer wall", base::on<&IOSShell::initTapJoy>(this)},    {"first advertisement", base::on<&IOSShell::postInitAds>(this)},
    };
}

// Music of others goes on, and the switch at the side of the phone counts.
void IOSShell::initIOSAudio() {
    if (const auto system = context_.platform->extensions.open("com.zestoria.system")) system->tell("playAmbient");
    context_.clock->schedule([this] { postInitAudio(); }, 1000);
    tellTiming("audio");
}

void IOSShell::postInitAudio(bool) {
    constexpr std::int64_t pause = 2000;
    // Both the start and a return to the game come here, so a timer that still runs is kept and no
    // second one is made.
    if (!musicPollTimer_.running()) musicPollTimer_ = context_.platform->timers->every(pause, base::on<&IOSShell::listenForOthers>(this));
}

void IOSShell::listenForOthers() {
    const bool others = isDeviceMusicPlaying();
    // Other music mutes the game and leaves the flag false; the first quiet tick restores the
    // sound and sets it, and later quiet ticks change nothing. While the device manager is paused
    // the flag goes false, so restoring waits for the first quiet tick after the pause.
    if (others)
        audioManager->muteAll();
    else if (!isGameMusic_ && !deviceManager.isPaused())
        audioManager->restoreAudioSettings();
    isGameMusic_ = !others && !deviceManager.isPaused();
}

void IOSShell::initAnalytics() {
    const DeviceInfo& info = deviceInfo = deviceManager.getDeviceInfo();
    context_.log->info("deviceInfo :" + base::masked(info.record()));
    // The context gets the readable name, while the tracking below sends the raw id as `machine`.
    context_.mobileContext->mobileModel = getDeviceName(info["platform"]);
    context_.mobileContext->mobileOSVersion = info["systemVersion"];
    analytics::InGameBITracking(context_).trackDeviceInfo({.timestamp = base::parseInt(context_.mobileContext->serverTime()),
                                                           .machine = info["platform"],
                                                           .model = info["model"],
                                                           .osVersion = info["systemVersion"],
                                                           .network = context_.network,
                                                           .viewNetwork = context_.network,
                                                           .iosVendorId = info["encryptedIOSVendorId"],
                                                           .iosAdvertisingId = info["encryptedIOSAdId"]});
}

void IOSShell::onActivate() {
    MobileShell::onActivate();
    // Gives the sound back without waiting for a tap; a tap still awaited since the pause then
    // finds nothing to resume.
    deviceManager.resumeGameAndAudio();
    notifications->localNotificationsStop();
    isGameMusic_ = false;  // others may have played meanwhile, and the player's choices still wait
    postInitAudio(true);
}

void IOSShell::deactivateAudio() {
    deviceManager.pauseGameAndAudio();
    musicPollTimer_.stop();
}

}  // namespace shell
