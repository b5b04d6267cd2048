#pragma once
#include <string>

#include "base/object.h"

namespace game {
class CorvaneContext;
}

namespace map {

// The way into the special land and out of it: the buttons over the map that lead there and home, and what awaits the player on either
// side. The land may close while he is there. Then he sees what is left in his bag, and goes home.
class SpecialLandDoor : public base::Object {
public:
    explicit SpecialLandDoor(game::CorvaneContext& context);

private:
    void enter();
    void mapShown();
    void thank();
    void watch();
    void showBag();
    std::string score() const;

    game::CorvaneContext& context_;
    bool sawBag_ = false;  // since the player came here
};

}  // namespace map
