#include "map/map_shown_queue.h"

#include <algorithm>
#include <cstdint>
#include <utility>

#include "base/log.h"

namespace map {

MapShownQueue::MapShownQueue(platform::Timers& timers, std::function<bool()> rests)
    : timers_(timers), rests_(std::move(rests)), holds_([this](bool held) {
          if (!held) lookLater();
      }) {}

void MapShownQueue::lookLater() {
    constexpr std::int64_t untilNextLook = 100;
    next_ = timers_.after(untilNextLook, base::on<&MapShownQueue::look>(this));
}

void MapShownQueue::lookSoon() {
    if (!calling_ && !next_.running()) look();
}

void MapShownQueue::add(base::Callback<void()> callback) {
    if (std::ranges::find(waiting_, callback) != waiting_.end()) return;
    waiting_.push_back(std::move(callback));
    lookSoon();
}

void MapShownQueue::greet(Greeting greeting) {
    if (std::ranges::find(greetings_, greeting, &WaitingGreeting::greeting) != greetings_.end()) return;
    greetings_.push_back({std::move(greeting), false});
    lookSoon();
}

void MapShownQueue::greetNow(Greeting greeting) {
    greetings_.push_front({std::move(greeting), true});
    lookSoon();
}

void MapShownQueue::levelBegins() {
    mayGreet_ = true;
    std::erase_if(greetings_, [](const WaitingGreeting& each) { return each.onlyNow; });
    lookSoon();
}

void MapShownQueue::look() {
    if (!anybodyWaits() || holds_.held()) return;
    if (rests_()) {
        calling_ = true;
        if (!greetPlayer()) callNext();
        calling_ = false;
    }
    lookLater();
}

// Those that have nothing to say any more leave the line.
bool MapShownQueue::greetPlayer() {
    while (mayGreet_ && !greetings_.empty()) {
        const Greeting greeting = std::move(greetings_.front().greeting);
        greetings_.pop_front();
        base::guard("MapShownQueue", [&] { mayGreet_ = !greeting(); });
        if (!mayGreet_) return true;
    }
    return false;
}

void MapShownQueue::callNext() {
    if (waiting_.empty()) return;
    const auto callback = std::move(waiting_.front());
    waiting_.pop_front();
    base::guard("MapShownQueue", callback);
}

}  // namespace map
