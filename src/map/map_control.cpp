#include "map/map_control.h"

#include <cmath>
#include <utility>

#include "clips/control_harness.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "game/corvane_context.h"
#include "guide/tutorial_controller.h"
#include "map/hud_view.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "map/map_level_dots.h"
#include "map/map_panels.h"
#include "map/map_view.h"
#include "map/shut_hint.h"
#include "stage/tap.h"

namespace map {
namespace {

constexpr double mouseTremble = 1;  // a click may move less than this

}  // namespace

void IMapControl::addMapListeners(clips::ControlHarness& harness, stage::Container& map) {
    pressed_.reset();
    harness.addEventListener(stage::events::mouseDown, base::on<&IMapControl::press>(this), context_.stage.get());
    harness.addEventListener(stage::events::mouseUp, base::on<&IMapControl::release>(this), &map);
}

// Who begins a swipe beside a button of the display may seem to mean the button.
void IMapControl::press(stage::Event& event) {
    const auto& map = context_.mapView->mapPanLayer();
    const auto lies = context_.stage->pressedOn();
    pressed_.reset();
    if (map && lies && map->contains(*lies)) pressed_ = event.position;
}

void IMapControl::release(stage::Event& event) {
    const auto from = std::exchange(pressed_, std::nullopt);
    if (!from || context_.resetting || context_.stage->repeatsTap()) return;
    const double across = event.position.x - from->x, down = event.position.y - from->y;
    const double moved = context_.mobileVersion ? std::abs(across) : std::hypot(across, down);  // a finger may slip up and down
    if (context_.tutorials->isShowing() || moved < (context_.mobileVersion ? stage::Tap::near : mouseTremble)) {
        const stage::DisplayObject* object = event.target;
        while (object && !tap(object->name)) object = object->parent();
        const stage::Clip* const stop = object ? nullptr : context_.levelDots->findClosestStop(event.position);
        if (stop) tap(stop->name);
        return;
    }
    const bool isSwipe = context_.mobileVersion && moved > context_.metaData->getConstantsNumber("touch_flick_threshold", 50);
    if (isSwipe && context_.mapView->makeWay()) context_.mapPanels->panDirection(across < 0 ? 1 : -1);
}

bool IMapControl::tap(std::string_view name) const {
    const bool isLevel = context_.metaData->find<content::LevelsVO>(name);
    const content::GateVO* gate = context_.metaData->find<content::StarGatesVO>(name);
    if (!gate) gate = context_.metaData->find<content::StaffGatesVO>(name);
    if (!isLevel && !gate) return false;
    if (!context_.mapView->makeWay()) return true;
    if (isLevel) gate = hiddenGateBefore(name);
    if (gate && context_.mapLocations->statusOf(gate->uid) == Locations::STATUS_JUST_UNLOCKED)
        context_.mapView->moveTruckToTollGate(*gate);
    else if (context_.mapLocations->isLockedLevel(name))
        explain(name);
    else if (isLevel)
        context_.mapEvents->iconClicked(name);
    return true;
}

// One that the player has reached and that isn't drawn: only the level behind it can be tapped.
const content::GateVO* IMapControl::hiddenGateBefore(std::string_view level) const {
    for (const content::GateVO* gate : context_.mapLocations->gatesBefore(level))
        if (context_.mapLocations->statusOf(gate->uid) == Locations::STATUS_JUST_UNLOCKED && !context_.levelDots->getLevelDot(gate->uid))
            return gate;
    return nullptr;
}

void IMapControl::explain(std::string_view name) const {
    if (const stage::Clip* const stop = context_.levelDots->getLevelDot(name)) explainWhyShut(context_, *stop);
}

}  // namespace map
