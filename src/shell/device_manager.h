#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "shell/device_extension.h"

namespace frame {
class SystemContext;
}

namespace shell {

// The game's side of the device extension. Where a device has none, each question has a neutral answer. When something takes the
// sound or the player's attention, it silences the game and gives the sound back afterwards.
class DeviceManager : public base::Object {
public:
    explicit DeviceManager(frame::SystemContext& context) : context_(context) {}

    DeviceExtensionContext& context();                // made when first needed
    void initialize();                                // opens the extension; another one if a box of the start has needed it already
    void initCallbacks(std::function<void()> pause);  // which stops a level that is being played; listens to the device from then on
    void destroy();

    void pauseGame() { pause_(); }
    void pauseGameAndAudio();
    void resumeGameAndAudio();
    bool isPaused() const { return paused_; }  // the sound is taken

    std::string getExternalFilesDir() const { return ask("getExternalFilesDir").text(); }
    void setClipboardString(std::string_view text) const { ask("setClipboardString", {text}); }
    bool checkMediaAvailability() const { return ask("checkMediaAvailability").truthy(); }
    DeviceInfo getDeviceInfo(IExtension::Report advertisingId = {}) const {
        return DeviceInfo(ask("getDeviceInfo", {}, std::move(advertisingId)));
    }
    std::string getUserId() const { return ask("getUserId").text(); }
    bool isAppRestricted() const { return ask("isAppRestricted").truthy(); }
    std::string androidGetGameHash(std::string_view appId) const { return ask("getGameHash", {appId}).text(); }
    void iosStopBackgroundMusic() const { ask("stopBackgroundMusic"); }
    bool iosIsOtherAudioPlaying() const { return ask("isOtherAudioPlaying").truthy(); }
    void androidInitHeadsetPlug(IExtension::Report report) const { ask("initHeadsetPlug", {}, std::move(report)); }
    void androidAudioGainFocus() const { ask("androidAudioGainFocus"); }
    void androidAudioAbandonFocus() const { ask("androidAudioAbandonFocus"); }
    void androidBatteryStateRegisterReceiver(IExtension::Report report) const {
        ask("batteryStateRegisterReceiver", {}, std::move(report));
    }
    void androidSpecialKeyPress(IExtension::Report report) const { ask("detectKeyPress", {}, std::move(report)); }
    bool isAmazonDevices() const { return ask("isAmazonDevices").truthy(); }
    void significantEventForRate() const { ask("significantEventForRate"); }
    void openDeviceSettings() const { ask("openDeviceSettings"); }
    void exitGame() const;
    void rateMe(std::string_view marketUrl);
    bool getRateMeShown() const { return rateMeShown_; }
    void showNativePopup(NativePopup popup) { context().extension().showNativePopup(std::move(popup)); }

private:
    base::Value ask(std::string_view operation, const base::Value::List& arguments = {}, IExtension::Report report = {}) const;
    void onDeviceEvent(const DeviceEvent& event);

    frame::SystemContext& context_;
    std::vector<std::shared_ptr<DeviceExtensionContext>> opened_;  // the latest is in use; the others still answer for their boxes
    std::function<void()> pause_ = [] {};
    bool paused_ = false, rateMeShown_ = false;
};

}  // namespace shell
