#pragma once
#include "base/object.h"

namespace game {
class CorvaneContext;
}

namespace map {

// What waits behind a star gate.
class StarGateRewards : public base::Object {
public:
    explicit StarGateRewards(game::CorvaneContext&) {}
};

}  // namespace map
