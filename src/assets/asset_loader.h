#pragma once
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "assets/asset_loader_helper.h"
#include "assets/picture_memory.h"
#include "base/hold.h"
#include "base/object.h"
#include "base/value.h"
#include "frame/interfaces.h"
#include "platform/memory.h"
#include "platform/timers.h"
#include "platform/workers.h"

namespace frame {
class SystemContext;
}

namespace assets {

// Loads every kind of file, and calls back once: between frames, and with an `error` when there is nothing to be had.
//
//   assetLoader->load({.type = TYPE_IMAGE, .key = "img_star", .url = "images/img_star.png"}, base::on<&Popup::starLoaded>(this));
//
// A file of the package is read on another thread, or is missing for good. The web is asked again, with growing pauses, before a
// file counts as missing. Who has asked and is gone by then hears nothing.
class AssetLoader : public base::Object, public frame::ITextLoader {
public:
    static constexpr int retries = 5;

    explicit AssetLoader(frame::SystemContext& context);
    ~AssetLoader() override;

    AssetLoaderHelper helper;
    bool assetCaching = true;  // texts and pictures from the web stay on the disk

    void load(LoadItem item, Listener listener = {});
    void loadText(std::string_view key, std::string_view url, Listener listener = {}, bool downgradeError = false,
                  bool skipCache = false) override;
    // What will be drawn soon comes out of its art library beside the game, so that no frame has to wait for it.
    void unpack(const std::vector<std::string>& symbols);
    // All that a clip needs to be drawn, likewise: its pictures, and the letters of its texts, also on the graphics card. It stands
    // where it will show, and has its words. Let go of `ready` when all of it is there; if that takes long, the spinner turns until
    // then, unless the player hasn't asked for it. In stepped time nothing is worth waiting for.
    void prepare(const stage::Container& clip, const base::Hold& ready, bool isAwaited = true);
    // What was fetched by somebody else is read beside the game, too. `work` must not write to the log; `then` hears what it has thrown.
    void beside(std::function<void()> work, platform::Workers::Then then);
    // A picture that was loaded before shows again: it stays as long as the screen does. Let go of `ready` when it is there.
    void showAgain(const std::shared_ptr<stage::Pixels>& picture, const base::Hold& ready);
    void beginScreen() { memory_.beginScreen(); }  // what is loaded from here on is for another one
    bool idle() const { return helper.idle() && workers_.idle(); }

    // Where the package keeps a file: under this name, or in the folder for screens of this size. Empty when it has none.
    std::string inPackage(std::string_view url) const;

private:
    void tidy();
    void keepSpinner();
    void keep(const LoadItem& item);
    void wake();
    void work();
    void startAll();
    stage::Picture pictureToCome(const std::string& name);
    void readFromPackage(const std::shared_ptr<Load>& load);
    void fetch(const std::shared_ptr<Load>& load);
    void finish(Load& load, const std::string& error = {});

    frame::SystemContext& context_;
    std::set<std::string> reported_;  // each missing file stands in the log once
    platform::Timers::Timer turn_, tidying_;
    std::int64_t woken_ = 0;  // when the next turn was asked for
    platform::Workers workers_;
    std::optional<base::Value> pictureSizes_;  // by their names in the package, once somebody has asked
    PictureMemory memory_{platform::memoryForPictures()};
};

}  // namespace assets
