#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "base/listener_list.h"
#include "base/object.h"
#include "hub/central_hub.h"
#include "platform/platform.h"

namespace hub {

// The way to the native half of a feature: calls by name, and reports (code, level) that come later.
class INativeExtensionContext : public base::Object, public platform::Neighbour {
public:
    virtual void initialize(const base::Value& options = {}) = 0;
    virtual void destroy() = 0;
    virtual base::Value call(std::string_view method, const base::Value::List& arguments = {}) = 0;
    base::ListenerList<void(const std::string& code, const std::string& level)> status{"native extension"};
};

// The base of these contexts. It opens the extension, writes what the native half logs, and makes, on first use, the class that does
// the real work on this platform. That one gets from the context's own hub what it wants: the context, the hub and the log.
class ValtaraExtensionContext : public INativeExtensionContext, public Injected {
public:
    static constexpr const char *EXT_LOG_ERROR = "EXT_LOG_ERROR", *EXT_LOG_WARN = "EXT_LOG_WARN", *EXT_LOG_INFO = "EXT_LOG_INFO",
                                *EXT_LOG_VERBOSE = "EXT_LOG_VERBOSE";
    using Make = std::function<std::shared_ptr<base::Object>()>;
    struct Settings {
        std::string extensionID, logSource;
        Make desktop, ios, android;
        std::string contextType{};  // empty: none
    };

    ValtaraExtensionContext(platform::Platform& platform, const Build& build, Settings settings);

    static bool isIOS(const platform::Platform& platform);
    static bool isAndroid(const platform::Platform& platform);

    void initialize(const base::Value& options = {}) final;  // throws std::runtime_error when this device has no such extension
    void destroy() final;
    base::Value call(std::string_view method, const base::Value::List& arguments = {}) override;  // throws before and after the two

    void inject(Fields& fields) override { fields.add(log); }

protected:
    virtual void onPreInitialize(const base::Value&) {}
    virtual void onPostInitialize(const base::Value&) {}
    virtual void onPreDestory() {}
    virtual void onPostDestroy() {}
    void assertIsNotDestroyed() const;
    void assertHasContext() const;

    // Null when this platform has no such class.
    template <class T>
    T* implementation() {
        if (!implementation_) makeImplementation();
        return dynamic_cast<T*>(implementation_.get());
    }

    FormattedLogger* log = nullptr;  // from `initialize` on
    CentralHub hub;

private:
    void makeImplementation();
    void onStatus(const std::string& code, const std::string& level);
    [[noreturn]] void fail(std::string_view sentence) const;
    base::Value type() const { return settings_.contextType.empty() ? base::Value() : base::Value(settings_.contextType); }

    platform::Platform& platform_;
    const Build& build_;
    const Settings settings_;
    std::shared_ptr<platform::Extension> context_;
    std::shared_ptr<base::Object> implementation_;
    bool destroyed_ = false;
};

}  // namespace hub
