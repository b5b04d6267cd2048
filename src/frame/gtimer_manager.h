#pragma once
#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "base/callback.h"
#include "base/time_source.h"
#include "base/value.h"

namespace frame {

class EnterFrameDispatcher;
class KeyDispatcher;

// The game's own timers. They run on the time of the frames: a frame that took longer than five seconds, because the program was
// asleep, doesn't count, so that not everything falls due at once when it wakes.
class GTimerManager {
public:
    using Function = base::Callback<void()>;

    // Keys on the bus, raised in every frame that counts, each second and each minute. The values are filled anew each time:
    // copy what you keep.
    static constexpr const char* timeUpdate = "gtimer_timeUpdate";              // elapsedTime, currentTime
    static constexpr const char* timeUpdateSecond = "gtimer_timeUpdateSecond";  // secondElapseTime, currentTime
    static constexpr const char* timeUpdateMinute = "gtimer_timeUpdateMinute";  // minuteElapseTime, currentTime
    static constexpr const char* pauseKey = "gtimer_pause";
    static constexpr const char* resumeKey = "gtimer_resume";

    GTimerManager(const base::TimeSource& time, KeyDispatcher& bus, EnterFrameDispatcher& frames);
    ~GTimerManager();

    void systemStart();
    void systemPause();
    void systemResume();
    bool systemIsRunning() const { return running_; }
    bool systemIsPaused() const { return !running_; }
    double systemCurrentTime() const { return static_cast<double>(gameTime_); }  // milliseconds in frames that counted
    void systemDestroyAllTimers();

    // Each gives the number of the new timer. A timer fires in the first frame after more than its delay.
    int timerCreateForOnlyOnce(std::int64_t delay, Function callback) { return add(delay, std::move(callback), false, false); }
    int timerCreateStarted(std::int64_t delay, bool repeat, Function callback) { return add(delay, std::move(callback), repeat, false); }
    int timerCreatePaused(std::int64_t delay, Function callback) { return add(delay, std::move(callback), true, true); }  // repeats

    void timerDestroy(int id);
    void timerPause(int id);
    void timerResume(int id, std::int64_t delay = -1);  // with a delay it begins anew
    bool timerIsPaused(int id) const;                   // these two are false while all timers are paused
    bool timerIsRunning(int id) const;
    std::size_t count() const { return timers_.size(); }

private:
    struct Timer {
        int id;
        std::int64_t delay, remaining;
        Function callback;
        bool repeat, paused, cancelled = false;
    };
    struct Tick {
        const char* key;
        const char* elapsedName;
        std::int64_t interval;  // at least so long after the last one
        std::int64_t last = 0;
        base::Value value = base::Value::record();
    };

    int add(std::int64_t delay, Function callback, bool repeat, bool paused);
    Timer* find(int id) const;
    void frame();
    void raise(Tick& tick, std::int64_t elapsed);
    void collectDue(std::int64_t elapsed);

    const base::TimeSource& time_;
    KeyDispatcher& bus_;
    EnterFrameDispatcher& frames_;
    bool running_ = false;
    std::int64_t lastFrame_ = 0, gameTime_ = 0;
    int nextId_ = 1;
    Tick frameTick_{timeUpdate, "elapsedTime", 0};
    Tick secondTick_{timeUpdateSecond, "secondElapseTime", 1000};
    Tick minuteTick_{timeUpdateMinute, "minuteElapseTime", 60000};
    std::vector<std::shared_ptr<Timer>> timers_, due_;
};

}  // namespace frame
