#pragma once
#include <cstdint>
#include <vector>

#include "base/callback.h"
#include "base/listener_list.h"
#include "base/time_source.h"
#include "frame/ilog.h"

namespace frame {

class EnterFrameDispatcher;

// Calls functions after a delay, at the start of a frame's work: in the first frame that begins later than the delay asks for,
// never in the one that asked. It goes on while the game's animations and timers are paused.
class Clock {
public:
    using Function = base::Callback<void()>;

    explicit Clock(const base::TimeSource& time) : time_(time) {}
    void init(EnterFrameDispatcher& dispatcher);

    // Gives the number under which the call can be cancelled; 0 without a function.
    std::uint32_t schedule(Function function, std::int64_t milliseconds, ILog* log = nullptr);
    std::uint32_t reschedule(std::uint32_t uid, Function function, std::int64_t milliseconds, ILog* log = nullptr);
    bool cancel(std::uint32_t uid);  // false when nothing waits under this number

    void addEnterFrameCallBack(Function function) { everyFrame_.add(std::move(function)); }
    void removeEnterFrameCallBack(const Function& function) { everyFrame_.remove(function); }
    void clear();

private:
    struct Pending {
        std::uint32_t uid;
        std::int64_t due;
        Function function;
    };
    void tick();

    const base::TimeSource& time_;
    std::vector<Pending> pending_;  // the next one due stands last
    base::ListenerList<void(), base::FirstCall::now> everyFrame_{"frame"};
    std::uint32_t nextUid_ = 1000;
};

}  // namespace frame
