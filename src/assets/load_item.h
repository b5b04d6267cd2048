#pragma once
#include <cstdint>
#include <memory>
#include <string>

#include "base/callback.h"
#include "platform/sound.h"
#include "stage/library.h"
#include "stage/picture.h"

namespace pugi {
class xml_document;
}

namespace assets {

enum LoadType {
    TYPE_TEXT,
    TYPE_BINARY,
    TYPE_ART,      // an art library: its symbols can be made from then on
    TYPE_IMAGE,    // a picture of the game
    TYPE_EXT_DOB,  // somebody's portrait: a picture that may change under its address, and is never kept on the disk
    TYPE_SOUND,
    TYPE_MUSIC,  // a sound that is decoded while it plays
    TYPE_XML,
};

// A file on its way, and what has become of it.
struct LoadItem {
    LoadType type = TYPE_TEXT;
    std::string key;  // the stores file it under this
    std::string url;  // in the package, or on the web
    base::Callback<void(const LoadItem& item)> progressListener{};
    bool mayCome = false;         // a picture needn't be here: it shows as soon as it is
    bool downgradeError = false;  // nobody minds when it fails
    bool skipCache = false;       // fetches it from the web in any case

    // What came of it, by its type
    std::string data{};  // of a text or binary file
    stage::Picture picture{};
    std::shared_ptr<const stage::Library> library{};
    std::shared_ptr<platform::SoundData> sound{};
    std::shared_ptr<const pugi::xml_document> xml{};
    std::string error{};  // one sentence; empty when all went well
    int percent = 0;
    std::uint64_t bytes = 0;
};

}  // namespace assets
