#include "assets/asset_tracker.h"

#include "assets/simple_assets.h"

namespace assets {

void AssetTracker::trackAssetIDS(std::string_view owner, const std::vector<std::string>& ids) {
    for (const std::string& id : ids)
        if (!owner.empty() && !id.empty() && tracked_.insert(id).second) owned_[std::string(owner)].push_back(id);
}

void AssetTracker::flushAssets(std::string_view owner) {
    const auto owned = owned_.find(owner);
    if (owned == owned_.end()) return;
    for (const std::string& id : owned->second) {
        tracked_.erase(id);
        store_.flushBitmapData(id);
    }
    owned_.erase(owned);
}

}  // namespace assets
