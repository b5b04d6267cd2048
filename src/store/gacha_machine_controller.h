#pragma once
#include "base/object.h"

namespace game {
class CorvaneContext;
}

namespace store {

// The machine that gives a prize for a turn.
class GachaMachineController : public base::Object {
public:
    explicit GachaMachineController(game::CorvaneContext&) {}
};

}  // namespace store
