/*
 * Turns the frames between systemStart and systemPause into game time, tick events on the bus and
 * timer callbacks. In each counted frame the ticks go out first; then the timers count down, the
 * due ones are gathered in a list of their own, and only after that do their callbacks run.
 * Callbacks can thus add or destroy timers without disturbing either loop.
 */
#include "frame/gtimer_manager.h"

#include <algorithm>

#include "base/log.h"
#include "base/take_out.h"
#include "frame/enter_frame_dispatcher.h"
#include "frame/key_dispatcher.h"

namespace frame {
namespace {

constexpr std::int64_t longestFrame = 5000;

}  // namespace

GTimerManager::GTimerManager(const base::TimeSource& time, KeyDispatcher& bus, EnterFrameDispatcher& frames)
    : time_(time), bus_(bus), frames_(frames) {}

GTimerManager::~GTimerManager() { frames_.unregister(base::on<&GTimerManager::frame>(this)); }

void GTimerManager::systemStart() {
    // Every mark starts from now, so the time spent paused reaches neither the ticks nor the
    // timers, which go on with what they had left.
    lastFrame_ = secondTick_.last = minuteTick_.last = time_.sinceStart();
    running_ = true;
    frames_.register_(base::on<&GTimerManager::frame>(this));
}

void GTimerManager::systemPause() {
    running_ = false;
    frames_.unregister(base::on<&GTimerManager::frame>(this));
    bus_.dispatchKeyEvent(pauseKey);
}

void GTimerManager::systemResume() {
    systemStart();
    bus_.dispatchKeyEvent(resumeKey);
}

void GTimerManager::systemDestroyAllTimers() {
    for (const auto& timer : timers_) timer->cancelled = true;
    // The list is already empty when the timers are released at the end of the scope.
    const auto gone = std::exchange(timers_, {});
}

int GTimerManager::add(std::int64_t delay, Function callback, bool repeat, bool paused) {
    timers_.push_back(std::make_shared<Timer>(Timer{nextId_, delay, delay, std::move(callback), repeat, paused}));
    return nextId_++;
}

GTimerManager::Timer* GTimerManager::find(int id) const {
    const auto found = std::find_if(timers_.begin(), timers_.end(), [id](const auto& timer) { return timer->id == id; });
    return found == timers_.end() ? nullptr : found->get();
}

void GTimerManager::timerDestroy(int id) {
    // A timer that fires once has left the list when it is due, but may still wait for its turn in this frame.
    for (const auto* list : {&timers_, &due_})
        for (const auto& timer : *list)
            if (timer->id == id) timer->cancelled = true;
    // Only timers_ shrinks here; due_ may be in the middle of frame's loop, which skips a timer by
    // its flag.
    const auto gone = base::takeOut(timers_, [](const auto& timer) { return timer->cancelled; });
}

void GTimerManager::timerPause(int id) {
    if (Timer* timer = find(id)) timer->paused = true;
}

void GTimerManager::timerResume(int id, std::int64_t delay) {
    Timer* timer = find(id);
    if (!timer) return;
    timer->paused = false;
    // A negative delay keeps the rest of the countdown. With 300 left of 1000, a delay of 200
    // leaves 200 and also becomes the new period of a repeating timer.
    if (delay >= 0) timer->delay = timer->remaining = delay;
}

bool GTimerManager::timerIsPaused(int id) const {
    const Timer* timer = find(id);
    // While the manager is stopped, a timer counts as neither paused nor running.
    return running_ && timer && timer->paused;
}

bool GTimerManager::timerIsRunning(int id) const {
    const Timer* timer = find(id);
    return running_ && timer && !timer->paused;
}

void GTimerManager::frame() {
    const std::int64_t now = time_.sinceStart(), elapsed = now - lastFrame_;
    lastFrame_ = now;
    // A frame that is too long is dropped whole: game time and timers stand still, but lastFrame_
    // has moved on, so the next frame counts normally.
    if (elapsed <= 0 || elapsed > longestFrame) return;

    gameTime_ += elapsed;
    raise(frameTick_, elapsed);
    for (Tick* tick : {&secondTick_, &minuteTick_}) {
        const std::int64_t since = now - tick->last;
        if (since < tick->interval) continue;
        // Counting restarts from this frame, not from the exact interval; the event carries the
        // real span since the last tick.
        tick->last = now;
        raise(*tick, since);
    }
    collectDue(elapsed);
    for (const auto& timer : due_)
        if (!timer->cancelled) base::guard("game timer", [&] { timer->callback(); });
    const auto gone = std::exchange(due_, {});
}

void GTimerManager::raise(Tick& tick, std::int64_t elapsed) {
    tick.value.set(tick.elapsedName, elapsed).set("currentTime", gameTime_);
    bus_.dispatchKeyEvent(tick.key, tick.value);
}

// The newest timers come first. A repeating timer that is late by more than one delay catches up in the next frames.
void GTimerManager::collectDue(std::int64_t elapsed) {
    const auto ownerless = base::takeOut(timers_, [](const auto& timer) { return !timer->callback.alive(); });
    // Going backwards, an erased timer shifts only those that have been visited.
    for (std::size_t i = timers_.size(); i-- > 0;) {
        const std::shared_ptr<Timer>& timer = timers_[i];
        if (timer->paused) continue;
        timer->remaining -= elapsed;
        if (timer->remaining >= 0) continue;
        due_.push_back(timer);
        // With a delay of 100, a frame of 250 leaves -150: the timer fires once and keeps -50, so
        // the next counted frame fires it again.
        if (timer->repeat)
            timer->remaining += timer->delay;
        else
            timers_.erase(timers_.begin() + static_cast<std::ptrdiff_t>(i));
    }
}

}  // namespace frame
