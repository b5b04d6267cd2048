#pragma once
#include <string>

#include "assets/asset_loader.h"

namespace assets {

// Loads one picture by its id in the content, for whoever can't wait for a group.
class ImageAssetLoader {
public:
    explicit ImageAssetLoader(frame::SystemContext& context) : context_(context) {}
    void loadByKey(const std::string& key, AssetLoader::Listener listener = {}) const;  // calls back at once when it is there already

private:
    frame::SystemContext& context_;
};

}  // namespace assets
