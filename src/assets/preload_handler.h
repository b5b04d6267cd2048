#pragma once
#include <string>
#include <string_view>

#include "assets/load_item.h"
#include "base/hold.h"
#include "base/object.h"

namespace content {
struct BaseVO;
}
namespace frame {
class SystemContext;
}
namespace reel {
struct Preload;
}

namespace assets {

// Finds out what the names in a list mean, and has it all loaded that isn't there yet.
//
//   "ui_popup:ui_popup_common.art"   an art library, under this key
//   "reel:zestoriaProtos"            a scene script, which runs
//   "snd_star:snd_star.mp3"          a sound
//   "assetArt_all_b"                 a bundle of pictures
//   "img_star"                       whatever the content has under this id; all else is a picture
//   "img_star:star.png:_ipad1"       one that has a folder of its own for some screens
class PreloadHandler : public base::Object {
public:
    explicit PreloadHandler(frame::SystemContext& context) : context_(context) {}

    // `running` is held until everything is there or can't be had. The pictures of the sheet "Assets" are never loaded as a whole:
    // screens bring theirs, see AssetGroups. Where bundles carry them (AssetManager), nobody loads any of them.
    void handlePreload(const reel::Preload& wanted, const base::Hold& running);

private:
    struct Entry {
        std::string key, file;
        std::string path{};       // of the folder "deploy_ipad1"
        bool streamable = false;  // a sound that is played from its file
    };
    Entry find(const std::string& text) const;
    static Entry entryOf(const content::BaseVO& row);
    std::string inLanguage(const std::string& folder, const std::string& file) const;
    bool skipped(const content::BaseVO& row) const;
    void request(LoadItem item, const reel::Preload& wanted, const base::Hold& running) const;
    void load(const Entry& entry, const reel::Preload& wanted, const base::Hold& running);
    void loadSound(const Entry& entry, const std::string& path, const reel::Preload& wanted, const base::Hold& running);
    void loadScript(const std::string& path, const base::Hold& running);

    frame::SystemContext& context_;
};

}  // namespace assets
