#pragma once
#include <optional>
#include <string_view>

#include "base/object.h"
#include "stage/container.h"

namespace clips {
class ControlHarness;
}
namespace content {
struct GateVO;
}
namespace game {
class CorvaneContext;
}

namespace map {

// Reads what fingers and mouse do on the map. A press and release in one place is a tap on the dot or gate that is seen there. A swipe
// shows the next panel, or the one before; the map never follows the finger. On the web there are arrows instead.
class IMapControl : public base::Object {
public:
    explicit IMapControl(game::CorvaneContext& context) : context_(context) {}

    void addMapListeners(clips::ControlHarness& harness, stage::Container& map);

private:
    void press(stage::Event& event);
    void release(stage::Event& event);
    bool tap(std::string_view name) const;  // false: nobody's name
    const content::GateVO* hiddenGateBefore(std::string_view level) const;
    void explain(std::string_view shut) const;

    game::CorvaneContext& context_;
    std::optional<stage::Point> pressed_;  // where; none while nothing is
};

}  // namespace map
