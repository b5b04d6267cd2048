/*
 * Translates the game's requests to a device into native calls and brings the device's reports
 * back to whoever asked. A request is looked up by name in one table, which gives the native
 * function and the kind of answer; read() checks a native answer, and without() supplies one where
 * there is no function. Later reports arrive in onStatus and go to stored callbacks and to
 * listeners. Boxes differ: Android's answers carry no number, so its boxes queue up, while those
 * of iOS are numbered and found again by that number.
 */
#include "shell/device_extension.h"

#include <fmt/format.h>

#include <algorithm>
#include <iterator>
#include <stdexcept>

#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"

namespace shell {
namespace {

// The order of these names is the order of the lines in DeviceInfo::text(). A field that isn't
// listed doesn't appear there.
constexpr const char* infoFields[] = {"name",
                                      "systemName",
                                      "systemVersion",
                                      "model",
                                      "localizedModel",
                                      "platform",
                                      "openUdid",
                                      "mac",
                                      "carrier",
                                      "rawMac",
                                      "IMEI",
                                      "country",
                                      "language",
                                      "IOSVendorId",
                                      "encryptedIOSVendorId",
                                      "IOSAdTrackEnabled",
                                      "IOSAdId",
                                      "encryptedIOSAdId",
                                      "androidID",
                                      "odin",
                                      "deviceID"};

enum class Answer { nothing, flag, text, info };

struct Operation {
    const char* name;
    const char *android, *ios;  // the native function; null where the platform has none
    Answer answer = Answer::nothing;
    bool otherwise = false;       // the flag where there is no native function
    const char* trace = nullptr;  // what the trace calls it, if not by its name
};
// The first name is what callers use, and the native one may differ: "isAppRestricted" calls
// "isBrowserAvailable" on Android and "isGuidedAccessEnabled" on iOS. A new operation needs a row
// here before any of the extensions accepts it.
constexpr Operation operations[] = {
    {"getExternalFilesDir", "getExternalFilesDir", "getExternalFilesDir", Answer::text},
    {"setClipboardString", "setClipboardString", "setClipboardString"},
    {"checkMediaAvailability", "checkMediaAvailability", nullptr, Answer::flag, true},
    {"getDeviceInfo", "getDeviceInfo", "getDeviceInfo", Answer::info},
    {"getUserId", "getUserId", "getUserId", Answer::text},
    {"getGameHash", "getGameHash", nullptr, Answer::text},
    {"isAppRestricted", "isBrowserAvailable", "isGuidedAccessEnabled", Answer::flag},
    {"stopBackgroundMusic", nullptr, "stopBackgroundMusic"},
    {"isOtherAudioPlaying", nullptr, "isOtherAudioPlaying", Answer::flag},
    {"initHeadsetPlug", "initHeadsetPlug", nullptr},
    {"androidAudioGainFocus", "audioGainFocus", nullptr, Answer::flag},
    {"androidAudioAbandonFocus", "audioAbandonFocus", nullptr},
    {"rateMe", "rateMe", "rateMe"},
    {"significantEventForRate", nullptr, "significantEventForRate"},
    {"exitGame", "exitGame", "exitGame"},
    {"openDeviceSettings", "openDeviceSettings", "openDeviceSettings"},
    {"detectKeyPress", "detectSpecialKeyPress", nullptr, Answer::nothing, false, "detectSpecialKeyPress"},
    {"isAmazonDevices", "isAmazonDevices", nullptr, Answer::flag},
    {"batteryStateRegisterReceiver", "batteryStateRegisterReceiver", nullptr},
    {"fullGameMute", nullptr, nullptr},
    {"fullGameUnMute", nullptr, nullptr, Answer::nothing, false, "fullGameMute"},
    {"setAppIsDisconnected", nullptr, nullptr, Answer::nothing, false, "setIsDisconnected"},
};

const Operation& operationOf(std::string_view name) {
    const auto* const found =
        std::find_if(std::begin(operations), std::end(operations), [&](const Operation& one) { return one.name == name; });
    // An unknown name throws on a computer, too, since DefaultExtension looks it up here as well.
    if (found == std::end(operations)) throw std::logic_error("A device can't do " + std::string(name) + ".");
    return *found;
}

void trace(const std::string& line) { base::Trace::write(base::LogLevel::info, line); }
std::string traceName(const Operation& operation) { return operation.trace ? operation.trace : operation.name; }

// An answer of another kind is none.
base::Value read(const Operation& operation, const base::Value& answer) {
    switch (operation.answer) {
        case Answer::flag:
            // Whatever doesn't equal a true flag becomes false, so the caller gets a flag even if
            // the native side gave nothing.
            return answer == base::Value(true);
        case Answer::text:
            return answer.isText() ? answer : base::Value();
        case Answer::info:
            // A record without the expected type is dropped, and a DeviceInfo made from the empty
            // value then tests as false.
            return answer["type"].text() == DeviceInfo::TYPE ? answer : base::Value();
        case Answer::nothing:
            break;
    }
    return {};
}

// The kind of answer decides: checkMediaAvailability is true on iOS because its row says so,
// isOtherAudioPlaying is false on Android, and getGameHash on iOS is an empty text.
base::Value without(const Operation& operation) {
    return operation.answer == Answer::flag   ? base::Value(operation.otherwise)
           : operation.answer == Answer::text ? base::Value("")
                                              : base::Value();
}

base::Value::List labels(const std::vector<std::string>& texts) { return {texts.begin(), texts.end()}; }

// A new one each time: nothing on a computer names the player's device.
std::string randomId(platform::Platform& platform) {
    std::string id;
    for (const char byte : platform.secureRandomBytes(16)) {
        // Sixteen bytes give 32 digits, and the lengths 8, 13, 18 and 23 already count the dashes
        // set before. The result has 36 characters in groups of 8, 4, 4, 4 and 12.
        if (id.size() == 8 || id.size() == 13 || id.size() == 18 || id.size() == 23) id += '-';
        // Without the cast, bytes above 7F would be formatted as negative numbers where char is
        // signed.
        id += fmt::format("{:02X}", static_cast<unsigned char>(byte));
    }
    return id;
}

}  // namespace

std::string DeviceInfo::text() const {
    std::string result;
    for (const char* const field : infoFields) result += std::string(field) + ": " + record_[field].textOr("null") + "\n";
    return result;
}

base::Value AndroidExtension::ask(std::string_view name, const base::Value::List& arguments, Report report) {
    const Operation& operation = operationOf(name);
    if (operation.android) {
        // Stored before the native call, so that a report coming during the call finds its
        // callback. Asking again without a report replaces the earlier callback with an empty one.
        reports_.insert_or_assign(std::string(name), std::move(report));
        return read(operation, context->ask(operation.android, arguments));
    }
    if (name == "stopBackgroundMusic") trace("stopBackgroundMusic");
    if (name == "significantEventForRate") trace("Rate Me is unsupported on Android. Sifnificant event not handled.");
    return without(operation);
}

void AndroidExtension::showNativePopup(NativePopup popup) {
    std::erase_if(popups_, [](const auto& waiting) { return waiting.first.expired(); });  // those of an earlier run
    // The weak pointer lets a waiting box outlast its context without keeping it alive.
    popups_.emplace_back(context->weak_from_this(), std::move(popup));
    // With others ahead in the queue this box just waits; answered() shows it when its turn comes.
    if (popups_.size() == 1) showFirst();
}

// One that can't show must not keep the others waiting.
void AndroidExtension::showFirst() {
    while (!popups_.empty()) {
        const auto& [opening, popup] = popups_.front();
        const auto context = std::dynamic_pointer_cast<hub::INativeExtensionContext>(opening.lock());
        // The box stays at the front while it shows, since answered() takes the front one as the
        // box the player has answered.
        if (context && context->tell("showNativePopup", {popup.title, popup.message, popup.close, labels(popup.others)})) return;
        // Copied because pop_front destroys the box that `popup` refers to. If the context is
        // gone, the box is dropped without a call to refused.
        const auto refused = context ? popup.refused : nullptr;
        popups_.pop_front();
        if (refused) refused();
    }
}

// "0" is the button that closes, "1" the first of the others, and anything else the second.
void AndroidExtension::answered(const DeviceEvent& event) {
    // An answer with no box waiting is ignored.
    if (popups_.empty()) return;
    const NativePopup popup = std::move(popups_.front().second);
    popups_.pop_front();
    // Goes before the callback. A callback that opens a box on an empty queue shows it at once,
    // and calling showFirst after that would show the same box twice.
    showFirst();
    const std::size_t other = event.level == "1" ? 0 : 1;
    // A position past the end gives an empty Report: with one entry in otherAnswers, level "2"
    // calls nobody.
    const Report answer = event.level == "0" ? popup.closed : other < popup.otherAnswers.size() ? popup.otherAnswers[other] : Report();
    if (answer) answer(event);
}

void AndroidExtension::onStatus(const std::string& code, const std::string& level) {
    // Leads from a report's code to the key in reports_. Both battery codes share one key, so one
    // callback hears both. The empty name for ALERT_DIALOG only makes the code known; its answers
    // go to the queue of boxes.
    static const std::map<std::string, std::string, std::less<>> askedBy = {{HEADSET_STATE_CHANGED, "initHeadsetPlug"},
                                                                            {BATTERY_CHARGING, "batteryStateRegisterReceiver"},
                                                                            {LOW_BATTERY, "batteryStateRegisterReceiver"},
                                                                            {KEY_PRESS_EVENT, "detectKeyPress"},
                                                                            {GOOGLE_AD_ID, "getDeviceInfo"},
                                                                            {ALERT_DIALOG, ""}};
    if (code == NativeEvent::MEDIA_STATUS_RECEIVED || code == NativeEvent::MOCK_STATUS_RECEIVED) {
        // A received status doesn't tell by itself whether media is there, so the device is asked
        // again. The mock status counts as unavailable without asking.
        const bool available = code == NativeEvent::MEDIA_STATUS_RECEIVED && ask("checkMediaAvailability", {}, {}).truthy();
        return events.call(DeviceEvent{code, code, level, available});
    }
    const auto operation = askedBy.find(code);
    // A code that isn't in the table is dropped before the listeners hear of it.
    if (operation == askedBy.end()) return;
    const DeviceEvent event{"status", code, level};
    if (code == ALERT_DIALOG)
        answered(event);
    else if (const Report report = reports_[operation->second])
        report(event);
    // Listeners hear of the event after the callback, and also when there was none.
    events.call(event);
}

// The report callback isn't kept here; later events reach the game through the listeners of
// `events`.
base::Value IOSExtension::ask(std::string_view name, const base::Value::List& arguments, Report) {
    const Operation& operation = operationOf(name);
    if (operation.ios) return read(operation, context->ask(operation.ios, arguments));
    trace("ANDROID feature::" + traceName(operation));
    return without(operation);
}

void IOSExtension::showNativePopup(NativePopup popup) {
    std::vector<Report> answers = std::move(popup.otherAnswers);
    // A button's number is its position in this list: with two other answers, 0 and 1 are theirs
    // and 2 is the closing one. otherAnswers therefore needs an entry for each of the others.
    answers.push_back(std::move(popup.closed));
    // Stored before the native call, so that an answer finds it. Numbers start at 1 and aren't
    // used again by this object.
    popups_[++popupCounter_] = std::move(answers);
    if (context->tell("showNativePopup", {popup.title, popup.message, popup.close, labels(popup.others), popupCounter_})) return;
    // A box that can't show gets no answer, so its callbacks are removed before refused is called.
    popups_.erase(popupCounter_);
    if (popup.refused) popup.refused();
}

// A box tells its number and that of the button: "3|0".
void IOSExtension::onStatus(const std::string& code, const std::string& level) {
    // Other codes go to the listeners as the event's type; their level is not passed on.
    if (code != NativeEvent::NATIVE_DIALOG_CLOSE) return events.call(DeviceEvent{code});
    const std::vector<std::string> numbers = base::split(level, "|");
    const auto popup = popups_.find(base::parseInt(numbers.front()));
    // A number that isn't stored is ignored, so a second answer to the same box does nothing.
    if (popup == popups_.end()) return;
    // A negative number would become a huge one through the cast and fail the size check below.
    const auto button = static_cast<std::size_t>(base::parseInt(numbers.back()));
    const Report answer = button < popup->second.size() ? popup->second[button] : Report();
    // Erased before the callback runs, which is why the answer was copied out first.
    popups_.erase(popup);
    if (answer) answer(DeviceEvent{code});
}

base::Value DefaultExtension::ask(std::string_view name, const base::Value::List& arguments, Report) {
    const Operation& operation = operationOf(name);
    if (name != "getGameHash") trace(traceName(operation));
    // The clipboard is really set, although the operation has no answer.
    if (name == "setClipboardString" && !arguments.empty()) platform_.application->setClipboard(arguments[0].text());
    if (name == "getExternalFilesDir") return "/../Library/Caches";
    if (name == "getUserId") return randomId(platform_);
    // Whatever is left takes the table's answer for a missing function, such as true for
    // checkMediaAvailability and false for isAppRestricted.
    if (name != "getDeviceInfo") return without(operation);
    const platform::DeviceProfile& device = platform_.device;
    // Fields left out, such as "openUdid" and "odin", show as "null" in DeviceInfo::text().
    return base::Value::record({{"type", DeviceInfo::TYPE},
                                {"androidID", "android id #1"},
                                {"carrier", "Orbelle's Cell Service"},
                                {"country", "US"},
                                {"deviceID", "android id #2"},
                                {"IMEI", "android id #3"},
                                {"IOSAdId", "IOS Ad ID"},
                                {"IOSAdTrackEnabled", "true"},
                                {"IOSVendorId", "IOS Vendor ID"},
                                {"language", "en"},
                                {"model", device.manufacturer},
                                {"localizedModel", device.manufacturer},
                                {"name", "Stub Device Name"},
                                {"platform", device.operatingSystem},
                                {"systemName", device.operatingSystem},
                                {"systemVersion", device.runtimeVersion},
                                {"mac", "00:00:00:00:00:00"},
                                {"rawMac", "00:00:00:00:00:00"}});
}

// The box is only traced. Neither an answer nor refused is called, so a caller mustn't wait for
// one on a computer.
void DefaultExtension::showNativePopup(NativePopup popup) {
    trace("showNativePopup::" + popup.title + "," + popup.message + "," + popup.close);
}

// Hands over one factory for each kind of extension: default, iOS and Android. The default one
// keeps a reference to the platform, which must therefore outlive this context.
DeviceExtensionContext::DeviceExtensionContext(platform::Platform& platform)
    : ValtaraExtensionContext(platform, hub::deviceBuild,
                              {EXTENSION_ID, "DeviceExtensionContext", [&platform] { return std::make_shared<DefaultExtension>(platform); },
                               [] { return std::make_shared<IOSExtension>(); }, [] { return std::make_shared<AndroidExtension>(); }}) {}

}  // namespace shell
