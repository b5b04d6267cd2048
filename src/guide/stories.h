#pragma once
#include "base/object.h"

namespace game {
class CorvaneContext;
}

namespace guide {

// The chats that tell the story of the lands.
class Stories : public base::Object {
public:
    explicit Stories(game::CorvaneContext&) {}
};

}  // namespace guide
