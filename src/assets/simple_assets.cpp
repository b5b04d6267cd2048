#include "assets/simple_assets.h"

#include <fmt/format.h>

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
    const bool found = static_cast<bool>(picture);
    if (!found && ignored_.count(key)) return picture;
    if (const auto before = found_.find(key); before != found_.end() && (before->second || !found)) return picture;
    found_.insert_or_assign(std::string(key), found);
    if (lookedUp) lookedUp(key, found);
    return picture;
}

SpriteSheetMetadata SimpleAssets::getSpriteSheetMetaData(std::string_view key) const { return valueOf(pictures_, key); }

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

std::string SimpleAssets::printData(bool showDetail) const {
    const auto text = [](double bytes) {
        return bytes > 1e6   ? fmt::format("{:.2f}MB", bytes / 1e6)
               : bytes > 1e3 ? fmt::format("{:.2f}KB", bytes / 1e3)
                             : fmt::format("{}Byte", bytes);
    };
    std::map<const stage::Pixels*, std::string_view> shown;  // frames share the pixels of their sheet
    for (const auto& [key, picture] : pictures_) shown.emplace(picture.pixels.get(), key);
    std::vector<std::pair<double, std::string_view>> sizes;
    double total = 0;
    for (const auto& [pixels, key] : shown) {
        sizes.emplace_back(static_cast<double>(pixels->bytes()), key);
        total += sizes.back().first;
    }
    std::sort(sizes.rbegin(), sizes.rend());
    std::string lines;
    if (showDetail)
        for (const auto& [size, key] : sizes) lines += fmt::format("==> key: {}, size: {}\n", key, text(size));
    return lines + "===> total: " + text(total);
}

void SimpleAssets::putSound(std::string_view key, std::shared_ptr<platform::SoundData> sound) {
    if (!sound)
        sounds_.erase(std::string(key));
    else if (!key.empty())
        sounds_.insert_or_assign(std::string(key), std::move(sound));
}

bool SimpleAssets::isComing(std::string_view key) const {
    const auto found = sounds_.find(key);
    return found != sounds_.end() && !found->second;
}

std::shared_ptr<platform::SoundData> SimpleAssets::getSound(std::string_view key) { return valueOf(sounds_, key); }

void SimpleAssets::putSoundUrl(std::string_view key, std::string_view url) {
    if (!key.empty()) soundUrls_.insert_or_assign(std::string(key), std::string(url));
}

std::string SimpleAssets::getSoundUrl(std::string_view key) { return valueOf(soundUrls_, key); }

std::shared_ptr<stage::DisplayObject> SimpleAssets::getDisplayObject(std::string_view key, std::string_view) {
    return factory_.makeDisplayObject(key);
}

}  // namespace assets
