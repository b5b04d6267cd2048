#include "assets/asset_manager.h"

#include "assets/display_object_factory.h"
#include "assets/loader_queue.h"
#include "assets/simple_assets.h"
#include "assets/sprite_sheets.h"
#include "base/numbers.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "content/rows/art_rows.h"
#include "content/rows/level_rows.h"
#include "frame/hashtable.h"
#include "frame/system_const.h"
#include "game/corvane_context.h"
#include "reel/anim_control.h"
#include "reel/task_anim.h"
#include "start/startup_sequence.h"

namespace assets {
namespace {

constexpr int levelsAhead = 2;
constexpr int bytesWithoutBundles = 5040625;  // that the start loads, about

std::vector<std::string> namesOf(const frame::SystemContext& context, char letter) {
    return {"assetArt_" + context.language.substr(0, 2) + "_" + letter, std::string("assetArt_all_") + letter};
}

}  // namespace

AssetManager::AssetManager(frame::SystemContext& context) : context_(context) {
    context.assetHash->lookedUp = [this](std::string_view key, bool found) { logImage(key, found); };
    context.dispatcher->addKeyListener("preload.asset.art",
                                       [this](const std::string&, const base::Value& bundle) { loadBundle(bundle.text(), nullptr); });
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

bool AssetManager::bundling() const {
    return context_.metaData && context_.metaData->getConstantsBoolean("c_use_resource_bundling") && context_.restrictBundlesTest.empty();
}

std::vector<AssetManager::Band> AssetManager::bands() const {
    std::vector<Band> bands;
    if (bundling())
        for (const std::string& level : base::split(context_.metaData->getConstantsString("c_assets_levs"), "|"))
            bands.push_back({static_cast<char>('a' + bands.size()), base::Value(level).toInt()});
    return bands;
}

void AssetManager::preloadAssets() {
    context_.spriteSheets->addSheetData(context_.metaData->all<content::SheetsVO>());
    const base::Hold running = base::whenAllLetGo([this] {
        context_.log->info(".processArt: all assetArts processed", this);
        context_.dispatcher->dispatchKeyEvent("assetArts.processed");
    });
    loadBundles(running);
    constexpr std::int64_t untilScriptsListen = 500;
    reel::TaskAnim::make(*context_.animControl->attachAnimList(nullptr), {.wait = untilScriptsListen})->addTask([running] {});
}

void AssetManager::preloadBundles() { loadBundles(nullptr); }

void AssetManager::loadBundles(const base::Hold& running) {
    game::CorvaneContext* const game = context_.gameContext;
    if (!game) return;
    const int highest = context_.metaData->get<content::LevelsVO>(game->maxLevel).levelSeq;
    std::size_t upTo = bundling() ? 0 : base::split(context_.metaData->getConstantsString("c_test_restrict_bundles"), "|").size();
    if (upTo > 0) context_.log->info(".preloadBundles: set index = " + std::to_string(upTo - 1), this);
    for (const Band& band : bands()) {
        if (band.firstLevel - levelsAhead > highest) continue;
        for (const std::string& name : namesOf(context_, band.letter)) loadBundle(name, running);
        upTo = static_cast<std::size_t>(band.letter - 'a') + 1;
    }
    game->setTotalAssetsSize(bytesToLoad(upTo));
    context_.log->info(".preloadBundles: totalAssetsSize = " + std::to_string(game->totalAssetsSize()), this);
}

// With so many bands of levels.
int AssetManager::bytesToLoad(std::size_t bands) const {
    const std::vector<std::string> totals = base::split(context_.metaData->getConstantsString("c_assets_totals"), "|");
    return bands > 0 && bands <= totals.size() ? base::Value(totals[bands - 1]).toInt() : bytesWithoutBundles;
}

void AssetManager::loadBundle(const std::string& name, const base::Hold& running) {
    if (asked_.insert(name).second)
        context_.loaderQueue->loadItem(
            {.type = TYPE_ART, .key = name, .url = context_.animVars->getString("artPath") + name + ".art"},
            [this, running](const LoadItem& bundle) { processArt(bundle); }, true);
}

void AssetManager::processArt(const LoadItem& bundle) {
    ready_.insert(bundle.key);  // also when there is none: a level without its pictures is better than no level
    if (!bundle.library) {
        asked_.erase(bundle.key);  // the next time it may be there
        return;
    }
    const std::string group(1, bundle.key.back());
    for (const auto* row : context_.metaData->all<content::AssetsVO>()) {
        if (row->group != group) continue;
        const stage::Picture picture = context_.dobFactory->makeBitmapData(row->uid, bundle.library.get(), true);
        if (picture) context_.loaderQueue->putPicture(row->uid, picture);
    }
}

void AssetManager::updateProgress(const LoadItem& item) {
    game::CorvaneContext* const game = context_.gameContext;
    if (!game || !context_.startupSeq || !context_.startupSeq->isStartupSequenceShowing()) return;
    if (item.percent == 100) game->incSummedAssetsSize(static_cast<int>(item.bytes));
    const double bytes = game->summedAssetsSize() + (item.percent == 100 ? 0.0 : static_cast<double>(item.bytes));
    if (game->totalAssetsSize() > 0) context_.startupSeq->updateLoaderMc(base::toInt32(bytes * 100 / game->totalAssetsSize()));
}

bool AssetManager::bundlesAreReady(int levelSequence) const {
    for (const Band& band : bands())
        for (const std::string& name : namesOf(context_, band.letter))
            if (band.firstLevel <= levelSequence && !ready_.count(name)) return false;
    return true;
}

}  // namespace assets
