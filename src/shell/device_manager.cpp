/*
 * Passes the game's questions to the device extension opened last and turns the events it sends
 * into pauses. A question goes through `ask` as an operation name with a list of arguments, and an
 * empty value comes back while no extension is open. Events arrive in `onDeviceEvent` once
 * `initCallbacks` has run. `paused_` is shared by pausing and resuming, so that repeated events
 * change the sound once.
 */
#include "shell/device_manager.h"

#include "content/meta_data.h"
#include "frame/system_context.h"
#include "shell/audio_managers.h"
#include "shell/inative_shell.h"

namespace shell {

DeviceExtensionContext& DeviceManager::context() {
    if (opened_.empty()) initialize();
    return *opened_.back();
}

void DeviceManager::initialize() {
    if (!opened_.empty()) context_.log->error("Device context already initialized.", this);
    // A second call still opens another extension, which answers from then on; the earlier ones
    // stay in the list until `destroy`.
    const auto extension = std::make_shared<DeviceExtensionContext>(*context_.platform);
    extension->initialize();
    opened_.push_back(extension);
}

void DeviceManager::initCallbacks(std::function<void()> pause) {
    pause_ = std::move(pause);
    context().extension().events.add(base::on<&DeviceManager::onDeviceEvent>(this));
}

void DeviceManager::destroy() {
    for (const auto& extension : opened_) extension->destroy();
    opened_.clear();
}

base::Value DeviceManager::ask(std::string_view operation, const base::Value::List& arguments, IExtension::Report report) const {
    return opened_.empty() ? base::Value() : opened_.back()->extension().ask(operation, arguments, std::move(report));
}

void DeviceManager::onDeviceEvent(const DeviceEvent& event) {
    using namespace NativeEvent;
    if (event.type == EXT_LOGGING) context_.log->info("DeviceManager::onDeviceLogging - " + event.type);
    if (event.type == "status") {
        // The advertising id comes as the level of this status, so the log gets a mark in its
        // place.
        const bool isSecret = event.code == AndroidExtension::GOOGLE_AD_ID;
        context_.log->info("DeviceManager::onStatusEvent - " + event.code + ":" + (isSecret ? "…" : event.level));
    }
    // This calls `pause_` alone: `paused_` stays as it is and the sound isn't touched here.
    if (event.type == AUDIO_STATUS_DEVICE_REMOVED || event.type == AUDIO_STATUS_DEVICE_ADDED) pauseGame();
    if (event.type == AUDIO_STATUS_INTERRUPT_BEGIN || event.type == BATTERY_STATUS_LOW) pauseGameAndAudio();
    if (event.type == AUDIO_STATUS_INTERRUPT_END) resumeGameAndAudio();
}

void DeviceManager::pauseGameAndAudio() {
    // `exchange` gives the old value: a low battery during an interruption finds true and returns,
    // so one resume ends both.
    if (std::exchange(paused_, true)) return;
    pause_();
    context_.nativeShell->audioManager->setGameActive(false);
    context_.nativeShell->audioManager->muteAll();
}

void DeviceManager::resumeGameAndAudio() {
    if (!std::exchange(paused_, false)) return;
    context_.log->info("resumeGame");
    context_.nativeShell->audioManager->setGameActive(true);
    context_.nativeShell->audioManager->restoreAudioSettings();
}

// However little the phone does, the player gets out.
void DeviceManager::exitGame() const {
    ask("exitGame");
    context_.platform->application->quit();
}

void DeviceManager::rateMe(std::string_view marketUrl) {
    rateMeShown_ = true;
    base::Value::List words;
    for (const char* const key : {"s_rate_prompt_title", "s_rate_prompt_message", "s_rate_prompt_cancel_label",
                                  "s_rate_prompt_rate_button_label", "s_rate_prompt_ratelater_button_label"})
        words.push_back(context_.text(key));
    // These follow the five texts, and the address comes last: ten arguments, in a fixed order.
    for (const int number : {0, -1, 1, 0}) words.push_back(number);  // days, events and launches before it asks, and again
    words.push_back(marketUrl);
    ask("rateMe", words);
}

}  // namespace shell
