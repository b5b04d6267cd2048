#pragma once
#include <memory>
#include <vector>

#include "assets/load_item.h"

namespace assets {

class CacheableURLStream;

// A file that somebody waits for.
struct Load {
    LoadItem item;
    base::Callback<void(const LoadItem& item)> listener{};
    std::shared_ptr<CacheableURLStream> stream{};
    int retries = 0;  // so far

    bool wanted() const { return !listener || listener.alive(); }
    bool isOnTheWeb() const { return item.url.find("://") != std::string::npos; }
};

// Decides which file comes next. From the web only so many come at a time: small devices have little memory and few connections.
// Those of the package don't wait for it.
class AssetLoaderHelper {
public:
    int MAX_CONCURRENT_LOADER = 30;  // -1: no limit

    void add(std::shared_ptr<Load> load) { waiting_.push_back(std::move(load)); }
    std::shared_ptr<Load> next();                   // null when all that is left must wait
    std::shared_ptr<Load> ended(const Load* load);  // it came from the web, and makes room
    bool idle() const { return waiting_.empty() && running_.empty(); }

private:
    std::vector<std::shared_ptr<Load>> waiting_, running_;
};

}  // namespace assets
