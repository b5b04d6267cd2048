#pragma once
#include "base/object.h"

namespace game {
class CorvaneContext;
}

namespace map {

// What fingers and mouse do on the map.
class IMapControl : public base::Object {
public:
    explicit IMapControl(game::CorvaneContext&) {}
};

}  // namespace map
