// A level as it is played: less than 1 ms of a frame besides drawing. While nothing changes, the game asks for no memory.
#include <benchmark/benchmark.h>

#include <chrono>

#include "bench/allocations.h"
#include "bench/hidden_window.h"
#include "debug/headless_game.h"
#include "debug/kitchen_bot.h"
#include "debug/level_jump.h"
#include "game/corvane_context.h"
#include "kitchen/kitchen_controller.h"
#include "platform/sdl_painter.h"

namespace {

struct Level : debug::HeadlessGame {
    explicit Level(const char* uid) {
        debug::jumpToLevel(world(), uid);
        waitFor("kitchen_init_complete");
        bot = std::make_shared<debug::KitchenBot>(world());
    }
    void play(int seconds) const {
        for (int played = 0; played < seconds * 1000; played += frame) {
            step();
            bot->frame();
        }
    }

    std::shared_ptr<debug::KitchenBot> bot;
};

// Four guests, all machines at work, coins that fly. What the bot thinks isn't counted.
void playLevel(benchmark::State& state) {
    Level level("land002_lvl0016");
    level.play(20);
    double worst = 0;
    for (auto _ : state) {
        const auto begin = std::chrono::steady_clock::now();
        level.step();
        const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - begin;
        state.SetIterationTime(passed.count());
        worst = std::max(worst, passed.count());
        level.bot->frame();
    }
    state.counters["worst ms"] = worst * 1000;
}
BENCHMARK(playLevel)->UseManualTime()->Iterations(4000)->Unit(benchmark::kMicrosecond);

// Everybody waits, and the machines cook.
void watchLevel(benchmark::State& state) {
    Level level("land002_lvl0016");
    level.play(20);
    std::size_t quiet = 0;
    for (auto _ : state) {
        const std::size_t before = allocations;
        level.step();
        quiet += allocations == before;
    }
    state.counters["frames without memory"] = benchmark::Counter(static_cast<double>(quiet), benchmark::Counter::kAvgIterations);
}
BENCHMARK(watchLevel)->Iterations(120)->Unit(benchmark::kMicrosecond);

// Where there is no graphics card, the processor does its work: all its cores count.
void drawLevel(benchmark::State& state) {
    Level level("land001_lvl0003");
    level.play(20);
    constexpr int width = 1280, height = 960;
    const HiddenWindow window(width, height);
    platform::SdlPainter painter(window.renderer);
    const stage::Stage& stage = *level.platform->stage;
    const double scale = width / stage.stageWidth();
    std::uint32_t pixel = 0;
    const SDL_Rect corner{0, 0, 1, 1};
    for (auto _ : state) {
        painter.add(stage, stage::Matrix::scaling(scale, scale));
        painter.draw(true);
        SDL_RenderReadPixels(window.renderer, &corner, SDL_PIXELFORMAT_RGBA32, &pixel, 4);  // waits until all is drawn
    }
}
BENCHMARK(drawLevel)->Iterations(200)->MeasureProcessCPUTime()->Unit(benchmark::kMicrosecond);

}  // namespace
