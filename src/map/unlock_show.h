#pragma once
#include <string>
#include <string_view>

#include "base/object.h"
#include "stage/container.h"

namespace game {
class CorvaneContext;
}

namespace map {

// A level opens, wherever on the map it lies: the map goes there, the gate before it opens, its dot shines, and the truck drives there.
// `MapView` holds everything else back meanwhile, but for what the player wants: then it ends (`MapView::makeWay`).
class UnlockShow : public base::Object {
public:
    explicit UnlockShow(game::CorvaneContext& context) : context_(context) {}

    void begin(std::string_view level);

private:
    bool openGate();
    bool openLevel();
    bool leave() const;
    void burst(const stage::DisplayObject& dot) const;

    game::CorvaneContext& context_;
    std::string level_;
};

}  // namespace map
