#pragma once
#include <cstddef>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/hold.h"
#include "base/object.h"

namespace frame {
class SystemContext;
}

namespace assets {

struct LoadItem;

// Writes down which pictures the game misses, and loads the bundles of art.
//
// Where the content says so ("c_use_resource_bundling"), the pictures of some levels in a row come in two art libraries instead of
// single files: assetArt_en_a and assetArt_all_a for the first of these bands, b for the second. The constant "c_assets_levs" tells
// the level with which each band begins, "1|11|21", and the column "group" of a picture its band.
// A script can ask for a single one with the event "preload.asset.art".
class AssetManager : public base::Object {
public:
    explicit AssetManager(frame::SystemContext& context);

    void preloadAssets();   // raises "assetArts.processed" when all that the player needs now is there
    void preloadBundles();  // what the player needs soon; again whenever a new level is reached
    bool bundlesAreReady(int levelSequence) const;
    bool bundling() const;
    void updateProgress(const LoadItem& item);  // the load bar goes by the bytes that have come

private:
    struct Band {
        char letter;
        int firstLevel;
    };
    std::vector<Band> bands() const;
    int bytesToLoad(std::size_t bands) const;
    void loadBundles(const base::Hold& running);
    void loadBundle(const std::string& name, const base::Hold& running);
    void processArt(const LoadItem& bundle);
    void logImage(std::string_view key, bool found) const;

    frame::SystemContext& context_;
    std::set<std::string> asked_, ready_;  // bundles
};

}  // namespace assets
