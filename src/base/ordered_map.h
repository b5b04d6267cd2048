#pragma once
#include <algorithm>
#include <initializer_list>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

namespace base {

// A map from text that keeps the order in which its keys came, so that whatever walks it repeats exactly from run to run.
// Walk it by index where the walk may add entries; references into it end with the next insertion or removal.
template <class T>
class OrderedMap {
public:
    using Entry = std::pair<std::string, T>;

    OrderedMap() = default;
    OrderedMap(std::initializer_list<Entry> entries) {
        for (const Entry& entry : entries) (*this)[entry.first] = entry.second;
    }

    T* find(std::string_view key) {
        const std::size_t at = indexOf(key);
        return at < entries_.size() ? &entries_[at].second : nullptr;
    }
    const T* find(std::string_view key) const { return const_cast<OrderedMap*>(this)->find(key); }
    bool contains(std::string_view key) const { return indexOf(key) < entries_.size(); }

    // The entry of this key, made with its default value if it isn't there.
    T& operator[](std::string_view key) {
        if (T* value = find(key)) return *value;
        entries_.emplace_back(std::string(key), T());
        if (!index_.empty())
            index_.emplace(entries_.back().first, entries_.size() - 1);
        else if (entries_.size() > fewEntries)
            rebuildIndex();
        return entries_.back().second;
    }

    bool erase(std::string_view key) {
        const std::size_t at = indexOf(key);
        if (at >= entries_.size()) return false;
        entries_.erase(entries_.begin() + static_cast<std::ptrdiff_t>(at));
        rebuildIndex();
        return true;
    }

    void clear() {
        entries_.clear();
        index_.clear();
    }

    void reserve(std::size_t count) { entries_.reserve(count); }
    std::size_t size() const { return entries_.size(); }
    bool empty() const { return entries_.empty(); }
    Entry& at(std::size_t index) { return entries_.at(index); }
    const Entry& at(std::size_t index) const { return entries_.at(index); }
    auto begin() { return entries_.begin(); }
    auto end() { return entries_.end(); }
    auto begin() const { return entries_.begin(); }
    auto end() const { return entries_.end(); }

private:
    struct Hash {
        using is_transparent = void;
        std::size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
    };
    static constexpr std::size_t fewEntries = 32;  // up to here a plain search is quicker than a hash

    std::size_t indexOf(std::string_view key) const {
        if (!index_.empty()) {
            const auto found = index_.find(key);
            return found == index_.end() ? entries_.size() : found->second;
        }
        const auto found = std::find_if(entries_.begin(), entries_.end(), [key](const Entry& entry) { return entry.first == key; });
        return static_cast<std::size_t>(found - entries_.begin());
    }

    void rebuildIndex() {
        index_.clear();
        if (entries_.size() <= fewEntries) return;
        for (std::size_t i = 0; i < entries_.size(); ++i) index_.emplace(entries_[i].first, i);
    }

    std::vector<Entry> entries_;
    std::unordered_map<std::string, std::size_t, Hash, std::equal_to<>> index_;
};

}  // namespace base
