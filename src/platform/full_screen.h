#pragma once

struct SDL_Window;

namespace platform {

bool canFillScreen();  // a window on this machine
bool fillsScreen(SDL_Window* window);
void fillScreen(SDL_Window* window, bool fill);  // as soon as the system lets it

}  // namespace platform
