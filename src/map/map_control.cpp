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

namespace map {
namespace {

constexpr double fingerTremble = 25, mouseTremble = 1;  // a tap may move less than this
constexpr std::int64_t swipeTime = 80;                  // only the end of a drag tells whether it was a swipe

}  // namespace

void IMapControl::addMapListeners(clips::ControlHarness& harness, stage::Container& map) {
    pressed_.reset();
    harness.addEventListener(stage::events::mouseDown, base::on<&IMapControl::press>(this), context_.stage.get());
    harness.addEventListener(stage::events::mouseMove, base::on<&IMapControl::move>(this), &map);
    harness.addEventListener(stage::events::mouseUp, base::on<&IMapControl::release>(this), &map);
}

// Who begins a swipe beside a button of the display may seem to mean the button.
void IMapControl::press(stage::Event& event) {
    const auto& map = context_.mapView->mapPanLayer();
    const auto lies = context_.stage->pressedOn();
    pressed_.reset();
    if (map && lies && map->contains(*lies)) pressed_ = event.position;
    moves_ = {{context_.platform->time->sinceStart(), event.position}};
}

void IMapControl::move(stage::Event& event) {
    if (!pressed_) return;
    const std::int64_t now = context_.platform->time->sinceStart();
    moves_.push_back({now, event.position});
    while (moves_[1].time <= now - swipeTime) moves_.pop_front();  // a slow phone may tell of a single move
}

void IMapControl::release(stage::Event& event) {
    const auto from = std::exchange(pressed_, std::nullopt);
    if (!from || context_.resetting || context_.stage->repeatsTap()) return;
    const bool isFree = context_.mapEvents->canClickMap();
    const double across = event.position.x - from->x, down = event.position.y - from->y;
    const double moved = context_.mobileVersion ? std::abs(across) : std::hypot(across, down);  // a finger may slip up and down
    if (context_.tutorials->isShowing() || moved < (context_.mobileVersion ? fingerTremble : mouseTremble)) {
        if (!isFree) return chooseInstead(event);
        const stage::DisplayObject* object = event.target;
        while (object && !tap(object->name)) object = object->parent();
        if (object || tapStop(event.position)) return;
        const stage::Point slides = context_.mapPanels->untilStill();  // whoever knows the map taps where the stop will be
        return void(tapStop({event.position.x - slides.x, event.position.y - slides.y}));
    }
    if (!context_.mobileVersion) return;
    const double swipe = moves_.back().place.x - moves_.front().place.x;
    const int way = swipe < 0 ? 1 : -1;
    if (std::abs(swipe) <= context_.metaData->getConstantsNumber("touch_flick_threshold", 50)) return;
    // The truck stops for him, unless the map is on its way with it.
    const auto makesWay = [&] {
        return !context_.mapPanels->isPanning() && context_.mapPanels->hasNeighbour(way) && context_.mapEvents->makeWay();
    };
    if (isFree || makesWay()) context_.mapView->panDirection(way);
}

// The truck, or a level that opens, makes way for one that he would rather play.
void IMapControl::chooseInstead(const stage::Event& event) const {
    const stage::Clip* const stop = context_.levelDots->findClosestStop(event.position);
    const bool isOpen = stop && context_.mapLocations->statusOf(stop->name) == Locations::STATUS_UNLOCKED;
    if (isOpen && context_.metaData->find<content::LevelsVO>(stop->name)) context_.mapView->sendTruckInstead(stop->name);
}

bool IMapControl::tapStop(stage::Point place) const {
    const stage::Clip* const stop = context_.levelDots->findClosestStop(place);
    return stop && tap(stop->name);
}

bool IMapControl::tap(std::string_view name) const {
    if (context_.metaData->find<content::LevelsVO>(name)) {
        if (const auto* const hidden = hiddenGateBefore(name))
            context_.mapView->moveTruckToTollGate(*hidden);
        else if (context_.mapLocations->isLockedLevel(name))
            explain(name);
        else {
            if (context_.mapLocations->statusOf(name) == Locations::STATUS_JUST_UNLOCKED) context_.mapLocations->openUnseen();
            context_.mapEvents->iconClicked(name);
        }
        return true;
    }
    const content::GateVO* gate = context_.metaData->find<content::StarGatesVO>(name);
    if (!gate) gate = context_.metaData->find<content::StaffGatesVO>(name);
    if (!gate) return false;
    const Locations::Status status = context_.mapLocations->statusOf(name);
    if (status == Locations::STATUS_JUST_UNLOCKED) context_.mapView->moveTruckToTollGate(*gate);
    if (status == Locations::STATUS_LOCKED) explain(name);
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
