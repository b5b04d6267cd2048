#include "assets/preload_handler.h"

#include "assets/asset_loader.h"
#include "assets/asset_manager.h"
#include "assets/cms.h"
#include "assets/loader_queue.h"
#include "assets/simple_assets.h"
#include "base/has.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "content/rows/art_rows.h"
#include "frame/system_context.h"
#include "reel/anim_parser.h"
#include "reel/loading.h"

namespace assets {
namespace {

constexpr const char* libraryEnding = ".art";

}  // namespace

void PreloadHandler::handlePreload(const reel::Preload& wanted, const base::Hold& running) {
    if (wanted.metadata == "Assets" && context_.assetMgr->bundling()) return;
    for (const std::string& text : base::split(wanted.list, ",")) load(find(text), wanted, running);
    if (!wanted.list.empty() || wanted.metadata == "Assets" || !context_.metaData) return;
    for (const content::BaseVO* row : context_.metaData->getAllDataByName(wanted.metadata)) load(entryOf(*row), wanted, running);
}

PreloadHandler::Entry PreloadHandler::entryOf(const content::BaseVO& row) {
    if (const auto* picture = dynamic_cast<const content::AssetsVO*>(&row)) return {row.uid, picture->value};
    if (const auto* sound = dynamic_cast<const content::SoundsVO*>(&row)) return {row.uid, sound->value, "", sound->streamable};
    return {row.uid, ""};
}

// A test may do with the pictures of some levels.
bool PreloadHandler::skipped(const content::BaseVO& row) const {
    const std::vector<std::string>& bands = context_.restrictBundlesTest;
    const auto* const picture = dynamic_cast<const content::AssetsVO*>(&row);
    if (bands.empty() || !picture || picture->group.empty()) return false;
    const bool skips = !base::has(bands, picture->group);
    if (context_.showGroupLoading)
        context_.log->info(".getPreloadInfo: " + row.uid + (skips ? " skipped" : " included") + " (group " + picture->group + ")", this);
    return skips;
}

PreloadHandler::Entry PreloadHandler::find(const std::string& text) const {
    if (const std::vector<std::string> parts = base::split(text, ":"); parts.size() > 1)
        return {parts[0], parts[1], parts.size() > 2 ? parts[2] : ""};
    if (base::startsWith(text, "assetArt_")) return {text, text + libraryEnding};
    const content::BaseVO* const row = context_.metaData ? context_.metaData->find(text) : nullptr;
    if (row && skipped(*row)) return {text, ""};
    Entry entry = row ? entryOf(*row) : Entry{text, ""};
    if (entry.file.empty()) {
        context_.log->warning(".getPreloadInfo: could not find URL for " + text, this);
        context_.assetHash->giveUp(text);
    }
    return entry;
}

// "en_title.png" is "de_title.png" for Germans, if there is one.
std::string PreloadHandler::inLanguage(const std::string& folder, const std::string& file) const {
    if (base::startsWith(file, "en")) {
        const std::string own = folder + context_.language.substr(0, 2) + file.substr(2);
        if (context_.cms->has(own)) return own;
    }
    return folder + file;
}

void PreloadHandler::request(LoadItem item, const reel::Preload& wanted, const base::Hold& running) const {
    if (wanted.verbose)
        context_.log->info((item.type == TYPE_IMAGE ? ".tryLoad: id = " : ".processAsset: id = ") + item.key + "  " + item.url, this);
    const bool block = item.type == TYPE_ART;
    context_.loaderQueue->loadItem(
        std::move(item), [running] {}, block);
}

void PreloadHandler::load(const Entry& entry, const reel::Preload& wanted, const base::Hold& running) {
    if (entry.file.empty()) return;
    const std::string path = inLanguage(wanted.base, entry.file);
    if (entry.key == "reel") return loadScript(path + ".xml", running);
    if (base::contains(path, ".mp3")) return loadSound(entry, path, wanted, running);
    if (base::endsWith(path, libraryEnding)) {
        request({.type = TYPE_ART, .key = entry.key, .url = path}, wanted, running);
        if (!(context_.webVersion ? wanted.loadWeb : wanted.loadMobile)) return;
        const std::string own = wanted.base + entry.key + (context_.webVersion ? "_web" : "_mobile") + libraryEnding;
        if (context_.cms->has(own)) request({.type = TYPE_ART, .key = entry.key, .url = own}, wanted, running);
        return;
    }
    if (context_.assetHash->has(entry.key)) return;
    const std::string folder = entry.path.empty() ? "" : "deploy" + entry.path + "/";
    const std::string url = context_.cms->getFileUri(folder + context_.mobileDeployPath + path);
    if (url.empty()) {
        context_.assetHash->giveUp(entry.key);
        return context_.log->warning(".tryLoad: url is null -> skipping " + entry.key, this);
    }
    request({.type = TYPE_IMAGE, .key = entry.key, .url = url, .mayCome = wanted.mayCome}, wanted, running);
}

void PreloadHandler::loadSound(const Entry& entry, const std::string& path, const reel::Preload& wanted, const base::Hold& running) {
    SimpleAssets& store = *context_.assetHash;
    if (store.getSound(entry.key) || !store.getSoundUrl(entry.key).empty()) return;
    const std::string url = context_.cms->getFileUri(path);
    if (!entry.streamable) {
        store.awaitSound(entry.key);
        return request({.type = TYPE_SOUND, .key = entry.key, .url = url}, wanted, running);
    }
    const std::string packaged = context_.assetLoader->inPackage(url);
    store.putSoundUrl(entry.key, packaged.empty() ? url : packaged);
}

void PreloadHandler::loadScript(const std::string& path, const base::Hold& running) {
    context_.assetLoader->load({.key = "reel", .url = context_.cms->getFileUri(path)}, [this, running](const LoadItem& item) {
        if (item.error.empty()) context_.animParser->processString(item.data);
    });
}

}  // namespace assets
