#pragma once
#include "base/object.h"

namespace game {
class CorvaneContext;
}

namespace guide {

// Shows new players how to cook.
class TutorialController : public base::Object {
public:
    explicit TutorialController(game::CorvaneContext&) {}

    bool isEnabled() const { return false; }  // somebody still has something to learn
    bool isShowing() const { return false; }
};

}  // namespace guide
