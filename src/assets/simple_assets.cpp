#include "assets/simple_assets.h"

#include "assets/display_object_factory.h"
#include "base/text.h"

namespace assets {
namespace {

template <class Table>
auto valueOf(const Table& table, std::string_view key) -> typename Table::mapped_type {
    const auto found = table.find(key);
    return found == table.end() ? typename Table::mapped_type() : found->second;
}

}  // namespace

stage::Picture SimpleAssets::getBitmapData(std::string_view key) {
    const stage::Picture picture = valueOf(pictures_, key);
    if (lookedUp && (picture || !ignored_.count(key))) lookedUp(key, static_cast<bool>(picture));
    return picture;
}

void SimpleAssets::putBitmapData(std::string_view key, const stage::Picture& picture) {
    if (key.empty() || ignored_.count(key)) return;
    if (picture)
        pictures_.insert_or_assign(std::string(key), picture);
    else
        pictures_.erase(std::string(key));
}

void SimpleAssets::flushBitmapData(std::string_view key) {
    if (shouldFlush(key)) pictures_.erase(std::string(key));
}

void SimpleAssets::flushAll() {
    std::erase_if(pictures_, [](const auto& entry) { return shouldFlush(entry.first); });
}

bool SimpleAssets::shouldFlush(std::string_view key) {
    return !base::startsWith(key, "loadSpinner") && !base::startsWith(key, "anim_btn_sparkle");
}

void SimpleAssets::putSound(std::string_view key, std::shared_ptr<platform::SoundData> sound) {
    if (!key.empty()) sounds_.insert_or_assign(std::string(key), std::move(sound));
}

std::shared_ptr<platform::SoundData> SimpleAssets::getSound(std::string_view key) { return valueOf(sounds_, key); }

void SimpleAssets::putSoundUrl(std::string_view key, std::string_view url) {
    if (!key.empty()) soundUrls_.insert_or_assign(std::string(key), std::string(url));
}

std::string SimpleAssets::getSoundUrl(std::string_view key) { return valueOf(soundUrls_, key); }

std::shared_ptr<stage::DisplayObject> SimpleAssets::getDisplayObject(std::string_view key, std::string_view) {
    return factory_.makeMovieClip(key);
}

}  // namespace assets
