// The map at rest, with everything on it that moves: less than 0.2 ms of a frame, drawing not counted.
#include <benchmark/benchmark.h>

#include "start/mobile_main.h"

namespace {

void mapAtRest(benchmark::State& state) {
    const auto platform = platform::Platform::headless();
    start::MobileMain game(*platform, {});
    bool shown = false;
    game.context.dispatcher->once("startup_finished", [&] { shown = true; });
    while (!shown) platform->step(17);
    game.context.dispatcher->dispatchKeyEvent("skip_tutorials");
    for (int frame = 0; frame < 600; ++frame) platform->step(17);
    for (auto _ : state) platform->step(17);
}
BENCHMARK(mapAtRest)->Unit(benchmark::kMicrosecond);

}  // namespace
