#pragma once
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace assets {

class SimpleAssets;

// Remembers for whom pictures were loaded, a land for instance, so that they go with it.
class AssetTracker {
public:
    explicit AssetTracker(SimpleAssets& store) : store_(store) {}

    void trackAssetIDS(std::string_view owner, const std::vector<std::string>& ids);  // each belongs to the first who names it
    void flushAssets(std::string_view owner);

private:
    SimpleAssets& store_;
    std::map<std::string, std::vector<std::string>, std::less<>> owned_;
    std::set<std::string> tracked_;
};

}  // namespace assets
