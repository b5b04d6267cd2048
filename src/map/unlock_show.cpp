#include "map/unlock_show.h"

#include <cstdint>

#include "assets/simple_assets.h"
#include "clips/recyclable.h"
#include "game/corvane_context.h"
#include "guide/tutorial_controller.h"
#include "map/locations.h"
#include "map/map_level_dots.h"
#include "map/map_panels.h"
#include "map/map_view.h"
#include "reel/anim_control.h"
#include "reel/animate.h"
#include "reel/motion.h"
#include "reel/tweens.h"

namespace map {
namespace {

constexpr std::int64_t toSettle = 1000, toEnjoy = 1200;

}  // namespace

void UnlockShow::begin(std::string_view level) {
    level_ = level;
    context_.mapView->keepBusy(toSettle, base::on<&UnlockShow::openGate>(this), true);
}

bool UnlockShow::openGate() {
    if (!context_.mapView->stopsAt(level_)) return true;
    context_.mapView->keepBusy(context_.levelDots->openGateBefore(level_), base::on<&UnlockShow::openLevel>(this), true);
    return false;
}

bool UnlockShow::openLevel() {
    context_.mapLocations->checkUnlockLevel(level_);
    if (const stage::Clip* const dot = context_.levelDots->unlockDot(level_)) burst(*dot);
    context_.mapView->keepBusy(toEnjoy, base::on<&UnlockShow::leave>(this), true);
    return false;
}

bool UnlockShow::leave() const {
    context_.mapView->rest();
    if (!context_.tutorials->isShowing()) context_.mapView->moveTruck(level_, true);
    return false;
}

// A light, and stars in all directions.
void UnlockShow::burst(const stage::DisplayObject& dot) const {
    stage::Container& page = *context_.mapPanels->page();
    const stage::Point middle = page.toLocal(dot.toGlobal({}));
    const auto add = [&](const char* image) {
        const auto picture = clips::RecyclableBitmap::makeScaled(context_, image, &page);
        picture->x = middle.x - picture->width() / 2;
        picture->y = middle.y - picture->height() / 2;
        return context_.animControl->attachAnimList(picture.get(), picture);
    };
    constexpr int frames = 22, stars = 10;
    constexpr std::int64_t time = 1000;
    reel::Animate::make(*add("anim_level_dot_unlocked0"), reel::makeSeq(*context_.assetHash, "anim_level_dot_unlocked", 0, frames - 1),
                        {.dur = time, .killDob = true});
    for (int i = 0; i < stars; ++i) {
        const auto star = add("img_star");
        reel::Move::make(*star, 260, context_.platform->random->randomValue(0, 359), {.dur = time});
        reel::Fade::make(*star, 1, 0, {.dur = time, .easing = reel::EASE_IN, .killDob = true});
    }
}

}  // namespace map
