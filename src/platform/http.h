#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/callback.h"
#include "base/time_source.h"

namespace platform {

struct HttpRequest {
    std::string address;
    enum class Method { get, post } method = Method::get;
    std::vector<std::pair<std::string, std::string>> form{};        // fields of a post
    std::string contentType = "application/x-www-form-urlencoded";  // what a post says that it carries
    std::int64_t connectTimeout = 10000, silenceTimeout = 20000;    // milliseconds; silence: no byte for so long

    std::string field(std::string_view name) const;  // of the form; "" when missing
};

struct HttpAnswer {
    enum class Failure { none, unreachable, timedOut, cutShort, badAddress, status };
    Failure failure = Failure::none;
    int status = 0;                                         // 400 and above is a failure
    static constexpr int diskFull = 507, cantBeKept = 551;  // statuses of the server inside the program
    std::string body{};
    std::string error{};  // one sentence for the log, without the query of the address: keys travel there
    explicit operator bool() const { return failure == Failure::none; }
};

struct HttpProgress {
    std::string_view received;            // new bytes, for whoever reads a stream
    std::uint64_t loaded = 0, total = 0;  // total 0: not known
};

// Requests answer on the main thread, between frames, never inside `send`.
class Http {
public:
    using Done = base::Callback<void(const HttpAnswer&)>;
    using Progress = base::Callback<void(const HttpProgress&)>;
    // A request in flight. Letting go of it cancels it: no callback comes any more.
    class Request {
    public:
        virtual ~Request() = default;
    };

    explicit Http(const base::TimeSource& time);
    ~Http();

    [[nodiscard]] std::shared_ptr<Request> send(HttpRequest request, Done done, Progress progress = {});
    void sendAndForget(HttpRequest request, Done done = {});  // nobody has to keep it

    // Addresses that begin with `prefix` are answered inside the program by this function, on the game's own time: under
    // the same rules as all others, time-outs included. An answer may take its time or never come. A new function for the same
    // prefix takes the place of the old one.
    struct LocalAnswer {
        HttpAnswer answer;
        std::int64_t delay = 0;
        bool silent = false;
    };
    using Local = std::function<LocalAnswer(const HttpRequest&)>;
    void bind(std::string prefix, Local answer);

    void run();  // delivers what has arrived
    bool idle() const;

private:
    struct Call;
    struct Work;
    std::shared_ptr<Call> begin(HttpRequest request, Done done, Progress progress);
    static void deliver(Call& call);

    std::unique_ptr<Work> work_;
};

}  // namespace platform
