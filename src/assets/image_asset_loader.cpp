#include "assets/image_asset_loader.h"

#include "assets/cms.h"
#include "assets/loader_queue.h"
#include "assets/simple_assets.h"
#include "content/meta_data.h"
#include "content/rows/art_rows.h"
#include "frame/system_context.h"

namespace assets {

void ImageAssetLoader::loadByKey(const std::string& key, AssetLoader::Listener listener) const {
    if (context_.assetHash->has(key)) return listener({.type = TYPE_IMAGE, .key = key});
    const std::string& file = context_.metaData->get<content::AssetsVO>(key).value;
    if (file.empty()) context_.log->warning(".tryLoad: url is null -> skipping " + key, "ImageAssetLoader");
    const std::string url = file.empty() ? "" : context_.cms->getFileUri(context_.mobileDeployPath + "images/" + file);
    context_.loaderQueue->loadItem({.type = TYPE_IMAGE, .key = key, .url = url, .skipCache = true}, std::move(listener));
}

}  // namespace assets
