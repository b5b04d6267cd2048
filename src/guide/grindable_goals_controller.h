#pragma once
#include "base/object.h"

namespace game {
class CorvaneContext;
}

namespace guide {

// The side goals of each land.
class GrindableGoalsController : public base::Object {
public:
    explicit GrindableGoalsController(game::CorvaneContext&) {}
};

}  // namespace guide
