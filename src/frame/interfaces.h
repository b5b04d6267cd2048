#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "base/callback.h"
#include "platform/sound.h"
#include "stage/picture.h"

namespace assets {
struct LoadItem;
}
namespace stage {
class DisplayObject;
}

// What rooms above the one with the art use of it.
namespace frame {

// Sends a request and forgets it: whoever does that learns nothing of the answer.
class ILoader {
public:
    virtual ~ILoader() = default;
    virtual void loadResource(std::string_view url, int timeout, bool skipCache = false) = 0;
};

// Texts from the package or the web.
class ITextLoader {
public:
    virtual ~ITextLoader() = default;
    using Listener = base::Callback<void(const assets::LoadItem& item)>;
    virtual void loadText(std::string_view key, std::string_view url, Listener listener = {}, bool downgradeError = false,
                          bool skipCache = false) = 0;
};

// Pictures by key.
class IBitmaps {
public:
    virtual ~IBitmaps() = default;
    virtual stage::Picture getBitmapData(std::string_view key) = 0;                       // empty when there is none
    virtual void putBitmapData(std::string_view key, const stage::Picture& picture) = 0;  // an empty one removes the key
    virtual void flushBitmapData(std::string_view key) = 0;                               // forgets it; who shows it keeps it
};

// Sounds by key.
class ISounds {
public:
    virtual ~ISounds() = default;
    virtual std::shared_ptr<platform::SoundData> getSound(std::string_view key) = 0;  // null when there is none
    virtual bool isComing(std::string_view) const { return false; }                   // it is being loaded
    virtual std::string getSoundUrl(std::string_view key) = 0;  // of a sound that is streamed; empty when there is none
};

// Display objects by the name of their symbol or class.
class IArtObject {
public:
    virtual ~IArtObject() = default;
    virtual std::shared_ptr<stage::DisplayObject> getDisplayObject(std::string_view key, std::string_view artName = {}) = 0;  // may be null
};

}  // namespace frame
