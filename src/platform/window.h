#pragma once
#include <filesystem>
#include <functional>
#include <memory>
#include <string>

#include "platform/platform.h"

namespace platform {

struct WindowOptions {
    int width = 1280, height = 960;      // in points of the screen; smaller where the screen is
    bool visible = true;                 // false: draws as always, but needs no display
    DeviceProfile device;                // its screen is filled in from the window
    std::filesystem::path package, own;  // what ships with the game, where it may write; empty: the usual places
    bool fresh = false;                  // forgets all that was kept
    double speed = 1;                    // of time
};

// The platform with a window, sound and everything. Throws std::runtime_error with a sentence for people when there is no
// display, no graphics driver or no font.
std::unique_ptr<Platform> open(const WindowOptions& options);

// The stage is always 2048 wide; its height follows the shape of the window.
double stageHeightFor(int width, int height);

// Turns the loop 60 times a second, whatever the monitor does, until the game has quit. `onFrame` is called before each drawing.
// Gives the exit code.
int run(Platform& platform, const std::function<void()>& onFrame = {});

// Writes what is to be seen now as a PNG file; without a window, too. False, with a line in the log, when that fails.
bool savePicture(Platform& platform, const std::filesystem::path& file);

// The stage in a window. What people do to it becomes events of the stage; a dialog takes them as long as it shows.
class Window {
public:
    Window(Platform& platform, const WindowOptions& options);
    ~Window();

    void takeInput();
    void draw();
    std::shared_ptr<stage::Pixels> picture();

private:
    struct Work;
    std::unique_ptr<Work> work_;
};

}  // namespace platform
