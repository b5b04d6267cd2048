#pragma once
#include "base/object.h"

namespace game {
class CorvaneContext;
}

namespace map {

// The gates that friends help to open.
class Staffing : public base::Object {
public:
    explicit Staffing(game::CorvaneContext&) {}
};

}  // namespace map
