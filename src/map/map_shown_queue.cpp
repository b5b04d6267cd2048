#include "map/map_shown_queue.h"

#include <algorithm>
#include <cstdint>
#include <utility>

#include "base/log.h"

namespace map {

MapShownQueue::MapShownQueue(platform::Timers& timers, std::function<bool()> rests) : timers_(timers), rests_(std::move(rests)) {}

void MapShownQueue::add(base::Callback<void()> callback) {
    if (std::find(waiting_.begin(), waiting_.end(), callback) != waiting_.end()) return;
    waiting_.push_back(std::move(callback));
    if (!calling_ && !next_.running()) look();
}

void MapShownQueue::look() {
    constexpr std::int64_t untilNextLook = 100;
    if (waiting_.empty()) return;
    if (!holds_.held() && rests_()) {
        const auto callback = std::move(waiting_.front());
        waiting_.pop_front();
        calling_ = true;
        base::guard("MapShownQueue", callback);
        calling_ = false;
    }
    next_ = timers_.after(untilNextLook, base::on<&MapShownQueue::look>(this));
}

}  // namespace map
