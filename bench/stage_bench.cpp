/*
 * Measures a frame's advance, the width of the whole tree and the search for an object at a point,
 * next to the bare cost of visiting as many objects. Each benchmark builds its objects ahead of
 * the timed loop and uses the same ones in every iteration.
 */
#include <benchmark/benchmark.h>

#include "stage/bitmap.h"
#include "stage/stage.h"

// A busy kitchen: 3,900 objects, four levels deep. Each benchmark stands for something that happens in a frame.
namespace stage {
namespace {

std::shared_ptr<Stage> kitchen() {
    auto top = Stage::make();
    const Picture picture = Picture::whole(std::make_shared<Pixels>(20, 20, 0xffffffff));
    // 13 machines, 169 dishes and 3718 bitmaps make 3900 objects below the stage.
    for (int station = 0; station < 13; ++station) {
        auto machine = Container::make("machine");
        machine->x = 150 * station;
        top->addChild(machine);
        for (int slot = 0; slot < 13; ++slot) {
            auto dish = Container::make("dish");
            dish->y = 80 * slot;
            machine->addChild(dish);
            for (int part = 0; part < 22; ++part) {
                auto bitmap = Bitmap::make(picture, {5.0 * part, 0});
                bitmap->rotation = part % 5;
                dish->addChild(bitmap);
            }
        }
    }
    return top;
}

// What a processor needs at least to visit so many objects.
void yardstick(benchmark::State& state) {
    // As many objects as in the tree, but in a flat list without parents.
    std::vector<std::shared_ptr<DisplayObject>> objects(3900);
    for (auto& object : objects) object = Bitmap::make();
    for (auto _ : state) {
        double sum = 0;
        for (const auto& object : objects) sum += object->x;
        benchmark::DoNotOptimize(sum);
    }
}
BENCHMARK(yardstick);

void advance(benchmark::State& state) {
    const auto top = kitchen();
    for (auto _ : state) top->advance(16);
}
BENCHMARK(advance);

void bounds(benchmark::State& state) {
    const auto top = kitchen();
    for (auto _ : state) benchmark::DoNotOptimize(top->width());
}
BENCHMARK(bounds);

void tapBesideEverything(benchmark::State& state) {
    const auto top = kitchen();
    // The last machine stands at x 1800 and the last dish at y 960, and the parts reach less than
    // 130 further, so the search finds no bitmap there.
    for (auto _ : state) benchmark::DoNotOptimize(top->objectAt({2040, 1530}));
}
BENCHMARK(tapBesideEverything);

}  // namespace
}  // namespace stage
