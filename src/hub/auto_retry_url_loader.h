#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "base/listener_list.h"
#include "base/object.h"
#include "hub/central_hub.h"
#include "platform/platform.h"

namespace hub {

struct AutoRetryURLLoaderOptions {
    std::function<platform::HttpRequest()> urlRequestFactory;  // for each attempt anew
    int maxAttempts = 5;
    std::int64_t timeoutMSBase = 1000;
    std::function<std::int64_t(int attempt)> calculateTimeout{};  // after a failed one; else from 2 to 4 seconds, 4 to 8, and so on
};

// Loads one text, and tries again for a while. One object serves one load.
class AutoRetryURLLoader : public base::Object {
public:
    static constexpr const char *RETRYING = "RETRYING", *SCHEDULING_RETRY = "SCHEDULING_RETRY", *COMPLETE = "complete",
                                *IO_ERROR = "ioError", *SECURITY_ERROR = "securityError", *HTTP_STATUS = "httpStatus",
                                *PROGRESS = "progress";

    AutoRetryURLLoader(platform::Platform& platform, AutoRetryURLLoaderOptions options,
                       FormattedLogger& log = *CentralHub::instance(deviceBuild).log())
        : platform_(platform), log_(log), options_(std::move(options)) {}

    void load();    // throws std::logic_error when it was called before, and without a factory or an address
    void cancel();  // tells that it is complete, each time

    base::ListenerList<void(const std::string& event)> events{"loader"};
    std::string data, error;
    int attempt = 0;
    int responseStatus = 0;                         // 0: nobody has answered yet
    std::uint64_t bytesLoaded = 0, bytesTotal = 0;  // of this attempt; a total of 0 isn't known
    bool canceled = false, completed = false;

private:
    void begin();
    void progressed(const platform::HttpProgress& progress);
    void answered(const platform::HttpAnswer& answer);
    void failed(bool refused);

    platform::Platform& platform_;
    FormattedLogger& log_;
    const AutoRetryURLLoaderOptions options_;
    platform::HttpRequest request_;
    std::shared_ptr<platform::Http::Request> loader_;
    platform::Timers::Timer pendingRetry_;
};

}  // namespace hub
