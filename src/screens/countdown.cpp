#include "screens/countdown.h"

#include <utility>

#include "frame/gtimer_manager.h"
#include "frame/timer_util.h"
#include "game/corvane_context.h"

namespace screens {

void Countdown::start(std::int64_t end, base::Callback<void(const std::string&)> tick, base::Callback<void()> over) {
    stop();
    end_ = end;
    tick_ = std::move(tick);
    over_ = std::move(over);
    timer_ = context_.gtimerManager->timerCreateStarted(1000, true, [this] { tell(); });
    tell();
}

void Countdown::stop() {
    if (timer_ != 0) context_.gtimerManager->timerDestroy(std::exchange(timer_, 0));
}

void Countdown::tell() {
    if (!frame::TimerUtil::hasDatePast(context_.systemContext, end_))
        return tick_(frame::TimerUtil::calculateRemainingTime(context_.systemContext, end_));
    stop();
    const auto over = std::move(over_);  // it may end this object
    if (over) over();
}

}  // namespace screens
