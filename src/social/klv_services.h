#pragma once
#include "base/object.h"

namespace game {
class CorvaneContext;
}

namespace social {

// The page around the game, where there is one.
class KLVServices : public base::Object {
public:
    explicit KLVServices(game::CorvaneContext&) {}
};

}  // namespace social
