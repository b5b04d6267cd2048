#include <emscripten.h>

#include "platform/full_screen.h"

// All of the page fills the screen, not just the picture: what it says and the field to type into lie above that.
namespace platform {

bool canFillScreen() {
    return EM_ASM_INT({ return Hands.canFillScreen(); }) != 0;
}

bool fillsScreen(SDL_Window*) {
    return EM_ASM_INT({ return Hands.fillsScreen(); }) != 0;
}

void fillScreen(SDL_Window*, bool fill) {
    EM_ASM({ Hands.fillScreen($0 != 0); }, fill);
}

}  // namespace platform
