#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "base/callback.h"
#include "base/object.h"
#include "map/map_scenes.h"
#include "map/special_land_door.h"
#include "map/truck.h"
#include "map/unlock_show.h"
#include "stage/clip.h"

namespace content {
struct GateVO;
struct LandVO;
struct StarGatesVO;
}  // namespace content
namespace game {
class CorvaneContext;
}

namespace map {

// The world map, the base view "mapView". It shows one panel at a time (`MapPanels`), with dots and gates (`MapLevelDots`), the truck,
// and the bars above and below (`HUDView`). What people do on it is read by `IMapControl` and decided by `MapEventHandler`.
//
// The map can go at any moment: with another view, another world, a new session. Whatever was under way ends then.
class MapView : public base::Object {
public:
    explicit MapView(game::CorvaneContext& context);

    // Loads the map's pictures and shows it anew. Raises "map_shown" then.
    void showMap();
    // Raises "show_initial_popups" once in a run: when the map can be seen, and a lesson that belongs there has begun.
    void greet();
    void hide();  // it also ends with its view
    bool isShowing() const { return mapPanLayer_ != nullptr; }
    bool isMapInView() const;  // and no popup is over it
    bool isBeingBuilt() const { return loading_; }
    const std::shared_ptr<stage::Container>& mapPanLayer() const { return mapPanLayer_; }  // all of it but the bars; null without a map
    const content::LandVO* lastZoomLoc = nullptr;  // where the player was when the map was last seen as a whole

    void panToLevel(std::string_view level) const;
    void showLands();                            // to choose from, with their pictures
    bool stopsAt(std::string_view level) const;  // the panel of this level shows. Else it is on its way there: ask again

    // The truck. While it drives, or a level opens, everything else waits. When the player wants something, nobody waits for the truck
    // any more, and what comes by itself ends.
    bool isTruckMoving() const { return truck_.drives() || busy_; }
    void moveTruck(std::string_view level, bool byItself = false);                 // and tells `MapEventHandler::truckStopped`
    void moveTruckToTollGate(const content::GateVO& gate, bool byItself = false);  // of either kind. Its popup opens there
    bool makeWay();                                                                // for what he wants. False: it doesn't count

    // With a flourish, wherever it is; then the truck goes there. False: it can't be seen on this map.
    bool showUnlocked(std::string_view level);
    std::int64_t createGateUnlockAnim(std::string_view clip, const stage::Clip& gate);  // over the gate. Gives how long it takes
    void switchWorld(const std::string& world);  // empty: to the normal one. A scene hides the change

    // Does something in so many milliseconds, and again after as many while it answers true. Until then, or until somebody wants
    // something else, the map doesn't rest.
    void keepBusy(std::int64_t wait, base::Callback<bool()> task, bool byItself = false);
    void rest();

private:
    void build();
    const content::StarGatesVO* firstGate() const;
    std::string firstLevel() const;  // its panel shows when the map opens
    void unpackMap() const;
    void loaded();
    void panelChanged();

    game::CorvaneContext& context_;
    std::shared_ptr<stage::Container> mapPanLayer_;
    Truck truck_;
    UnlockShow unlockShow_;
    MapScenes scenes_;
    SpecialLandDoor specialLandDoor_;
    std::shared_ptr<reel::AnimList> busy_;  // a level opens, a world changes
    bool byItself_ = false;                 // and nobody has asked for that
    bool loading_ = false, greeted_ = false;
};

}  // namespace map
