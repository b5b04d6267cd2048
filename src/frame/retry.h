#pragma once
#include <cstdint>
#include <memory>

#include "base/callback.h"
#include "platform/timers.h"

namespace frame {

class SystemContext;

// Between one try and the next, in milliseconds.
struct RetryPauses {
    double first = 1000, growth = 2, longest = 30000;
    double spread = 0.5;  // up to so much longer, by chance: not all players come back to a server in the same moment
};

// Patience with a server that doesn't answer: no answer is not a failure. Whoever asks it something tries again after 1 second, 2,
// 4 and so on up to 30, and up to half as long again, for as long as it takes. After ten seconds the player is told, and can have the
// next try at once.
class Retry : public std::enable_shared_from_this<Retry> {
public:
    static constexpr std::int64_t patience = 10000;

    // `limit`: for what the game can do without. So many further tries, and the player hears nothing of it. 0: for ever. -1: for ever, and
    // he hears nothing of it. As long as there is no network at all, no try is the last one, and the player is told.
    static std::shared_ptr<Retry> make(SystemContext& context, int limit = 0, const RetryPauses& pauses = {}) {
        return std::shared_ptr<Retry>(new Retry(context, limit, pauses));
    }
    ~Retry() { answered(); }

    void asked(base::Callback<void()> again);  // a request has gone out; `again` sends the next one
    bool failed(int status = 0);               // it was in vain, with this HTTP status. False when it was the last one
    void answered();                           // all is well again

    // So long will it wait after the next failure.
    std::int64_t pause() const { return static_cast<std::int64_t>(nextPause_); }

private:
    Retry(SystemContext& context, int limit, const RetryPauses& pauses) : context_(context), limit_(limit), pauses_(pauses) {}
    void tell();
    void now();

    SystemContext& context_;
    const int limit_;
    const RetryPauses pauses_;
    int failures_ = 0, status_ = 0;
    base::Callback<void()> again_;
    double nextPause_ = pauses_.first;
    platform::Timers::Timer pause_, patience_;
};

}  // namespace frame
