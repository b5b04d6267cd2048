/*
 * Opens an SDL window and its renderer on the offscreen video driver, for as long as the object
 * lives. The driver has to be chosen before the video subsystem starts.
 */
#pragma once
#include <SDL.h>

// To draw as a window does, where nobody sees it.
struct HiddenWindow {
    HiddenWindow(int width, int height) {
        SDL_setenv("SDL_VIDEODRIVER", "offscreen", 1);
        SDL_SetHint(SDL_HINT_RENDER_BATCHING, "1");
        SDL_InitSubSystem(SDL_INIT_VIDEO);
        window = SDL_CreateWindow("", 0, 0, width, height, 0);
        renderer = SDL_CreateRenderer(window, -1, SDL_RENDERER_ACCELERATED | SDL_RENDERER_TARGETTEXTURE);
    }
    ~HiddenWindow() {
        SDL_DestroyRenderer(renderer);
        SDL_DestroyWindow(window);
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
    }
    SDL_Window* window;
    SDL_Renderer* renderer;
};
