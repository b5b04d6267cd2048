#pragma once
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>

#include "base/object.h"
#include "frame/interfaces.h"

namespace assets {

class DisplayObjectFactory;

using SpriteSheetMetadata = stage::Picture;  // a frame of a sprite sheet is a part of its picture

// The pictures, frames of sprite sheets and sounds that are loaded, by key: "img_star", "anim_btn_sparkle0", "snd_click". All who
// show a picture share its pixels; a frame is a part of its sheet.
class SimpleAssets : public frame::IBitmaps, public frame::ISounds, public frame::IArtObject, public base::Object {
public:
    explicit SimpleAssets(DisplayObjectFactory& factory) : factory_(factory) {}

    // Hears when the game asks for a picture for the first time, and when it first finds one that was missing.
    std::function<void(std::string_view key, bool found)> lookedUp;

    stage::Picture getBitmapData(std::string_view key) override;
    SpriteSheetMetadata getSpriteSheetMetaData(std::string_view key) const;    // nobody hears of it
    bool has(std::string_view key) const { return pictures_.count(key) > 0; }  // nor of this
    void putBitmapData(std::string_view key, const stage::Picture& picture) override;
    void ignoreAsset(std::string_view key) { ignored_.emplace(key); }  // it is never kept, and nobody hears that it is missing
    // It can't be loaded, and somebody has said so already.
    void giveUp(std::string_view key) { givenUp_.emplace(key); }
    bool isGivenUp(std::string_view key) const { return givenUp_.count(key) > 0; }

    // Lets go of a picture, or of all. The loading spinner and the sparkle of buttons stay.
    void flushBitmapData(std::string_view key) override;
    void flushAll();
    static bool shouldFlush(std::string_view key);
    // How much memory the pictures take; with details the largest come first.
    std::string printData(bool showDetail = false) const;

    void awaitSound(std::string_view key) { sounds_.try_emplace(std::string(key)); }
    void putSound(std::string_view key, std::shared_ptr<platform::SoundData> sound);  // null: it can't be had
    std::shared_ptr<platform::SoundData> getSound(std::string_view key) override;
    bool isComing(std::string_view key) const override;
    void putSoundUrl(std::string_view key, std::string_view url);
    std::string getSoundUrl(std::string_view key) override;

    std::shared_ptr<stage::DisplayObject> getDisplayObject(std::string_view key, std::string_view artName = {}) override;

private:
    template <class T>
    using Table = std::map<std::string, T, std::less<>>;

    DisplayObjectFactory& factory_;
    Table<stage::Picture> pictures_;
    Table<bool> found_;  // by the game, so far
    std::set<std::string, std::less<>> ignored_, givenUp_;
    Table<std::shared_ptr<platform::SoundData>> sounds_;  // null: on its way
    Table<std::string> soundUrls_;
};

}  // namespace assets
