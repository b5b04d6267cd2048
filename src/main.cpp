#include <chrono>
#include <cstdio>
#include <exception>
#include <fstream>
#include <iterator>
#include <thread>

#include "content/scalar_util.h"
#include "debug/command_line.h"
#include "debug/debug_console.h"
#include "debug/first_view.h"
#include "debug/script_driver.h"
#include "game/corvane_context.h"
#include "outside/surroundings.h"
#include "platform/desktop.h"
#include "platform/window.h"
#include "start/program.h"

namespace {

std::unique_ptr<platform::Platform> open(const debug::Options& options) {
    if (options.headless) return debug::openHeadless(options);
    return platform::open(
        {.width = options.width, .height = options.height, .device = options.device, .fresh = options.fresh, .speed = options.speed});
}

std::optional<debug::ScriptDriver> driverFor(const debug::Options& options, platform::Platform& platform) {
    if (!options.script.empty()) {
        std::ifstream file(options.script, std::ios::binary);
        if (!file) throw std::runtime_error("The script " + options.script + " can't be read.");
        return std::make_optional<debug::ScriptDriver>(platform, std::string(std::istreambuf_iterator(file), {}), options.script);
    }
    if (options.shot.empty()) return std::nullopt;
    const std::string first = !options.popup.empty()  ? "popup_preview"
                              : options.level.empty() ? "startup_finished"
                                                      : "kitchen_init_complete";
    const std::string pause = options.popup.empty() ? "7000" : "3000";
    return std::make_optional<debug::ScriptDriver>(
        platform, "wait " + first + " 60000\nwait " + pause + "\nshot " + options.shot + "\nquit", "--shot");
}

int play(debug::Options options) {
    const auto platform = open(options);
    outside::Surroundings surroundings(*platform);
    if (!options.server.empty()) surroundings.world.server = options.server;
    auto driver = driverFor(options, *platform);
    bool started = false;
    const auto hear = [&](std::string_view key) {
        if (driver) driver->heard(key);
        started = started || key == "startup_finished";
    };
    const start::Program program(*platform,
                                 {.server = options.server, .witness = hear, .complain = options.headless ? debug::complain : nullptr});
    if (driver) {
        driver->shape = static_cast<double>(options.width) / options.height;
        driver->raiseEvent = [&](const std::string& key) { program.context().dispatcher->dispatchKeyEvent(key); };
        driver->console = [&](const std::string& text) {
            if (program.context().dcon) program.context().dcon->run(text);
        };
        driver->giveReward = [&](const std::string& reward) {
            const game::CorvaneContext* const game = program.context().gameContext;
            const bool ready = game && game->metaDataReady;
            if (ready) game->scalarUtil->rewardScalar(reward, true);
            return ready;
        };
    }
    debug::FirstView firstView(options);
    const auto everyFrame = [&] {
        if (started) firstView.frame(*program.context().gameContext);
        if (driver) driver->frame();
    };
    if (platform->window) return platform::run(*platform, everyFrame);
    if (!driver) throw std::runtime_error("Nobody watches a run without a window: give it a --script or a --shot.");
    while (!platform->application->ended()) {
        constexpr int frame = 1000 / 60;
        if (!options.server.empty()) std::this_thread::sleep_for(std::chrono::milliseconds(frame));  // which takes its time to answer
        platform->step(frame);
        everyFrame();
        if (driver->done() && !platform->application->quitAsked()) platform->application->quit();
    }
    return platform->application->exitCode();
}

}  // namespace

int main(int count, char** words) {
    try {
        const debug::Options options = debug::readCommandLine({words + 1, words + count});
        if (!options.help) return play(options);
        std::fputs(debug::helpText().c_str(), stdout);
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
