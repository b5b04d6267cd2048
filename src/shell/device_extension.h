#pragma once
#include <deque>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "hub/native_extension.h"

namespace shell {

// What a device tells about itself. The numbers that name it are for the analytics alone, never for the log.
class DeviceInfo {
public:
    static constexpr const char* TYPE = "com.valtara.extensions.device.models.DeviceInfo";

    DeviceInfo() = default;
    explicit DeviceInfo(base::Value record) : record_(std::move(record)) {}
    explicit operator bool() const { return record_.isRecord(); }
    std::string operator[](std::string_view field) const { return record_[field].text(); }
    const base::Value& record() const { return record_; }
    std::string text() const;  // a line for each field, "null" where there is nothing

private:
    base::Value record_;
};

// What the device has to report. `type` is its name; Android's reports are all of the type "status" and have their name in `code`.
struct DeviceEvent {
    std::string type, code{}, level{};
    bool isAvailable = false;  // of external media
};

namespace NativeEvent {
inline constexpr const char *EXT_LOGGING = "EXT_LOGGING", *MEDIA_STATUS_RECEIVED = "MediaStatusEvent.StatusReceived",
                            *MOCK_STATUS_RECEIVED = "MediaStatusEvent.MockStatusReceived", *NATIVE_DIALOG_CLOSE = "NATIVE_DIALOG_CLOSE",
                            *BATTERY_STATUS_LOW = "BatteryStatusLow", *AUDIO_STATUS_INTERRUPT_BEGIN = "AudioInterruptionBegin",
                            *AUDIO_STATUS_INTERRUPT_END = "AudioInterruptionEnd",
                            *AUDIO_STATUS_DEVICE_ADDED = "AudioRouteChange_NewDeviceAvailable",
                            *AUDIO_STATUS_DEVICE_REMOVED = "AudioRouteChange_OldDeviceUnavailable";
// Nobody listens to these yet.
inline constexpr const char *CUSTOM_EVENT = "CustomEvent", *BATTERY_STATUS_CHARGING = "BatteryStatusCharging",
                            *AUDIO_STATUS_ROUTE_UNKNOWN = "AudioRouteChange_Unknown",
                            *AUDIO_STATUS_CATEGORY_CHANGE = "AudioRouteChange_CategoryChange",
                            *AUDIO_STATUS_OVERRIDE = "AudioRouteChange_Override", *AUDIO_STATUS_WAKE = "AudioRouteChange_WakeFromSleep",
                            *AUDIO_STATUS_NO_ROUTE = "AudioRouteChange_NoSuitableRouteForCategory",
                            *GUIDED_ACCESS_STATUS_CHANGED_ENABLED = "GuidedAccessChangedEnabled",
                            *GUIDED_ACCESS_STATUS_CHANGED_DISABLED = "GuidedAccessChangedDisabled";
}  // namespace NativeEvent

// Media outside the device, such as a card. No device here has any.
class IMediaStorage : public base::Object {
public:
    base::ListenerList<void(const DeviceEvent&)> events{"media"};
    virtual bool checkMediaAvailability() = 0;
    virtual std::string getExternalFilesDir() = 0;
    virtual void mockMediaAvailability() = 0;
};

// A box of the device. Its buttons stand in the order close, others.
struct NativePopup {
    using Answer = base::Callback<void(const DeviceEvent&)>;
    std::string title, message, close;
    Answer closed{};
    std::vector<std::string> others{};
    std::vector<Answer> otherAnswers{};
    std::function<void()> refused{};  // the device can't show it: nobody will answer
};

// What a device can do, apart from boxes. A table in the source names the native function of each platform and the answer where there
// is none.
class IExtension : public base::Object {
public:
    using Report = base::Callback<void(const DeviceEvent&)>;
    base::ListenerList<void(const DeviceEvent&)> events{"device"};

    // `report` hears what comes later: the state of the headset, the advertising id. Only one of each kind, the latest.
    virtual base::Value ask(std::string_view operation, const base::Value::List& arguments = {}, Report report = {}) = 0;
    virtual void showNativePopup(NativePopup popup) = 0;
};

class NativeExtension : public IExtension, public hub::Injected {
public:
    void inject(hub::Fields& fields) override { fields.add(context).add(hub).add(log); }
    void postInject() override { context->status.add(base::on<&NativeExtension::onStatus>(this)); }

protected:
    virtual void onStatus(const std::string& code, const std::string& level) = 0;

    hub::INativeExtensionContext* context = nullptr;
    hub::CentralHub* hub = nullptr;
    hub::FormattedLogger* log = nullptr;
};

// Callbacks are shared by all objects of this class: a second opening of the extension doesn't lose them. The native half doesn't say
// which box was answered, so they come one after the other.
class AndroidExtension : public NativeExtension {
public:
    static constexpr const char *HEADSET_STATE_CHANGED = "Action.HeadsetUnplugReceived",
                                *BATTERY_CHARGING = "Action.BatteryChargingReceived", *LOW_BATTERY = "Action.LowBatteryReceived",
                                *ALERT_DIALOG = "AlertDialog.status", *KEY_PRESS_EVENT = "Action.SpecialKeyPress",
                                *GOOGLE_AD_ID = "Action.GoogleAdsId";
    // Reported, too, but nobody listens.
    static constexpr const char *EXTERNAL_SOUND_PLAYING = "EXTERNAL_SOUND_PLAYING_TRUE",
                                *EXTERNAL_SOUND_NOT_PLAYING = "EXTERNAL_SOUND_PLAYING_FALSE", *NATIVE_DIALOG_CLOSE = "NATIVE_DIALOG_CLOSE",
                                *DEVICE_IS_SILENCED = "DEVICE_IS_SILENCED", *DEVICE_IS_NOT_SILENCED = "DEVICE_IS_NOT_SILENCED";

    base::Value ask(std::string_view operation, const base::Value::List& arguments, Report report) override;
    void showNativePopup(NativePopup popup) override;

private:
    void onStatus(const std::string& code, const std::string& level) override;
    static void showFirst();
    void answered(const DeviceEvent& event);

    static inline std::map<std::string, Report, std::less<>> reports_;                      // by the operation that asked for them
    static inline std::deque<std::pair<std::weak_ptr<base::Object>, NativePopup>> popups_;  // the first one shows
};

class IOSExtension : public NativeExtension {
public:
    base::Value ask(std::string_view operation, const base::Value::List& arguments, Report report) override;
    void showNativePopup(NativePopup popup) override;

private:
    void onStatus(const std::string& code, const std::string& level) override;

    int popupCounter_ = 0;
    std::map<int, std::vector<Report>> popups_;  // the other buttons, then the one that closes
};

// Everywhere else: fixed answers, and no reports.
class DefaultExtension : public IExtension {
public:
    explicit DefaultExtension(platform::Platform& platform) : platform_(platform) {}
    base::Value ask(std::string_view operation, const base::Value::List& arguments, Report report) override;
    void showNativePopup(NativePopup popup) override;

private:
    platform::Platform& platform_;
};

class DeviceExtensionContext : public hub::ValtaraExtensionContext {
public:
    static constexpr const char* EXTENSION_ID = "com.valtara.extensions.device";
    explicit DeviceExtensionContext(platform::Platform& platform);
    IExtension& extension() { return *implementation<IExtension>(); }  // after `initialize`
};

}  // namespace shell
