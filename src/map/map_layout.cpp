#include "map/map_layout.h"

#include <algorithm>
#include <optional>

#include "assets/ui_factory.h"
#include "content/rows/level_rows.h"
#include "game/corvane_context.h"
#include "map/locations.h"

namespace map {
namespace {

std::string entry(const std::vector<std::string>& list, std::size_t index) { return index < list.size() ? list[index] : std::string(); }

std::optional<stage::Point> placeOf(const stage::Container& part, const char* name, double scale, stage::Point shift) {
    const stage::DisplayObject* const spot = part.childByName(name);
    if (!spot) return {};
    return stage::Point{spot->x * scale + shift.x, spot->y * scale + shift.y};
}

// The first part of the drawing tells for how wide a panel all of it was made.
double scaleOf(stage::Clip& drawing) {
    drawing.gotoAndStop(1);
    const auto* const part = drawing.childByName("part1");
    return part && part->width() > 0 ? panelWidth / part->width() : 1;
}

}  // namespace

std::vector<MapPanel> layOutMap(const game::CorvaneContext& context) {
    const auto drawing = context.uiFactory->getMovieClip("map_dot_templates");
    const double scale = drawing ? scaleOf(*drawing) : 1;
    std::vector<MapPanel> panels;
    for (const content::LandVO* land : context.mapLocations->getLocations()) {
        const bool drawn = drawing && drawing->gotoAndStop(land->dotLocationFramelabel);
        std::size_t placed = 0;  // levels of this land; its dots are counted through all panels
        for (std::size_t i = 0; i < std::max<std::size_t>(1, land->panels.size()); ++i) {
            MapPanel& panel = panels.emplace_back();
            panel.land = land;
            panel.picture = entry(land->panels, i);
            panel.life = entry(land->panelAnims, i);
            const auto* const part = drawn ? drawing->child<stage::Container>("part" + std::to_string(i + 1)) : nullptr;
            if (!part) continue;
            panel.starGate = placeOf(*part, "gate_star", scale, land->staffPortraitsPos).value_or(land->staffPortraitsPos);
            panel.staffingGate = placeOf(*part, "gate_staffing", scale, land->staffPos).value_or(stage::Point{});
            for (; placed < land->levels.size(); ++placed) {
                const stage::DisplayObject* const spot = part->childByName("dot_lvl" + std::to_string(placed + 1));
                if (!spot) break;
                const auto* const level = context.mapLocations->findLevelById(land->levels[placed]);
                const bool laterRound = level && !level->world.empty() && !level->visibility;  // it belongs to the dot of the first
                if (level && !laterRound) panel.dots.push_back({level, {spot->x * scale, spot->y * scale}});
            }
        }
    }
    return panels;
}

int panelOf(const std::vector<MapPanel>& panels, std::string_view level) {
    for (std::size_t i = 0; i < panels.size(); ++i)
        for (const MapPanel::Dot& dot : panels[i].dots)
            if (dot.level->uid == level) return static_cast<int>(i);
    return -1;
}

}  // namespace map
