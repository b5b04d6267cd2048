#pragma once
#include "base/object.h"

namespace game {
class CorvaneContext;
}

namespace map {

// The player's best result in each level.
class HighScores : public base::Object {
public:
    explicit HighScores(game::CorvaneContext&) {}
};

}  // namespace map
