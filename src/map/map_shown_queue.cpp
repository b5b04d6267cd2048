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

void MapShownQueue::add(Waiting one) {
    std::erase_if(waiting_, [&one](const Waiting& each) { return each.callback == one.callback; });
    waiting_.push_back(std::move(one));
    if (!calling_ && !next_.running()) look();
}

void MapShownQueue::look() {
    if (waiting_.empty() || holds_.held()) return;
    if (rests_()) {
        const auto callback = std::move(waiting_.front().callback);
        waiting_.pop_front();
        calling_ = true;
        base::guard("MapShownQueue", callback);
        calling_ = false;
    }
    lookLater();
}

}  // namespace map
