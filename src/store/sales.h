#pragma once
#include "base/object.h"

namespace game {
class CorvaneContext;
}

namespace store {

// What is on offer now, and for how long.
class Sales : public base::Object {
public:
    explicit Sales(game::CorvaneContext&) {}
};

}  // namespace store
