/*
 * Reads and switches the full-screen state of an SDL window; the desktop variant keeps the
 * screen's own resolution.
 */
#include "platform/full_screen.h"

#include <SDL.h>

namespace platform {

bool canFillScreen() { return true; }

bool fillsScreen(SDL_Window* window) { return (SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN) != 0; }

void fillScreen(SDL_Window* window, bool fill) { SDL_SetWindowFullscreen(window, fill ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0); }

}  // namespace platform
