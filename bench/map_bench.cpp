// The map at rest, with everything on it that moves: less than 0.2 ms of a frame, drawing not counted.
#include <benchmark/benchmark.h>

#include "debug/headless_game.h"
#include "frame/key_dispatcher.h"
#include "game/corvane_context.h"

namespace {

void mapAtRest(benchmark::State& state) {
    const debug::HeadlessGame game;
    game.world().dispatcher->dispatchKeyEvent("skip_tutorials");
    game.step(10000);
    for (auto _ : state) game.step();
}
BENCHMARK(mapAtRest)->Unit(benchmark::kMicrosecond);

}  // namespace
