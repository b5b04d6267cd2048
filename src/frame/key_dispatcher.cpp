#include "frame/key_dispatcher.h"

#include <algorithm>
#include <iterator>

#include "base/log.h"
#include "base/take_out.h"

namespace frame {

void KeyDispatcher::add(std::string_view key, Listener listener, bool once) {
    if (!listener) return;
    auto& list = lists_.try_emplace(std::string(key)).first->second;
    std::uint64_t after = 0;
    for (const auto& entry : list) {
        if (entry->listener != listener) continue;
        // One that was removed during this delivery counts as there, and is gone afterwards. One that has heard what it waited for
        // may wait for the next.
        if (!entry->used) return;
        after = deliveries_;
    }
    list.push_back(std::make_shared<Entry>(Entry{std::move(listener), once, after}));
}

void KeyDispatcher::removeKeyListener(std::string_view key, const Listener& listener) {
    const auto found = lists_.find(key);
    if (found == lists_.end()) return;
    for (const auto& entry : found->second)
        if (entry->listener == listener) entry->present = false, removed_ = true;
    sweep();
}

void KeyDispatcher::dispatchKeyEvent(std::string_view key, const base::Value& value) {
    if (key.empty() || silent_) return;
    if (witness) witness(key);
    const auto found = lists_.find(key);
    if (found == lists_.end()) return;

    struct Delivery {
        explicit Delivery(KeyDispatcher& bus) : bus(bus), number(++bus.deliveries_) { ++bus.depth_; }
        ~Delivery() {
            --bus.depth_;
            bus.sweep();
        }
        KeyDispatcher& bus;
        const std::uint64_t number;
    } delivery(*this);
    auto& [name, list] = *found;  // stay where they are: lists go only in `sweep`. The caller's text may end with a listener
    for (std::size_t i = 0; i < list.size(); ++i) {
        const std::shared_ptr<Entry> entry = list[i];
        if (entry->after >= delivery.number) continue;
        const bool listens = hears(entry);
        if (!listens || entry->once) entry->present = false, removed_ = true;
        if (listens) entry->used = entry->once;
        if (listens) base::guard(name, [&, &name = name] { entry->listener(name, value); });
    }
}

bool KeyDispatcher::hasKeyListener(std::string_view key) const {
    const auto found = lists_.find(key);
    return found != lists_.end() && std::any_of(found->second.begin(), found->second.end(), hears);
}

std::size_t KeyDispatcher::listenerCount() const {
    std::size_t count = 0;
    for (const auto& [key, list] : lists_) count += static_cast<std::size_t>(std::count_if(list.begin(), list.end(), hears));
    return count;
}

void KeyDispatcher::sweep() {
    if (depth_ > 0 || !removed_) return;
    removed_ = false;
    std::vector<std::shared_ptr<Entry>> gone;
    for (auto& [key, list] : lists_)
        std::ranges::move(base::takeOut(list, [](const auto& entry) { return !entry->present; }), std::back_inserter(gone));
    std::erase_if(lists_, [](const auto& entry) { return entry.second.empty(); });
}

}  // namespace frame
