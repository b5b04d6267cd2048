/*
 * Times loads of assets, each in a headless game of its own. An iteration builds a game from the
 * three patch files, runs one load on it and destroys it again, and the clock stands still while
 * the game is built and destroyed. So nothing that one iteration has loaded is there for the next.
 * The loads reach the game through its context, and two of the three benchmarks go through the
 * same preload helper.
 */
#include <benchmark/benchmark.h>

#include "assets/asset_groups.h"
#include "assets/preload_handler.h"
#include "assets/ui_factory.h"
#include "content/meta_data.h"
#include "frame/system_context.h"
#include "reel/loading.h"

// What the start loads from a warm disk, all of it in one go: the libraries with the clips that show first, the pictures of the map,
// and all sounds. Together they take a few hundred milliseconds at most.
namespace {

struct Game {
    Game() {
        std::vector<content::Patch> patches;
        for (const char* name : {"patches/base.json", "patches/lands.json", "patches/pictures.json"})
            patches.push_back(content::Patch::read(name, *platform->files->read(platform::Folder::package, name)));
        content.read(patches);
        // The context now points into this object, so a Game has to stay where it was built.
        context.metaData = &content;
    }
    void preload(const reel::Preload& wanted) {
        context.preloadHandler->handlePreload(wanted, nullptr);
        // The step is part of the measured time, so work that the request leaves to the platform's
        // next step counts too.
        platform->step(100);
    }

    // The order matters: the context is built on the platform, and the content on the log of the
    // context. They are destroyed in reverse.
    std::unique_ptr<platform::Platform> platform = platform::Platform::headless();
    frame::SystemContext context{*platform};
    content::MetaData content{*context.log};
};

template <class Load>
void measure(benchmark::State& state, Load load) {
    for (auto _ : state) {
        state.PauseTiming();
        auto game = std::make_unique<Game>();
        state.ResumeTiming();
        load(*game);
        state.PauseTiming();
        // Destroyed by hand while the clock stands still. Left to the end of the loop's body, this
        // would happen after the clock runs again.
        game.reset();
        state.ResumeTiming();
    }
}

void libraries(benchmark::State& state) {
    measure(state, [](Game& game) {
        game.preload({.list = "ui_main_quill:ui_main_quill_common.art", .base = "art/main/", .loadMobile = true});
        game.preload({.list = "ui_popup:ui_popup_common.art", .base = "art/popup/"});
        game.preload({.list = "ui_special_effect:ui_special_effects.art", .base = "art/special_effect/"});
        game.context.uiFactory->getMovieClip("main_load_screen");
    });
}
BENCHMARK(libraries)->Unit(benchmark::kMillisecond);

void mapPictures(benchmark::State& state) {
    measure(state, [](Game& game) {
        game.context.assetGroups->loadGroup("map");
        game.platform->step(100);
    });
}
BENCHMARK(mapPictures)->Unit(benchmark::kMillisecond);

void sounds(benchmark::State& state) {
    measure(state, [](Game& game) { game.preload({.base = "sounds/", .metadata = "Sounds"}); });
}
BENCHMARK(sounds)->Unit(benchmark::kMillisecond);

}  // namespace
