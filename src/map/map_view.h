#pragma once
#include <memory>
#include <string_view>

#include "base/callback.h"
#include "base/object.h"
#include "stage/container.h"

namespace content {
struct LandVO;
}
namespace frame {
class ControlHarness;
}
namespace game {
class CorvaneContext;
}

namespace map {

// The world map, the base view "mapView". It shows the land that the player is in.
class MapView : public base::Object {
public:
    explicit MapView(game::CorvaneContext& context) : context_(context) {}

    // Loads the map's pictures and shows it. Raises "map_shown" then, and the first time in a run "show_initial_popups".
    void showMap();
    bool isShowing() const { return !map_.expired(); }
    bool isBeingBuilt() const { return loading_; }
    void panToLevel(std::string_view /*level*/) {}  // the map stands still yet: it shows a land as a whole
    const content::LandVO* lastZoomLoc = nullptr;   // where the player was when the map was last seen as a whole

private:
    void build();
    void addSettingsButton(frame::ControlHarness& harness);
    void loaded();

    game::CorvaneContext& context_;
    std::weak_ptr<stage::Container> map_;  // as long as the view stands
    bool loading_ = false, greeted_ = false;
};

}  // namespace map
