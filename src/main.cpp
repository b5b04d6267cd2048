#include <chrono>
#include <cstdio>
#include <exception>
#include <thread>

#include "debug/command_line.h"
#include "debug/run.h"
#include "outside/surroundings.h"
#include "platform/desktop.h"

namespace {

std::unique_ptr<platform::Platform> open(const debug::Options& options) {
    if (options.headless) return debug::openHeadless(options);
    return platform::open(
        {.width = options.width, .height = options.height, .device = options.device, .fresh = options.fresh, .speed = options.speed});
}

int play(const debug::Options& options) {
    const auto platform = open(options);
    outside::Surroundings surroundings(*platform);
    if (!options.server.empty()) surroundings.world.server = options.server;
    debug::Run run(*platform, options);
    if (platform->window) return platform::run(*platform, [&] { run.frame(); });
    if (!run.isPlayed()) throw std::runtime_error("Nobody watches a run without a window: give it a --script or a --shot.");
    while (!platform->application->ended()) {
        constexpr int frame = 1000 / 60;
        if (!options.server.empty()) std::this_thread::sleep_for(std::chrono::milliseconds(frame));  // which takes its time to answer
        platform->step(frame);
        run.frame();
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
