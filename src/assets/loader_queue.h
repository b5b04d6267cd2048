#pragma once
#include <deque>

#include "assets/asset_loader.h"

namespace assets {

// Loads files and puts them where the game looks for them: pictures, the frames of sprite sheets and sounds into the store, under
// their key; texts into the game's state. A library's key in the state says that its art is there.
class LoaderQueue : public base::Object {
public:
    explicit LoaderQueue(frame::SystemContext& context) : context_(context) {}

    // `loaded` is called in any case. What is asked for after a blocking one waits for it.
    void loadItem(LoadItem item, AssetLoader::Listener loaded = {}, bool block = false);
    void putPicture(const std::string& key, const stage::Picture& picture);  // with its frames, when it is a sprite sheet

private:
    struct Entry {
        LoadItem item;
        AssetLoader::Listener loaded;
        bool block;
    };
    void next();
    void putItem(const LoadItem& item);

    frame::SystemContext& context_;
    std::deque<Entry> waiting_;
    bool blocked_ = false;
};

}  // namespace assets
