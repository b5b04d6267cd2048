#pragma once
#include <cstdint>
#include <memory>
#include <string>

#include "base/callback.h"
#include "frame/retry.h"
#include "platform/http.h"

namespace frame {
class SystemContext;
}

namespace assets {

// One file from the web. What was fetched once lies on the disk, and the web is never asked for it again: a file that changes gets
// a new address. Letting go of the stream ends it.
class CacheableURLStream : public std::enable_shared_from_this<CacheableURLStream> {
public:
    struct Request {
        std::string address;
        // Reads the content and throws when it is no good. Such a file isn't kept, and one that was kept is fetched anew.
        base::Callback<void(const std::string& bytes)> read;
        base::Callback<void()> complete{};  // it has been read
        base::Callback<void(const std::string& why)> failed{};
        base::Callback<void(const std::string& why, std::int64_t pause)> triesAgain{};  // after so many milliseconds
        platform::Http::Progress progress{};
        bool keep = true;  // on the disk
        int retries = 0;   // before it has failed. 0: never, and the player is told that there is no connection
        frame::RetryPauses pauses{};
    };

    CacheableURLStream(frame::SystemContext& context, Request request);
    // Calls back at once when the file is on the disk.
    void loadStream();

private:
    bool accepts(const std::string& bytes);
    void send();
    void arrived(const platform::HttpAnswer& answer);

    frame::SystemContext& context_;
    const Request request_;
    const std::string file_;  // its copy on the disk
    const std::shared_ptr<frame::Retry> retry_;
    std::shared_ptr<platform::Http::Request> inFlight_;
    std::string why_;  // it has not been read yet
};

}  // namespace assets
