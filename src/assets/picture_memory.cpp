#include "assets/picture_memory.h"

#include <algorithm>

namespace assets {

void PictureMemory::add(const std::shared_ptr<stage::Pixels>& pixels, bool forScreen) {
    entries_.push_back({pixels, forScreen ? screen_ : 0});
}

void PictureMemory::stay(const stage::Pixels& pixels) {
    for (Entry& entry : entries_)
        if (entry.pixels.lock().get() == &pixels) entry.screen = screen_;
}

std::size_t PictureMemory::bytes() const {
    std::size_t all = 0;
    for (const Entry& entry : entries_)
        if (const auto pixels = entry.pixels.lock()) all += pixels->bytes();
    return all;
}

void PictureMemory::tidy() {
    std::erase_if(entries_, [](const Entry& entry) { return entry.pixels.expired(); });
    std::vector<std::pair<int, std::shared_ptr<stage::Pixels>>> idle;
    for (const Entry& entry : entries_) {
        auto pixels = entry.pixels.lock();
        const int seconds = pixels->packed() ? 0 : pixels->countIdle();
        if (seconds > untilIdle && entry.screen != screen_) idle.emplace_back(seconds, std::move(pixels));
    }
    std::ranges::stable_sort(idle, std::greater(), [](const auto& one) { return one.first; });
    std::size_t held = bytes();
    for (const auto& [seconds, pixels] : idle) {
        if (held <= budget_) return;
        const std::size_t size = pixels->bytes();
        if (pixels->giveBack()) held -= size;
    }
}

}  // namespace assets
