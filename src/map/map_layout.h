#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "stage/geometry.h"

namespace content {
struct LandVO;
struct LevelsVO;
}  // namespace content
namespace game {
class CorvaneContext;
}

namespace map {

constexpr double panelWidth = 1024;  // all of the map is drawn for a panel of this width

// One screen of the map: a picture with the dots of its levels, and the place of a gate before the first of them. Places are in the
// units of the picture.
struct MapPanel {
    struct Dot {
        const content::LevelsVO* level;
        stage::Point place;
    };

    const content::LandVO* land = nullptr;
    std::string picture, life;  // what moves on it is a clip. Both may be empty
    std::vector<Dot> dots;
    stage::Point starGate, staffingGate;
};

// All panels of the world that the player is in, in the order of the journey. The drawing "map_dot_templates" has the places.
std::vector<MapPanel> layOutMap(const game::CorvaneContext& context);
int panelOf(const std::vector<MapPanel>& panels, std::string_view level);  // -1: none of them has it

}  // namespace map
