#pragma once
#include "stage/container.h"

namespace debug {

// The console over the game, for those who build it. So far it is only the button that will open it.
class DebugConsole {
public:
    const std::shared_ptr<stage::Container> button = stage::Container::make("debugButton");

    stage::Point getDebugButtonSize() const { return {button->width(), button->height()}; }
    void repositionDebugButton(double x, double y) const { button->x = x, button->y = y; }
};

}  // namespace debug
