#include "map/map_shown_queue.h"

#include <algorithm>
#include <cstdint>
#include <utility>

#include "base/log.h"

namespace map {

MapShownQueue::MapShownQueue(platform::Timers& timers, std::function<bool()> rests, std::function<std::int64_t()> untouched)
    : timers_(timers), rests_(std::move(rests)), untouched_(std::move(untouched)), holds_([this](bool held) {
          if (!held) lookLater();
      }) {}

void MapShownQueue::lookLater() {
    constexpr std::int64_t untilNextLook = 100;
    next_ = timers_.after(untilNextLook, base::on<&MapShownQueue::look>(this));
}

void MapShownQueue::lookSoon() {
    if (!calling_ && !next_.running()) look();
}

void MapShownQueue::add(base::Callback<void()> callback) { line({std::move(callback)}); }

void MapShownQueue::offer(base::Callback<void()> callback) { line({std::move(callback), true}); }

void MapShownQueue::line(Waiting one) {
    if (std::ranges::find(waiting_, one.callback, &Waiting::callback) != waiting_.end()) return;
    waiting_.push_back(std::move(one));
    lookSoon();
}

void MapShownQueue::addFirst(base::Callback<void()> callback) {
    std::erase_if(waiting_, [&](const Waiting& each) { return each.callback == callback; });
    waiting_.push_front({std::move(callback)});
    lookSoon();
}

void MapShownQueue::addInsteadOfGreeting(base::Callback<void()> callback) {
    mayGreet_ = false;
    addFirst(std::move(callback));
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
    if (const std::int64_t alone = untouched_(); rests_() && alone > 0) {
        constexpr std::int64_t aWhile = 1500;
        calling_ = true;
        if (alone < aWhile || !greetPlayer()) callNext(alone >= aWhile);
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

void MapShownQueue::callNext(bool mayOffer) {
    auto next = std::ranges::find(waiting_, false, &Waiting::isOffer);
    if (next == waiting_.end() && mayOffer) next = waiting_.begin();
    if (next == waiting_.end()) return;
    const auto callback = std::move(next->callback);
    waiting_.erase(next);
    base::guard("MapShownQueue", callback);
}

}  // namespace map
