#pragma once
#include "base/object.h"

namespace game {
class CorvaneContext;
}

namespace guide {

// What the player collects while cooking.
class Collections : public base::Object {
public:
    explicit Collections(game::CorvaneContext&) {}
};

}  // namespace guide
