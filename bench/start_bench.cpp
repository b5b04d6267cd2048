// The whole start, from the first frame to the map, with a warm disk: less than 1.5 s of work, and less than 250 MB.
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <fstream>

#include "debug/headless_game.h"

namespace {

double megabytes() {  // that the program has now; alone, it has only the game
    std::size_t all = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> all >> resident;
    return static_cast<double>(resident) * static_cast<double>(sysconf(_SC_PAGESIZE)) / 1048576;
}

void startToTheMap(benchmark::State& state) {
    for (auto _ : state) {
        const debug::HeadlessGame game;
        state.counters["MB"] = megabytes();
    }
}
BENCHMARK(startToTheMap)->Unit(benchmark::kMillisecond);

}  // namespace
