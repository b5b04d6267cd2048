#pragma once
#include "base/object.h"

namespace game {
class CorvaneContext;
}

namespace map {

// The panels of the map, which slide past each other.
class MapPanels : public base::Object {
public:
    explicit MapPanels(game::CorvaneContext&) {}
};

}  // namespace map
