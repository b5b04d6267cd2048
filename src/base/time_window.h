#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace base {

// From when until when something is offered, in milliseconds since 1970. Content writes "2030/01/31 12:00-2030/02/03 12:00".
struct TimeWindow {
    std::int64_t start = 0, end = 0;

    static std::optional<TimeWindow> parse(std::string_view text);  // nothing without exactly two moments
    bool contains(std::int64_t now) const { return start <= now && now <= end; }
};

// What comes back names its first time and its rhythm, "2030/01/31-2030/02/03 every 28 days". This gives the time that counts now, as
// content writes a single one: the one that runs, else the last one that did, else the first. It stays the same until the next one
// begins, so a player's value can remember it. Any other text comes back as it is.
std::string presentWindow(std::string_view window, std::int64_t now);
bool runs(std::string_view window, std::int64_t now);

}  // namespace base
