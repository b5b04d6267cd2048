#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "platform/sound.h"
#include "stage/picture.h"

namespace stage {
class DisplayObject;
}

// What rooms above the one with the art use of it.
namespace frame {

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
    virtual std::string getSoundUrl(std::string_view key) = 0;  // of a sound that is streamed; empty when there is none
};

// Display objects by the name of their symbol or class.
class IArtObject {
public:
    virtual ~IArtObject() = default;
    virtual std::shared_ptr<stage::DisplayObject> getDisplayObject(std::string_view key, std::string_view artName = {}) = 0;  // may be null
};

}  // namespace frame
