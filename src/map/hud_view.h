#pragma once
#include "base/object.h"

namespace game {
class CorvaneContext;
}

namespace map {

// The bars over the map: what the player has, and the ways to stores, friends and goals.
class HUDView : public base::Object {
public:
    explicit HUDView(game::CorvaneContext&) {}
};

}  // namespace map
