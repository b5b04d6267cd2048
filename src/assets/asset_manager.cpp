#include "assets/asset_manager.h"

#include "assets/loader_queue.h"
#include "assets/simple_assets.h"
#include "base/numbers.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "content/rows/art_rows.h"
#include "content/rows/level_rows.h"
#include "frame/system_const.h"
#include "game/corvane_context.h"

namespace assets {
namespace {

constexpr int levelsAhead = 2;

std::vector<std::string> namesOf(const frame::SystemContext& context, char letter) {
    return {"assetArt_" + context.language.substr(0, 2) + "_" + letter, std::string("assetArt_all_") + letter};
}

}  // namespace

AssetManager::AssetManager(frame::SystemContext& context) : context_(context) {
    context.assetHash->lookedUp = [this](std::string_view key, bool found) { logImage(key, found); };
}

void AssetManager::logImage(std::string_view key, bool found) const {
    const auto says = [this](const char* constant) { return context_.metaData && context_.metaData->getConstantsBoolean(constant); };
    if (!found) {
        if (!context_.assetHash->isGivenUp(key)) context_.log->warning(".logImage: MISSING -> " + std::string(key), this);
        if (says("c_refresh_game_for_missing_assets")) context_.dispatcher->dispatchKeyEvent(frame::SystemConst::EVENT_REFRESH_NEEDED);
    } else if (says("c_show_first_image_use")) {
        context_.log->info(".logImage: found -> " + std::string(key), this);
    }
}

bool AssetManager::bundling() const { return context_.metaData && context_.metaData->getConstantsBoolean("c_use_resource_bundling"); }

std::vector<AssetManager::Band> AssetManager::bands() const {
    std::vector<Band> bands;
    if (bundling())
        for (const std::string& level : base::split(context_.metaData->getConstantsString("c_assets_levs"), "|"))
            bands.push_back({static_cast<char>('a' + bands.size()), base::Value(level).toInt()});
    return bands;
}

void AssetManager::preloadAssets() {
    loadBundles(base::whenAllLetGo([&bus = *context_.dispatcher] { bus.dispatchKeyEvent("assetArts.processed"); }));
}

void AssetManager::preloadBundles() { loadBundles(nullptr); }

void AssetManager::loadBundles(const base::Hold& running) {
    const game::CorvaneContext* const game = context_.gameContext;
    const int highest = game ? context_.metaData->get<content::LevelsVO>(game->maxLevel).levelSeq : -1;
    for (const Band& band : bands()) {
        if (band.firstLevel - levelsAhead > highest) continue;
        for (const std::string& name : namesOf(context_, band.letter))
            if (asked_.insert(name).second)
                context_.loaderQueue->loadItem(
                    {.type = TYPE_ART, .key = name, .url = "art/" + name + ".art"},
                    [this, running](const LoadItem& bundle) { processArt(bundle); }, true);
    }
}

void AssetManager::processArt(const LoadItem& bundle) {
    ready_.insert(bundle.key);  // also when there is none: a level without its pictures is better than no level
    if (!bundle.library) {
        asked_.erase(bundle.key);  // the next time it may be there
        return;
    }
    const std::string group(1, bundle.key.back());
    for (const auto* row : context_.metaData->all<content::AssetsVO>()) {
        const auto symbol = row->group == group ? bundle.library->find(row->uid) : nullptr;
        if (!symbol || symbol->placements.empty()) continue;
        if (const auto* part = std::get_if<stage::PicturePart>(&symbol->placements.front().content))
            context_.loaderQueue->putPicture(row->uid, part->picture);
    }
}

bool AssetManager::bundlesAreReady(int levelSequence) const {
    for (const Band& band : bands())
        for (const std::string& name : namesOf(context_, band.letter))
            if (band.firstLevel <= levelSequence && !ready_.count(name)) return false;
    return true;
}

}  // namespace assets
