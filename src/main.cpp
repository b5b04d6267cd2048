#include <cstdio>
#include <exception>
#include <fstream>
#include <iterator>

#include "debug/command_line.h"
#include "debug/script_driver.h"
#include "frame/program.h"
#include "platform/desktop.h"
#include "platform/window.h"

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
    return std::make_optional<debug::ScriptDriver>(platform, "wait startup_finished 60000\nwait 3000\nshot " + options.shot + "\nquit",
                                                   "--shot");
}

int play(const debug::Options& options) {
    const auto platform = open(options);
    auto driver = driverFor(options, *platform);
    const auto hear = [&](std::string_view key) {
        if (driver) driver->heard(key);
    };
    const frame::Program program(*platform, {.server = options.server, .witness = hear});
    const auto everyFrame = [&] {
        if (driver) driver->frame();
    };
    if (platform->window) return platform::run(*platform, everyFrame);
    if (!driver) throw std::runtime_error("Nobody watches a run without a window: give it a --script or a --shot.");
    while (!platform->application->ended()) {
        platform->step(1000 / 60);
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
