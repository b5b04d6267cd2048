#pragma once
#include <cstdint>
#include <memory>

#include "base/callback.h"
#include "platform/platform.h"

namespace frame {

// Patience with a server that doesn't answer: no answer is not a failure. Whoever asks it something tries again after 1 second, 2,
// 4 and so on up to 30, for as long as it takes. After ten seconds the player is told, and can have the next try at once.
class Retry : public std::enable_shared_from_this<Retry> {
public:
    static constexpr std::int64_t firstPause = 1000, longestPause = 30000, patience = 10000;

    static std::shared_ptr<Retry> make(platform::Platform& platform) { return std::shared_ptr<Retry>(new Retry(platform)); }
    ~Retry() { answered(); }

    void asked(base::Callback<void()> again);  // a request has gone out; `again` sends the next one
    void failed();                             // it was in vain
    void answered();                           // all is well again

private:
    explicit Retry(platform::Platform& platform) : platform_(platform) {}
    void tell();
    void now();

    platform::Platform& platform_;
    base::Callback<void()> again_;
    std::int64_t nextPause_ = firstPause;
    platform::Timers::Timer pause_, patience_;
};

}  // namespace frame
