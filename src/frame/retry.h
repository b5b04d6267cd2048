#pragma once
#include <cstdint>
#include <memory>

#include "base/callback.h"
#include "platform/timers.h"

namespace frame {

class SystemContext;

// Patience with a server that doesn't answer: no answer is not a failure. Whoever asks it something tries again after 1 second, 2,
// 4 and so on up to 30, for as long as it takes. After ten seconds the player is told, and can have the next try at once.
class Retry : public std::enable_shared_from_this<Retry> {
public:
    static constexpr std::int64_t firstPause = 1000, longestPause = 30000, patience = 10000;

    // `limit`: for what the game can do without. So many further tries, and the player hears nothing of it. 0: for ever.
    static std::shared_ptr<Retry> make(SystemContext& context, int limit = 0) { return std::shared_ptr<Retry>(new Retry(context, limit)); }
    ~Retry() { answered(); }

    void asked(base::Callback<void()> again);  // a request has gone out; `again` sends the next one
    bool failed();                             // it was in vain. False when it was the last one
    void answered();                           // all is well again

private:
    Retry(SystemContext& context, int limit) : context_(context), limit_(limit) {}
    void tell();
    void now();

    SystemContext& context_;
    const int limit_;
    int failures_ = 0;
    base::Callback<void()> again_;
    std::int64_t nextPause_ = firstPause;
    platform::Timers::Timer pause_, patience_;
};

}  // namespace frame
