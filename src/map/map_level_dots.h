#pragma once
#include "base/object.h"

namespace game {
class CorvaneContext;
}

namespace map {

// The dots of the levels on the panels that show.
class MapLevelDots : public base::Object {
public:
    explicit MapLevelDots(game::CorvaneContext&) {}
};

}  // namespace map
