// What the player waits for: the longest turn of the loop, drawing and all, by the clock on the wall. 16 ms is a frame.
#include <SDL.h>
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <thread>

#include "debug/kitchen_bot.h"
#include "debug/level_jump.h"
#include "debug/popup_preview.h"
#include "game/corvane_context.h"
#include "platform/desktop.h"
#include "platform/window.h"
#include "screens/view_master.h"
#include "start/mobile_main.h"

namespace {

// The game as it is played, in real time and in a window that nobody sees.
class PlayedGame {
public:
    PlayedGame() {
        SDL_setenv("SDL_VIDEODRIVER", "offscreen", 1);
        SDL_setenv("SDL_AUDIODRIVER", "dummy", 1);
        platform_ = platform::open({.own = folder_});
        main_ = std::make_unique<start::MobileMain>(*platform_, start::StartOptions{});
        waitFor("startup_finished");
        world().dispatcher->dispatchKeyEvent("skip_tutorials");
        debug::openLevelsBefore(world(), "land001_lvl0008");
        play(3000);
        backToTheMap();
    }
    ~PlayedGame() {
        main_.reset();
        platform_.reset();
        std::filesystem::remove_all(folder_);
    }
    PlayedGame(const PlayedGame&) = delete;
    PlayedGame& operator=(const PlayedGame&) = delete;

    game::CorvaneContext& world() const { return *main_->context.gameContext; }

    // Gives the longest turn, in seconds.
    double play(int milliseconds) const {
        double longest = 0;
        for (const Clock::time_point end = Clock::now() + std::chrono::milliseconds(milliseconds); Clock::now() < end;)
            longest = std::max(longest, turn());
        return longest;
    }
    double waitFor(const std::string& event) const {
        const auto came = std::make_shared<bool>(false);
        main_->context.dispatcher->once(event, [came] { *came = true; });
        double longest = 0;
        for (const Clock::time_point end = Clock::now() + std::chrono::minutes(1); !*came; longest = std::max(longest, turn()))
            if (Clock::now() > end) throw std::runtime_error(event + " doesn't come.");
        return longest;
    }
    // Until the level is won or lost. What the bot thinks isn't counted.
    double cook() const {
        debug::KitchenBot bot(world());
        double longest = 0;
        for (const Clock::time_point end = Clock::now() + std::chrono::minutes(5); !bot.result(); bot.frame()) {
            longest = std::max(longest, turn());
            if (Clock::now() > end) throw std::runtime_error("The level doesn't end.");
        }
        return longest;
    }
    // A turn of a level that the bot plays, in seconds that the game's own thread has worked.
    double work(debug::KitchenBot& bot) const {
        const double before = worked();
        turn();
        const double after = worked();
        bot.frame();
        return after - before;
    }
    void backToTheMap() const {
        world().viewMaster->clearStackUntil("mapView");
        play(500);
    }

private:
    using Clock = std::chrono::steady_clock;

    static double worked() {
        timespec time{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
    }
    double turn() const {
        constexpr std::chrono::milliseconds frame(16);
        const Clock::time_point begin = Clock::now();
        platform_->turn(frame.count());
        platform_->window->draw();
        const std::chrono::duration<double> passed = Clock::now() - begin;
        std::this_thread::sleep_until(begin + frame);
        return passed.count();
    }

    const std::filesystem::path folder_ = std::filesystem::temp_directory_path() / ("zestoria-turns-" + std::to_string(getpid()));
    std::unique_ptr<platform::Platform> platform_;
    std::unique_ptr<start::MobileMain> main_;
};

PlayedGame& game() {
    static PlayedGame game;
    return game;
}

// Into the last level of a land, through it, and back to the map, where the next land opens.
void playALevel(benchmark::State& state) {
    game::CorvaneContext& world = game().world();
    world.isAutoPlayEnabled = world.isAutoClickEnabled = true;  // of the popups on the way
    for (auto _ : state) {
        debug::jumpToLevel(world, "land001_lvl0008");
        const double there = game().waitFor("kitchen_init_complete"), inside = game().cook(), back = game().waitFor("map_shown");
        const double onTheMap = game().play(3000);
        state.counters["there"] = there * 1000;
        state.counters["inside"] = inside * 1000;
        state.counters["back"] = back * 1000;
        state.counters["on the map"] = onTheMap * 1000;
        state.SetIterationTime(std::max({there, inside, back, onTheMap}));
    }
    world.isAutoPlayEnabled = world.isAutoClickEnabled = false;
}
BENCHMARK(playALevel)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);

// All popups, each opened for the first time, and the names of those that hold up the game.
void openPopups(benchmark::State& state) {
    constexpr double frame = 16;
    double longest = 0;
    for (auto _ : state)
        for (const std::string& name : debug::PopupPreview::names(game().world())) {
            if (!debug::PopupPreview::showNow(game().world(), name)) continue;
            const double passed = game().play(900) * 1000;
            if (passed > frame) state.counters[name] = passed;
            longest = std::max(longest, passed);
            game().backToTheMap();
        }
    state.SetIterationTime(longest / 1000);
}
BENCHMARK(openPopups)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);

// The busiest kitchen, for `bench/page.mjs`, which plays it in a page.
void cookInTime(benchmark::State& state) {
    debug::jumpToLevel(game().world(), "land002_lvl0014");
    game().waitFor("kitchen_init_complete");
    debug::KitchenBot bot(game().world());
    double longest = 0;
    for (auto _ : state) {
        const double passed = game().work(bot);
        longest = std::max(longest, passed);
        state.SetIterationTime(passed);
    }
    state.counters["longest"] = longest * 1000;
    game().backToTheMap();
}
BENCHMARK(cookInTime)->UseManualTime()->Iterations(1500)->Unit(benchmark::kMillisecond);

void restOnTheMap(benchmark::State& state) {
    for (auto _ : state) state.SetIterationTime(game().play(1000));
}
BENCHMARK(restOnTheMap)->UseManualTime()->Iterations(3)->Unit(benchmark::kMillisecond);

}  // namespace
