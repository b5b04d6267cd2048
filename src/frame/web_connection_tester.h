#pragma once
#include <deque>

#include "base/callback.h"
#include "base/object.h"

namespace frame {

class SystemContext;

// Whether this device has a network at all. It asks no server, so whoever has failed to reach one waits longer from try to try.
class WebConnectionTester : public base::Object {
public:
    explicit WebConnectionTester(SystemContext& context) : context_(context) {}

    // `success` is called at once, or when the player has found a network; `failure` only at once.
    void testConnection(base::Callback<void()> success = {}, base::Callback<void()> failure = {});
    bool isShowing() const { return showing_; }  // the dialog "No Connection"

private:
    bool connected() const;
    void tell();
    void retry();

    SystemContext& context_;
    std::deque<base::Callback<void()>> waiting_;
    bool showing_ = false;
};

}  // namespace frame
