#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace assets {

class SimpleAssets;
class SpriteSheets;

// Remembers for whom pictures were loaded, a land for instance, so that they go with it.
class AssetTracker {
public:
    AssetTracker(SimpleAssets& store, SpriteSheets& sheets) : store_(store), sheets_(sheets) {}

    void trackAssetID(std::string_view owner, const std::string& id);  // it belongs to the first who names it
    void trackAssetIDS(std::string_view owner, const std::vector<std::string>& ids);
    void flushAsset(const std::string& id);
    void flushAssets(std::string_view owner);

private:
    SimpleAssets& store_;
    SpriteSheets& sheets_;
    std::map<std::string, std::string> owners_;  // of each picture
};

}  // namespace assets
