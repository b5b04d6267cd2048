#pragma once
#include <functional>
#include <string>

#include "base/hold.h"
#include "reel/anim_list.h"

namespace assets {
struct LoadItem;
}
namespace frame {
class SystemContext;
}

namespace reel {

class Dispatch;

// Starts something that takes its time elsewhere, and ends when nobody holds it any more:
//
//     Load::make(*alist, [&](base::Hold running) { player.logIn([running] {}); }, {.block = true});
//
// Whoever gives up lets go as well, so that nothing waits for ever.
class Load : public AnimBase {
public:
    using Begin = std::function<void(base::Hold running)>;
    static std::shared_ptr<Load> make(AnimList& alist, Begin begin, const StepOptions& options = {});
    // A picture, which is kept under the key, or an art library. One that is there already isn't loaded again.
    static std::shared_ptr<Load> make(AnimList& alist, frame::SystemContext& context, std::string src, std::string key,
                                      const StepOptions& options = {});

private:
    friend struct LoadWithRetry;
    void start() override;
    bool step() override { return !loads_.held(); }
    void finish() override { begin_ = nullptr; }

    Begin begin_;
    base::Holds loads_;
};

// Any file. The web is asked five times more, with growing pauses, before it counts as missing; `putItem` hears of it only when it
// has come, and never after the end of its list.
struct LoadWithRetry {
    using PutItem = base::Callback<void(const assets::LoadItem& item)>;
    static std::shared_ptr<Load> make(AnimList& alist, frame::SystemContext& context, const assets::LoadItem& item, PutItem putItem,
                                      const StepOptions& options = {});
};

// A list of "key:file" under a folder and of ids from the content, or all rows of a sheet.
struct Preload {
    std::string list{}, base{}, metadata{};
    bool loadWeb = false, loadMobile = false;  // also what this build has of its own
    bool verbose = false;                      // each file stands in the log
    bool mayCome = false;                      // of pictures only their size has to be known

    static std::shared_ptr<Load> make(AnimList& alist, frame::SystemContext& context, const Preload& wanted,
                                      const StepOptions& options = {});
};

// The list of all content files, from the service that keeps them.
struct Cms {
    static std::shared_ptr<Load> make(AnimList& alist, frame::SystemContext& context, std::string codeName, std::string environment,
                                      const StepOptions& options = {});
};

// Asks for the tags of a part of the game ("game"): whoever makes them hears "tags.frame.missing".
struct Tags {
    static std::shared_ptr<Dispatch> make(AnimList& alist, frame::SystemContext& context, std::string frame,
                                          const StepOptions& options = {});
};

}  // namespace reel
