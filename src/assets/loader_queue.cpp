#include "assets/loader_queue.h"

#include "assets/simple_assets.h"
#include "content/meta_data.h"
#include "content/rows/art_rows.h"
#include "frame/hashtable.h"
#include "frame/startup_sequence.h"
#include "frame/system_context.h"

namespace assets {

void LoaderQueue::loadItem(LoadItem item, AssetLoader::Listener loaded, bool block) {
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
    // How much is still to come is not known: each file takes the load bar a little nearer to its end.
    if (context_.startupSeq && context_.startupSeq->isStartupSequenceShowing())
        context_.startupSeq->updateLoaderMc(context_.loadPercent + (99 - context_.loadPercent + 19) / 20);

    if (item.type == TYPE_IMAGE)
        putPicture(item.key, item.picture);
    else if (!item.error.empty())
        return;
    else if (item.type == TYPE_SOUND)
        context_.assetHash->putSound(item.key, item.sound);
    else if (item.type == TYPE_ART)
        context_.gameState->setBoolean(item.key, true);
    else
        context_.gameState->setString(item.key, item.data);
}

void LoaderQueue::putPicture(const std::string& key, const stage::Picture& picture) {
    if (!picture) return context_.assetHash->giveUp(key);
    if (context_.metaData)
        for (const auto* sheet : context_.metaData->all<content::SheetsVO>())
            if (sheet->base == key) return context_.assetHash->putSheet(key, picture, sheet->cols, sheet->rows);
    context_.assetHash->putBitmapData(key, picture);
}

}  // namespace assets
