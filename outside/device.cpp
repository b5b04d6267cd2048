#include "outside/device.h"

#include "base/numbers.h"

namespace outside {

Device::~Device() {
    for (const auto& answered : shown_) world_.platform.dialogs->withdraw(answered);
}

base::Value Device::call(std::string_view function, const base::Value::List& arguments) {
    return world_.now(function, usual(function, arguments));
}

base::Value Device::usual(std::string_view function, const base::Value::List& arguments) {
    platform::Application& application = *world_.platform.application;
    const auto first = [&] { return arguments.empty() ? std::string() : arguments[0].text(); };
    if (function == "getDeviceInfo") {
        if (phone_.isAndroid()) phone_.report("Action.GoogleAdsId", "00000000-0000-0000-0000-000000000000");
        return info();
    }
    if (function == "initHeadsetPlug") phone_.report("Action.HeadsetUnplugReceived", phone_.headsetIn() ? "false" : "true");
    if (function == "isOtherAudioPlaying") return phone_.otherMusicPlays();
    if (function == "stopBackgroundMusic") phone_.stopOtherMusic();
    if (function == "audioGainFocus") return phone_.stopOtherMusic(), true;
    if (function == "setClipboardString") application.setClipboard(first());
    if (function == "showNativePopup") showBox(arguments);
    if (function == "rateMe") application.openAddress(arguments.back().text());
    if (function == "exitGame") application.quit();
    if (function == "openDeviceSettings") phone_.openSettings();
    if (function == "checkMediaAvailability") return true;
    if (function == "getExternalFilesDir") return "/storage/zestoria";
    if (function == "getUserId") return info()["androidID"];
    if (function == "getGameHash") return "";
    if (function == "isBrowserAvailable" || function == "isGuidedAccessEnabled" || function == "isAmazonDevices") return false;
    return {};
}

// Nobody's numbers: they only look like those of a phone.
base::Value Device::info() const {
    const bool android = phone_.isAndroid();
    const platform::DeviceProfile& device = world_.platform.device;
    return base::Value::record({{"type", "com.valtara.extensions.device.models.DeviceInfo"},
                                {"name", "Robin's phone"},
                                {"systemName", android ? "Android" : "iPhone OS"},
                                {"systemVersion", android ? "9" : "9.3.1"},
                                {"model", android ? "Test Phone" : "iPad"},
                                {"localizedModel", android ? "Test Phone" : "iPad"},
                                {"platform", android ? "testphone" : "iPad4,3"},
                                {"carrier", "Test Carrier"},
                                {"country", device.localeId.size() > 3 ? device.localeId.substr(3) : "US"},
                                {"language", device.language},
                                {"mac", "02:00:00:00:00:00"},
                                {"deviceID", "test-device"},
                                {android ? "androidID" : "IOSVendorId", "test-device"},
                                {"IOSAdTrackEnabled", "false"}});
}

// Title, message, the button that closes, the others; on iOS a number that comes back with the answer.
void Device::showBox(const base::Value::List& arguments) {
    if (arguments.size() < 4) return;
    platform::Dialog box{arguments[0].text(), arguments[1].text(), {arguments[2].text()}, {}};
    for (const base::Value& label : arguments[3].items()) box.buttons.push_back(label.text());
    const int others = static_cast<int>(arguments[3].size());
    const std::string number = arguments.size() > 4 ? arguments[4].text() + "|" : "";
    box.answered = [this, number, others](int button) {
        if (phone_.isAndroid()) return status.call("AlertDialog.status", base::numberToText(std::int64_t{button}));
        status.call("NATIVE_DIALOG_CLOSE", number + base::numberToText(std::int64_t{button == 0 ? others : button - 1}));
    };
    shown_.push_back(box.answered);
    world_.platform.dialogs->show(std::move(box));
}

}  // namespace outside
