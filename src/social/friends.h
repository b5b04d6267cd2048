#pragma once
#include "base/object.h"

namespace game {
class CorvaneContext;
}

namespace social {

// Who of the player's friends plays, too.
class Friends : public base::Object {
public:
    explicit Friends(game::CorvaneContext&) {}
};

}  // namespace social
