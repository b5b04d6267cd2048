#pragma once
#include <string>
#include <string_view>

#include "base/value.h"

namespace frame {
class SystemContext;
}

namespace analytics {

// Where every record ends: in the log. Only logins leave the device, to the outside service that "amplitudeUrl" and "amplitudeKey"
// of the configuration name; without a key nothing does.
class AmplitudeLogger {
public:
    explicit AmplitudeLogger(frame::SystemContext& context) : context_(context) {}

    void sendToAmplitude(std::string_view record);  // as NameValuesContainer::toURL writes it

private:
    base::Value loginEvent(const base::Value& record);  // none when it isn't one, or is of the same player as the last one
    void logToJSSDK(const base::Value& event);

    frame::SystemContext& context_;
    std::string lastLoginUserID_;
    bool pageKnows_ = false;
};

// Tells the page around the game, where there is one, how levels and lands begin and end.
struct Analytics {
    static void trackTeakEvent(frame::SystemContext& context, std::string_view action, std::string_view objectType,
                               const base::Value& objectInstance = {});
};

}  // namespace analytics
