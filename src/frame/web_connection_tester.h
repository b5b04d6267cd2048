#pragma once
#include <deque>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "base/callback.h"
#include "base/hold.h"
#include "base/object.h"
#include "frame/key_dispatcher.h"
#include "platform/http.h"

namespace frame {

class SystemContext;

// Whether this device has a network at all. It asks no server, so whoever has failed to reach one waits longer from try to try.
class WebConnectionTester : public base::Object {
public:
    explicit WebConnectionTester(SystemContext& context);
    ~WebConnectionTester() override;

    // `success` is called at once, or when the player has found a network; `failure` only at once.
    void testConnection(base::Callback<void()> success = {}, base::Callback<void()> failure = {});
    bool connected() const;
    bool isShowing() const { return !shown_.empty(); }  // the dialog "No Connection"

    // For whoever has waited for a server in vain. The player sees one dialog for all of them, whose button calls each `again`.
    void tell(base::Callback<void()> again, std::string_view dialog = "no_connection");
    void answered(const base::Callback<void()>& again);  // nobody need press it for this one any more
    KeyDispatcher events{"connection"};                  // "no.connection.retry" does what the button of that dialog does

private:
    void show(std::string_view dialog);
    void hide();
    void retry();

    SystemContext& context_;
    std::deque<base::Callback<void()>> waiting_;
    std::vector<base::Callback<void()>> trying_;
    std::string shown_;  // the name of the dialog
    base::Hold level_;   // stands still below it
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
