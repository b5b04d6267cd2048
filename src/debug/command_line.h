#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/device.h"

namespace platform {
struct Platform;
}

namespace debug {

// What the program was asked for.
struct Options {
    platform::DeviceProfile device;
    int width = 1280, height = 960;
    std::string language;  // "" for the system's; runs without a window speak English then, wherever they are
    std::string server;    // address of a game server; empty: the one inside the program
    std::string script;    // a file with instructions for the driver
    std::string shot;      // a picture of the first screen, then the program ends
    std::string level;     // where it begins, instead of the map
    std::string popup;     // one to look at
    double speed = 1;
    bool bot = false;       // cooks by itself
    std::int64_t date = 0;  // on which it begins without a window; 0: on the usual one
    bool headless = false, fresh = false, help = false;
};

// Throws std::runtime_error with a sentence that names what is wrong.
Options readCommandLine(const std::vector<std::string>& arguments);
std::string helpText();

// The device that was asked for, with a screen of this shape and without a window.
std::unique_ptr<platform::Platform> openHeadless(const Options& options);
void complain(std::string_view line);  // on standard error, for runs that nobody sees: their log ends with them

}  // namespace debug
