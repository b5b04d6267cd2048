#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "platform/http.h"

namespace platform {

// The network itself, for requests that really leave the program. What has come of them is looked at between frames.
class HttpLine {
public:
    struct Transfer {
        virtual ~Transfer() = default;  // hangs up
        std::string body{};             // so far
        std::uint64_t total = 0;        // bytes that it will have; 0: not known
        std::uint64_t moved = 0;        // in both directions: a sign of life
        int status = 0;
        std::optional<HttpAnswer::Failure> ended{};
        std::string detail{};  // why it failed, for the log
    };

    HttpLine();
    ~HttpLine();
    std::shared_ptr<Transfer> send(const HttpRequest& request);
    void run();

    static std::string formText(const HttpRequest& request);

private:
    struct Work;
    std::unique_ptr<Work> work_;
};

}  // namespace platform
