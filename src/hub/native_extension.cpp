#include "hub/native_extension.h"

#include <stdexcept>

#include "base/masked.h"
#include "base/text.h"

namespace hub {

ValtaraExtensionContext::ValtaraExtensionContext(platform::Platform& platform, const Build& build, Settings settings)
    : hub(build, &CentralHub::instance(build)), platform_(platform), build_(build), settings_(std::move(settings)) {
    hub.register_(&hub);
}

bool ValtaraExtensionContext::isIOS(const platform::Platform& platform) { return base::contains(platform.device.manufacturer, "iOS"); }
bool ValtaraExtensionContext::isAndroid(const platform::Platform& platform) {
    return base::contains(platform.device.manufacturer, "Android");
}

void ValtaraExtensionContext::initialize(const base::Value& options) {
    assertIsNotDestroyed();
    onPreInitialize(options);
    context_ = platform_.extensions.open(settings_.extensionID, settings_.contextType);
    if (!context_)
        throw std::runtime_error(
            "Unable to create the extension context. Something in the implementation and the extension.xml don't match up. The "
            "initializer and finalizer could be named incorrectly.");
    hub.register_<INativeExtensionContext>(this);
    context_->status.add(base::on<&ValtaraExtensionContext::onStatus>(this));
    if (build_.opensBeforeInjected) onPostInitialize(options);
    if (!log) {
        hub.injectIntoAndAssertLogWriter(*this);
        log->verbose(settings_.logSource, "Automatically performed dependency injection from CentralHub into extension %s, %s",
                     settings_.extensionID, type());
    }
    if (!build_.opensBeforeInjected) onPostInitialize(options);
    log->info(settings_.logSource, "Initialized %s, %s", settings_.extensionID, type());
}

void ValtaraExtensionContext::destroy() {
    if (destroyed_) return;
    onPreDestory();
    if (context_) context_->status.remove(base::on<&ValtaraExtensionContext::onStatus>(this));
    context_ = nullptr;
    onPostDestroy();
    if (log && (build_.alwaysTellsEnd || !settings_.contextType.empty()))
        log->info(settings_.logSource, "Destroyed %s, %s", settings_.extensionID, type());
    destroyed_ = true;
}

base::Value ValtaraExtensionContext::call(std::string_view method, const base::Value::List& arguments) {
    assertIsNotDestroyed();
    assertHasContext();
    if (log->logLevel >= FormattedLogger::LOGLEVEL_VERBOSE) {
        std::vector<std::string> words;
        for (const base::Value& argument : arguments)
            words.push_back(argument.isRecord() || argument.isList() ? base::masked(argument) : argument.text());
        log->verbose(settings_.logSource, "Calling %s, %s. %s(%s)", settings_.extensionID, type(), method, base::join(words, ", "));
    }
    return context_->call(method, arguments);
}

// What the native half logs goes no further, and stands there as it is.
void ValtaraExtensionContext::onStatus(const std::string& code, const std::string& level) {
    const std::string source = sprintf("NATIVE %s, %s", {settings_.extensionID, type()});
    if (code == EXT_LOG_ERROR)
        log->error(source, "%s", level);
    else if (code == EXT_LOG_WARN)
        log->warn(source, "%s", level);
    else if (code == EXT_LOG_INFO)
        log->info(source, "%s", level);
    else if (code == EXT_LOG_VERBOSE)
        log->verbose(source, "%s", level);
    else
        status.call(code, level);
}

void ValtaraExtensionContext::makeImplementation() {
    const Make& make = settings_.ios && isIOS(platform_)           ? settings_.ios
                       : settings_.android && isAndroid(platform_) ? settings_.android
                                                                   : settings_.desktop;
    if (!make) return;
    const auto made = make();
    if (auto* const target = dynamic_cast<Injected*>(made.get())) hub.injectInto(*target);
    implementation_ = made;
}

void ValtaraExtensionContext::assertIsNotDestroyed() const {
    if (destroyed_) fail("This context has been destroyed. Maybe you need to create a new one? %s, %s");
}
void ValtaraExtensionContext::assertHasContext() const {
    if (!context_) fail("Context is not initialized. Call initialize(). %s, %s");
}

void ValtaraExtensionContext::fail(std::string_view sentence) const {
    if (log) log->error(settings_.logSource, sentence, settings_.extensionID, type());
    throw std::logic_error(sprintf(sentence, {settings_.extensionID, type()}));
}

}  // namespace hub
