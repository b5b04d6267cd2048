#pragma once
#include <memory>

#include "stage/container.h"

namespace stage {

// What an object shows right now, as a picture that can be moved and faded. The object itself may change, or go. Nobody finds it by name,
// and it takes no taps.
std::shared_ptr<Container> makeStill(const DisplayObject& object);

}  // namespace stage
