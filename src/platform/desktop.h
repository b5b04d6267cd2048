#pragma once
#include <filesystem>
#include <functional>
#include <memory>

#include "platform/platform.h"

namespace platform {

struct DesktopOptions {
    int width = 1280, height = 960;          // of the window, in points of the screen
    DeviceProfile device{};                  // its screen is filled in from the window
    std::filesystem::path package{}, own{};  // what ships with the game, where it may write; empty: the usual places
    bool fresh = false;                      // forgets all that was kept
    double speed = 1;                        // of time
};

// The platform with a window, sound and everything. Throws std::runtime_error with a sentence for people when the game is running
// already, or when there is no display, no graphics driver or no font.
std::unique_ptr<Platform> open(const DesktopOptions& options);

// Turns the loop 60 times a second, whatever the monitor does, until the game has quit. `onFrame` is called before each drawing.
// Gives the exit code.
int run(Platform& platform, const std::function<void()>& onFrame = {});

}  // namespace platform
