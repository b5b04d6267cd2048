#include "screens/taps_behind.h"

#include <utility>

#include "clips/control_harness.h"
#include "frame/clock.h"
#include "game/corvane_context.h"
#include "platform/fingers.h"
#include "screens/view_master.h"

namespace screens {

TapsBehind::TapsBehind(game::CorvaneContext& context, const base::Object& popup) : Part(popup), context_(context), taps_(context) {}

std::int64_t TapsBehind::time() const { return context_.platform->time->sinceStart(); }

void TapsBehind::listen(clips::ControlHarness& popup, bool isAnswer) {
    taps_.clear();
    press_.reset();
    popup_ = popup.topLayer;
    context_.viewMaster->leaves(popup);
    goesByItself_ = !isAnswer;
    isAnswer_ = isAnswer || context_.stage->pointerDown();
    answer_ = {time(), isAnswer_ ? context_.stage->pointer() : platform::nowhere};
    const auto pressed = std::dynamic_pointer_cast<stage::Container>(context_.stage->pressedOn());
    button_ = isAnswer_ && pressed && pressed->buttonMode ? pressed->bounds(*context_.stage) : stage::Rect();
    isFirst_ = true;
    context_.dispatcher->addKeyListener("popup_closed", base::on<&TapsBehind::popupClosed>(this));
    popup.addEventListener(stage::events::mouseDown, base::on<&TapsBehind::pressed>(this), popup.topLayer.get());
    popup.addEventListener(stage::events::mouseUp, base::on<&TapsBehind::released>(this), popup.topLayer.get());
}

// Many people tap again, since nothing seems to happen, or use both thumbs.
bool TapsBehind::repeatsAnswer(stage::Point place) const {
    const bool isSoon = time() - answer_.time < stage::doubleTap;
    if (stage::Tap::areNear(answer_.place, place)) return isSoon || !goesByItself_;
    return (isFirst_ && context_.stage->isAlongPress()) || (isSoon && button_.contains(place));
}

void TapsBehind::pressed(stage::Event& event) {
    press_.reset();
    const bool isSoon = time() - answer_.time < stage::doubleTap;
    if (!std::exchange(isAnswer_, true) && isSoon) {  // it goes by itself, and he meant to close it
        answer_ = {time(), event.position};
        return;
    }
    if (!repeatsAnswer(event.position)) press_ = event.position;
    isFirst_ = false;
}

void TapsBehind::released(stage::Event& event) {
    const auto press = std::exchange(press_, {});
    if (!press) return;
    const auto above = context_.viewMaster->layersThatLeave();
    if (stage::Tap::areNear(*press, event.position))
        taps_.add({time(), *press}, above);
    else if (context_.viewMaster->isViewShowing("mapView"))
        taps_.addStroke({time(), *press}, event.position, above);
}

// Whoever waits for its end comes first: a level may begin now.
void TapsBehind::popupClosed() {
    if (const auto popup = popup_.lock(); popup && popup->stage()) return;  // it was another one
    context_.dispatcher->removeKeyListener("popup_closed", base::on<&TapsBehind::popupClosed>(this));
    if (std::exchange(press_, {}))
        taps_.keepFinger(time());
    else if (const auto pressed = context_.stage->pressedOn(); context_.stage->pointerDown() && !(pressed && pressed->stage()))
        context_.stage->pointerReleased(platform::nowhere);  // it was for the popup
    closedAt_ = time();
    if (!taps_.empty()) context_.clock->schedule(base::on<&TapsBehind::makeUp>(this), 0);
}

void TapsBehind::makeUp() {
    constexpr std::int64_t soon = 1000, untilNextLook = 50;
    const ViewMaster& views = *context_.viewMaster;
    const bool areForBars = taps_.meanOnly({views.topHud, views.bottomHud});
    const bool isFree = !views.isViewShowing("mapView", true) || (areForBars ? views.game.mapRests() : views.game.mapWaitsForPlayer());
    if (isFree && views.layersThatLeave().empty())
        taps_.makeUp();
    else if (time() - closedAt_ < soon)
        context_.clock->schedule(base::on<&TapsBehind::makeUp>(this), untilNextLook);
    else
        taps_.clear();
}

}  // namespace screens
