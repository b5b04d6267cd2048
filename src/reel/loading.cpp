/*
 * Makes the steps that wait for work done elsewhere, such as a file, a preload or the content
 * list. The factories for these hand Load a begin function, which start() calls with a hold.
 * Callbacks keep copies of that hold, and step() ends the wait when the last copy is gone, whether
 * the work succeeded or failed. The begin functions run later and keep `context` by reference, so
 * it has to outlive the steps.
 */
#include "reel/loading.h"

#include <stdexcept>
#include <utility>

#include "assets/asset_loader.h"
#include "assets/cms.h"
#include "assets/simple_assets.h"
#include "base/text.h"
#include "frame/hashtable.h"
#include "reel/anim_parser.h"
#include "reel/events.h"

namespace reel {

std::shared_ptr<Load> Load::make(AnimList& alist, Begin begin, const StepOptions& options) {
    auto load = std::make_shared<Load>();
    load->begin_ = std::move(begin);
    return alist.add(std::move(load), options);
}

// `begin_` has to be filled by now, since calling an empty std::function throws. If it keeps no
// copy of the hold, the first step() already ends.
void Load::start() { begin_(loads_.hold()); }

std::shared_ptr<Load> Load::make(AnimList& alist, frame::SystemContext& context, std::string src, std::string key,
                                 const StepOptions& options) {
    const auto loadArt = [&context, src, key](const base::Hold& running) {
        // Returning without a copy of `running` lets the step end at once.
        if (context.gameState->getBoolean(key)) return;
        context.assetLoader->load({.type = assets::TYPE_ART, .key = key, .url = context.urlPrefix + src},
                                  [&context, running](const assets::LoadItem& item) {
                                      // After an error the flag stays unset, so a later Load with
                                      // this key asks again. `running` is captured only to keep
                                      // the step waiting until this callback is dropped.
                                      if (item.error.empty()) context.gameState->setBoolean(item.key, true);
                                  });
    };
    const auto loadImage = [&context, src, key](const base::Hold& running) {
        if (context.assetHash->has(key)) return;
        context.assetLoader->load({.type = assets::TYPE_IMAGE, .key = key, .url = context.cms->getFileUri(src)},
                                  [&context, running](const assets::LoadItem& item) {
                                      if (item.error.empty()) context.assetHash->putBitmapData(item.key, item.picture);
                                  });
    };
    // Two lambdas have two types, so both are wrapped as Begin to give the conditional one type.
    return make(alist, base::endsWith(src, ".art") ? Begin(loadArt) : Begin(loadImage), options);
}

std::shared_ptr<Load> LoadWithRetry::make(AnimList& alist, frame::SystemContext& context, const assets::LoadItem& item, PutItem putItem,
                                          const StepOptions& options) {
    const auto load = Load::make(alist, nullptr, options);
    // The step exists first because its begin function needs its address. A plain pointer is
    // enough, as the function lives inside the step; a shared_ptr would make the step own itself
    // until finish().
    load->begin_ = [&context, item, putItem, step = load.get()](const base::Hold& running) {
        context.assetLoader->load(item, base::guarded(step, [putItem, running](const assets::LoadItem& loaded) {
                                      if (loaded.error.empty()) putItem(loaded);
                                  }));
    };
    return load;
}

std::shared_ptr<Load> Preload::make(AnimList& alist, frame::SystemContext& context, const Preload& wanted, const StepOptions& options) {
    return Load::make(
        alist,
        [&context, wanted](const base::Hold& running) {
            // Looked up when the step starts, so the handler may be set after the step is made.
            // The wait lasts as long as the handler keeps a copy of `running`.
            const auto& handlePreload = context.animParser->preloadHandler;
            if (!handlePreload) throw std::runtime_error("preloadHandler is null");
            handlePreload(wanted, running);
        },
        options);
}

std::shared_ptr<Load> Cms::make(AnimList& alist, frame::SystemContext& context, std::string codeName, std::string environment,
                                const StepOptions& options) {
    return Load::make(
        alist,
        [&context, codeName = std::move(codeName), environment = std::move(environment)](const base::Hold& running) {
            // The callback does nothing but carry the hold: the step ends when the content service
            // lets go of it.
            context.cms->init(codeName, environment, [running] {});
        },
        options);
}

std::shared_ptr<Dispatch> Tags::make(AnimList& alist, frame::SystemContext& context, std::string frame, const StepOptions& options) {
    return Dispatch::makeEvent(alist, context, "tags.frame.missing", std::move(frame), options);
}

}  // namespace reel
