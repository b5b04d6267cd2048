#include "assets/asset_tracker.h"

#include "assets/simple_assets.h"
#include "assets/sprite_sheets.h"

namespace assets {

void AssetTracker::trackAssetID(std::string_view owner, const std::string& id) {
    if (!owner.empty() && !id.empty()) owners_.try_emplace(id, owner);
}

void AssetTracker::trackAssetIDS(std::string_view owner, const std::vector<std::string>& ids) {
    for (const std::string& id : ids) trackAssetID(owner, id);
}

void AssetTracker::flushAsset(const std::string& id) {
    if (owners_.erase(id) == 0) return;
    if (sheets_.isSheet(id))
        sheets_.flushImage(id);
    else
        store_.flushBitmapData(id);
}

void AssetTracker::flushAssets(std::string_view owner) {
    std::vector<std::string> owned;
    for (const auto& [id, one] : owners_)
        if (one == owner) owned.push_back(id);
    for (const std::string& id : owned) flushAsset(id);
}

}  // namespace assets
