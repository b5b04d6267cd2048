#pragma once
#include "base/object.h"

namespace game {
class CorvaneContext;
}

namespace social {

// When the player last sent a gift to each friend.
class Gifts : public base::Object {
public:
    explicit Gifts(game::CorvaneContext&) {}
};

}  // namespace social
