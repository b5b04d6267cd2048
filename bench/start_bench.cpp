// The whole start, from the first frame to the map, with a warm disk: less than 1.5 s of work, and less than 250 MB.
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include "frame/mobile_main.h"

namespace {

void startToTheMap(benchmark::State& state) {
    for (auto _ : state) {
        auto platform = platform::Platform::headless();
        bool shown = false;
        {
            frame::MobileMain game(*platform, {});
            game.context.dispatcher->once("startup_finished", [&] { shown = true; });
            while (!shown) platform->step(17);
        }
    }
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    state.counters["MB"] = static_cast<double>(usage.ru_maxrss) / 1024;
}
BENCHMARK(startToTheMap)->Unit(benchmark::kMillisecond);

}  // namespace
