#include <benchmark/benchmark.h>

#include "reel/anim_control.h"
#include "reel/animate.h"
#include "reel/motion.h"
#include "reel/path.h"
#include "reel/task_anim.h"

// A busy kitchen: 200 steps that run, one for each object, of the kinds that a level uses.
namespace reel {
namespace {

struct Kitchen {
    Kitchen() {
        const StepOptions swing{.dur = 700, .easing = EASE_BOTH, .osc = true}, round{.dur = 800, .loop = true};
        for (int i = 0; i < 200; i += 8) {
            Fade::make(list(), 0.5, 1, swing);
            Scale::make(list(), 0.9, 1.1, swing, {.center = true});
            Rotate::make(list(), -10, 10, swing);
            Path::make(list(), {500, 300}, swing);
            BezierPath::make(list(), {0, 100}, {300, 0}, {500, 300}, round);
            Move::make(list(), 50, 90);
            Animate::make(list(), std::vector<stage::Picture>(12), round);
            TaskAnim::make(list(), {.wait = 100, .loop = true})->addTask([this] { ++tasks; });
        }
    }
    AnimList& list() { return *control.attachAnimList(this, stage::Bitmap::make()); }
    void frame() {
        time.step(16);
        control.animate();
    }

    base::SteppedTime time;
    AnimControl control{time, nullptr};
    int tasks = 0;
};

// What a processor needs at least to call so many objects.
void yardstickSteps(benchmark::State& state) {
    std::vector<std::unique_ptr<std::function<double(double)>>> calls;
    for (int i = 0; i < 200; ++i) calls.push_back(std::make_unique<std::function<double(double)>>([i](double x) { return x * i; }));
    for (auto _ : state) {
        double sum = 0;
        for (const auto& call : calls) sum += (*call)(sum);
        benchmark::DoNotOptimize(sum);
    }
}
BENCHMARK(yardstickSteps);

void steps(benchmark::State& state) {
    Kitchen kitchen;
    for (auto _ : state) kitchen.frame();
}
BENCHMARK(steps);

// Lists and steps come and go all the time: every coin, guest and popup brings some.
void attachAndEnd(benchmark::State& state) {
    base::SteppedTime time;
    AnimControl control(time, nullptr);
    const auto dob = stage::Bitmap::make();
    for (auto _ : state) {
        Fade::make(*control.attachAnimList(nullptr, dob), 0, 1, {.dur = 1});
        time.step(16);
        control.animate();
    }
}
BENCHMARK(attachAndEnd);

}  // namespace
}  // namespace reel
