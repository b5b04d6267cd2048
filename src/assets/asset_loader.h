#pragma once
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "assets/load_item.h"
#include "base/object.h"
#include "platform/timers.h"

namespace frame {
class SystemContext;
}

namespace assets {

class CacheableURLStream;

// Loads every kind of file, and calls back once: between frames, and with an `error` when there is nothing to be had.
//
//   assetLoader->load({.type = TYPE_IMAGE, .key = "img_star", .url = "images/img_star.png"}, base::on<&Popup::starLoaded>(this));
//
// A file of the package is read at once or is missing for good. The web is asked again, with growing pauses, before a file counts
// as missing. Who has asked and is gone by then hears nothing.
class AssetLoader : public base::Object {
public:
    using Listener = base::Callback<void(const LoadItem& item)>;
    static constexpr int retries = 5;

    explicit AssetLoader(frame::SystemContext& context);
    ~AssetLoader() override;

    int MAX_CONCURRENT_LOADER = 30;  // from the web; -1: no limit
    bool assetCaching = true;        // texts and pictures from the web stay on the disk
    std::uint64_t loadedBytes = 0;   // of all files so far

    void load(LoadItem item, Listener listener = {});
    bool idle() const { return waiting_.empty() && running_.empty(); }

    // Where the package keeps a file: under this name, or in the folder for screens of this size. Empty when it has none.
    std::string inPackage(std::string_view url) const;

private:
    struct Load;
    using Loads = std::vector<std::shared_ptr<Load>>;

    void wake();
    void work();
    void start(const std::shared_ptr<Load>& load);
    void fetch(const std::shared_ptr<Load>& load);
    void read(LoadItem& item, const std::string& bytes) const;
    void finish(Load& load, const std::string& error = {});

    frame::SystemContext& context_;
    Loads waiting_, running_;
    std::set<std::string> reported_;  // each missing file stands in the log once
    platform::Timers::Timer turn_;
};

}  // namespace assets
