#include "assets/loader_queue.h"

#include "assets/asset_manager.h"
#include "assets/simple_assets.h"
#include "assets/sprite_sheets.h"
#include "frame/hashtable.h"
#include "frame/system_context.h"

namespace assets {

void LoaderQueue::loadItem(LoadItem item, AssetLoader::Listener loaded, bool block) {
    if (!item.progressListener) item.progressListener = base::on<&AssetManager::updateProgress>(context_.assetMgr);
    waiting_.push_back({std::move(item), std::move(loaded), block});
    next();
}

void LoaderQueue::next() {
    while (!blocked_ && !waiting_.empty()) {
        Entry entry = std::move(waiting_.front());
        waiting_.pop_front();
        blocked_ = entry.block;
        context_.assetLoader->load(std::move(entry.item),
                                   [this, loaded = std::move(entry.loaded), block = entry.block](const LoadItem& item) {
                                       if (block) blocked_ = false;
                                       putItem(item);
                                       next();
                                       loaded(item);
                                   });
    }
}

void LoaderQueue::putItem(const LoadItem& item) {
    if (item.type == TYPE_IMAGE)
        putPicture(item.key, item.picture);
    else if (item.type == TYPE_ART)  // several libraries may share a key
        context_.gameState->setBoolean(item.key, item.error.empty() && context_.gameState->getBoolean(item.key, true));
    else if (item.type == TYPE_SOUND)
        context_.assetHash->putSound(item.key, item.sound);
    else if (item.error.empty())
        context_.gameState->setString(item.key, item.data);
}

// What is asked for again before it is here comes twice. One of them stays, together with the frames of its sheet: one that can be shown.
void LoaderQueue::putPicture(const std::string& key, const stage::Picture& picture) {
    if (!picture) return context_.assetHash->giveUp(key);
    const stage::Picture first = context_.assetHash->getSpriteSheetMetaData(key);
    if (first && !first.pixels->packed()) return;
    context_.spriteSheets->flushImage(key);
    context_.assetHash->putBitmapData(key, picture);
    context_.spriteSheets->processImage(key);
}

}  // namespace assets
