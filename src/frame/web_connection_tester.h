#pragma once
#include <deque>
#include <memory>
#include <string>
#include <utility>

#include "base/callback.h"
#include "base/object.h"
#include "frame/key_dispatcher.h"
#include "platform/http.h"

namespace frame {

class SystemContext;

// Whether this device has a network at all. It asks no server, so whoever has failed to reach one waits longer from try to try.
class WebConnectionTester : public base::Object {
public:
    explicit WebConnectionTester(SystemContext& context);

    // `success` is called at once, or when the player has found a network; `failure` only at once.
    void testConnection(base::Callback<void()> success = {}, base::Callback<void()> failure = {});
    bool isShowing() const { return showing_; }  // the dialog "No Connection"
    KeyDispatcher events{"connection"};          // "no.connection.retry" does what the button of that dialog does

private:
    bool connected() const;
    void tell();
    void retry();

    SystemContext& context_;
    std::deque<base::Callback<void()>> waiting_;
    bool showing_ = false;
};

// Whether the server at an address is there: it answers one request, whatever it says.
class NetworkStatusMonitorV2 {
public:
    NetworkStatusMonitorV2(platform::Http& http, std::string address) : http_(http), address_(std::move(address)) {}

    void test(base::Callback<void()> success, base::Callback<void(const std::string& problem)> failure) {
        constexpr std::int64_t patience = 10000;  // milliseconds: it is a small question
        request_ = http_.send({.address = address_, .silenceTimeout = patience},
                              [success = std::move(success), failure = std::move(failure)](const auto& answer) {
                                  answer ? success() : failure(answer.error);
                              });
    }

private:
    platform::Http& http_;
    const std::string address_;
    std::shared_ptr<platform::Http::Request> request_;
};

}  // namespace frame
