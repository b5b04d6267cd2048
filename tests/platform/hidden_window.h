#pragma once
#include <SDL.h>

#include <memory>
#include <stdexcept>

#include "platform/window.h"

namespace platform {

// Gives the platform a window that nobody sees. Without a graphics driver it stays without one.
inline void openHiddenWindow(Platform& platform, int width, int height) {
    // The driver stays loaded until the program ends: it keeps memory, and would look as if it leaked once it is gone.
    [[maybe_unused]] static const int loaded = [] {
        SDL_setenv("SDL_VIDEODRIVER", "offscreen", 1);
        SDL_InitSubSystem(SDL_INIT_VIDEO);
        return SDL_GL_LoadLibrary(nullptr);
    }();
    try {
        platform.window = std::make_shared<Window>(platform, width, height, false);
    } catch (const std::runtime_error&) {
    }
}

}  // namespace platform
