#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/callback.h"
#include "base/value.h"

namespace frame {

// The bus through which the rooms of the game talk without knowing each other.
// Raising a key calls everybody who listens to it at once, in the order in
// which they came, before the call returns. What one of them throws is
// reported, and the others are heard.
class KeyDispatcher {
public:
    using Listener = base::Callback<void(const std::string& key, const base::Value& value)>;

    explicit KeyDispatcher(std::string name = "noname") : name(std::move(name)) {}

    void addKeyListener(std::string_view key, Listener listener) { add(key, std::move(listener), false); }
    void once(std::string_view key, Listener listener) {
        add(key, std::move(listener), true);
    }  // hears only the next one, and may ask again then
    void removeKeyListener(std::string_view key, const Listener& listener);
    void dispatchKeyEvent(std::string_view key, const base::Value& value = {});
    void fallSilent() { silent_ = true; }  // the program ends, and so do its listeners, one by one

    bool hasKeyListener(std::string_view key) const;
    std::size_t listenerCount() const;

    const std::string name;
    // Hears every key, also those that nobody listens to: the driver of scripted
    // runs waits with it.
    std::function<void(std::string_view key)> witness;

private:
    // The outermost delivery on any key ends all removals, so the lists share one
    // depth.
    struct Entry {
        Listener listener;
        bool once = false;
        std::uint64_t after = 0;  // hears only deliveries that begin after this one
        bool present = true, used = false;
    };
    static bool hears(const std::shared_ptr<Entry>& entry) { return entry->present && entry->listener.alive(); }
    void add(std::string_view key, Listener listener, bool once);
    void sweep();

    std::map<std::string, std::vector<std::shared_ptr<Entry>>, std::less<>> lists_;
    int depth_ = 0;
    std::uint64_t deliveries_ = 0;
    bool removed_ = false, silent_ = false;
};

}  // namespace frame
