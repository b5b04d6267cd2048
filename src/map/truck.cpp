#include "map/truck.h"

#include <cmath>
#include <utility>

#include "assets/simple_assets.h"
#include "clips/recyclable.h"
#include "content/meta_data.h"
#include "content/rows/art_rows.h"
#include "content/rows/level_rows.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "map/map_level_dots.h"
#include "map/map_panels.h"
#include "reel/anim_control.h"
#include "reel/path.h"
#include "reel/task_anim.h"

namespace map {
namespace {

// From the middle of what it stands at, in units of the art. Gates at the edge of a panel have a place for it beside the road.
constexpr stage::Point onDot{0, 21}, beforeGate{-92, -38}, besideGate{-50, 117};
constexpr double edge = 120;

}  // namespace

std::optional<stage::Point> Truck::placeAt(std::string_view uid) const {
    const stage::Clip* const object = context_.levelDots->getLevelDot(uid);
    if (!object) return {};
    const bool level = context_.metaData->find<content::LevelsVO>(uid);
    return context_.mapPanels->page()->toLocal(object->toGlobal(level ? onDot : object->x < edge ? besideGate : beforeGate));
}

void Truck::park() {
    if (drives()) return;
    const auto place = placeAt(at);
    if (!place) {
        if (!context_.mapPanels->isPanning()) remove();  // else it leaves with its panel
        return;
    }
    if (!truck_) {
        const char* const image = "img_truck_icon";
        const stage::Point anchor = context_.metaData->get<content::AssetsVO>(image).anchor;
        truck_ = clips::RecyclableSprite::makeScaled(context_, nullptr, "truck");
        truck_->mouseEnabled = false;  // what lies below takes the taps
        const auto picture = clips::RecyclableBitmap::make(image, truck_.get(), context_.assetHash);
        picture->x = -anchor.x;
        picture->y = -anchor.y;
    }
    stop();
    truck_->x = place->x;
    truck_->y = place->y;
    context_.mapPanels->page()->addChild(truck_);
}

void Truck::stop() {
    arrived_.clear();
    if (const auto drive = std::exchange(drive_, nullptr)) drive->destroy(this);
}

void Truck::remove() {
    stop();
    if (const auto truck = std::exchange(truck_, nullptr)) truck->removeFromParent();
}

bool Truck::drive(std::string_view uid, base::Callback<void()> arrived) {
    const auto place = placeAt(uid);
    if (!place) return false;
    const bool isHere = truck_ && truck_->parent() == context_.mapPanels->page().get();
    const bool goesThere = std::exchange(at, std::string(uid)) == uid && isHere;
    if (goesThere && !drive_) return arrived(), true;
    if (!goesThere) setOff(*place, isHere);
    arrived_ = std::move(arrived);
    return true;
}

void Truck::setOff(stage::Point place, bool isHere) {
    stop();
    if (!isHere) {
        park();
        truck_->x = -truck_->width();  // it comes in from the left
    }
    drive_ = context_.animControl->attachAnimList(this, truck_);
    truck_->scaleX = std::copysign(truck_->scaleX, place.x - truck_->x);
    context_.audio->play("snd_airship_levels");
    const auto time = static_cast<std::int64_t>(context_.metaData->getConstantsNumber("c_truck_dur", 500));
    reel::Path::make(*drive_, place, {.dur = time, .easing = reel::EASE_BOTH, .block = true});
    constexpr std::int64_t rest = 500;
    reel::TaskAnim::make(*drive_, {.wait = rest})->addTask(base::on<&Truck::arrive>(this));
}

void Truck::arrive() {
    drive_ = nullptr;
    arrived_();
}

}  // namespace map
