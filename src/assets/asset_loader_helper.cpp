#include "assets/asset_loader_helper.h"

#include <algorithm>

namespace assets {

std::shared_ptr<Load> AssetLoaderHelper::next() {
    const bool full = MAX_CONCURRENT_LOADER != -1 && static_cast<int>(running_.size()) >= MAX_CONCURRENT_LOADER;
    const auto place = std::find_if(waiting_.begin(), waiting_.end(), [full](const auto& load) { return !full || !load->isOnTheWeb(); });
    if (place == waiting_.end()) return nullptr;
    const std::shared_ptr<Load> load = std::move(*place);
    waiting_.erase(place);
    if (load->isOnTheWeb() && load->wanted()) running_.push_back(load);
    return load;
}

std::shared_ptr<Load> AssetLoaderHelper::ended(const Load* load) {
    const auto place = std::find_if(running_.begin(), running_.end(), [load](const auto& running) { return running.get() == load; });
    const std::shared_ptr<Load> ended = std::move(*place);
    running_.erase(place);
    return ended;
}

}  // namespace assets
