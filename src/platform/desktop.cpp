/*
 * Builds the platform part by part and then drives it until the application ends. Later parts take
 * references to earlier ones, the clock first of all, so the order of the steps in `open` matters.
 * Each round of the loop in `run` goes through the platform's turn, the caller's hook and the
 * drawing of the window, then sleeps until the next round is due.
 */
#include "platform/desktop.h"

#include <chrono>
#include <random>
#include <stdexcept>
#include <thread>
#include <utility>

#include "base/log.h"
#include "platform/dialogs.h"
#include "platform/fonts.h"
#include "platform/system.h"
#include "platform/window.h"

namespace platform {

std::unique_ptr<Platform> open(const DesktopOptions& options) {
    useMemoryWell();
    const std::filesystem::path own = options.own.empty() ? ownFolder() : options.own;
    auto platform = std::make_unique<Platform>();
    platform->time = std::make_unique<base::RealTime>(options.speed);
    const base::TimeSource& time = *platform->time;
    platform->random = std::make_unique<base::Random>(std::random_device()());
    platform->application = joinSystem(time);
    platform->timers = std::make_unique<Timers>(time);
    platform->deviceTimers = std::make_unique<Timers>(time, &base::TimeSource::sinceStartWithSleep);
    platform->http = std::make_unique<Http>(time);
    platform->files = openFiles(options.package.empty() ? packageFolder() : options.package, own);
    // Claimed before anything is deleted, so a second start with `fresh` throws here and leaves
    // the folders of the running game alone.
    if (!platform->files->claim()) throw std::runtime_error("The game is running already.");
    if (options.fresh)
        for (const char* folder : {"storage", "cache", "stores"}) std::filesystem::remove_all(own / folder);
    platform->stores = Stores::onDisk(own / "stores");
    platform->dialogs = std::make_unique<DialogQueue>(*platform->timers);
    platform->device = options.device;
    stage::TextField::useFonts(openFonts(*platform->files));
    platform->window = std::make_shared<Window>(*platform, options.width, options.height);
    // Its constructor registers with `dialogs->changed`, so the queue must exist by now.
    platform->dialogView = std::make_shared<DialogView>(*platform);
    platform->sound = Sound::device(time);
    return platform;
}

int run(Platform& platform, const std::function<void()>& onFrame) {
    using Clock = std::chrono::steady_clock;
    constexpr std::chrono::nanoseconds turn(1'000'000'000 / 60);
    Clock::time_point next = Clock::now();
    std::int64_t last = platform.time->sinceStart();
    if (platform.window) platform.window->draw();  // the splash: the first turn of a new player takes longest
    while (!platform.application->ended()) {
        const std::int64_t now = platform.time->sinceStart();
        platform.turn(static_cast<double>(now - std::exchange(last, now)));
        if (onFrame) base::guard("frame", onFrame);
        if (platform.window) platform.window->draw();
        // With a turn of about 16.7 ms, a first round of 100 ms puts `next` at 83.3 instead of
        // 16.7, so the loop is never more than one turn behind.
        next = std::max(next + turn, Clock::now() - turn);  // after a long turn it doesn't hurry to catch up
        std::this_thread::sleep_until(next);
    }
    return platform.application->exitCode();
}

}  // namespace platform
