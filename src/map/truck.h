#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/callback.h"
#include "base/object.h"
#include "stage/container.h"

namespace game {
class CorvaneContext;
}
namespace reel {
class AnimList;
}

namespace map {

// The truck shows where the player stands: on the dot of a level, or before a gate. It is out of sight while that is on another panel.
class Truck : public base::Object {
public:
    explicit Truck(game::CorvaneContext& context) : context_(context) {}

    std::string at;  // uid of the level or gate; empty: nowhere yet

    void park();                          // where it belongs on the panel that shows now
    void callOff() { arrived_.clear(); }  // it drives on, and nobody waits for it any more
    void remove();                        // from the map
    // Calls back when it has arrived: at once where it stands already. False when there is no such level or gate on this panel.
    bool drive(std::string_view levelOrGate, base::Callback<void()> arrived);
    bool drives() const { return static_cast<bool>(arrived_); }  // and somebody waits for it

private:
    std::optional<stage::Point> placeAt(std::string_view levelOrGate) const;  // on the page
    void setOff(stage::Point place, bool isHere);
    void stop();
    void arrive();

    game::CorvaneContext& context_;
    std::shared_ptr<stage::Container> truck_;
    std::shared_ptr<reel::AnimList> drive_;
    base::Once<> arrived_;
};

}  // namespace map
