#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "base/listener_list.h"
#include "base/object.h"
#include "hub/formatted_logger.h"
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
                                *IO_ERROR = "ioError";

    AutoRetryURLLoader(platform::Platform& platform, FormattedLogger& log, AutoRetryURLLoaderOptions options)
        : platform_(platform), log_(log), options_(std::move(options)) {}

    void load();    // throws std::logic_error when it was called before, and without a factory
    void cancel();  // tells that it is complete, each time

    base::ListenerList<void(const std::string& event)> events{"loader"};
    std::string data, error;
    int attempt = 0;
    bool canceled = false, completed = false;

private:
    void begin();
    void answered(const platform::HttpAnswer& answer);

    platform::Platform& platform_;
    FormattedLogger& log_;
    const AutoRetryURLLoaderOptions options_;
    platform::HttpRequest request_;
    std::shared_ptr<platform::Http::Request> loader_;
    platform::Timers::Timer pendingRetry_;
};

}  // namespace hub
