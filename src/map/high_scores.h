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

    void processSpecialLandHighScoreData() {}  // reads those of special lands; none are kept yet
};

}  // namespace map
