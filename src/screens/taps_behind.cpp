#include "screens/taps_behind.h"

#include <utility>

#include "clips/control_harness.h"
#include "frame/clock.h"
#include "game/corvane_context.h"
#include "screens/view_master.h"

namespace screens {

TapsBehind::TapsBehind(game::CorvaneContext& context, const base::Object& popup) : Part(popup), context_(context), taps_(*context.stage) {}

void TapsBehind::listen(clips::ControlHarness& popup) {
    taps_.clear();
    press_.reset();
    layers_ = {popup.topLayer, context_.viewMaster->scrimOf(popup)};
    // Whoever taps it again, since nothing seems to happen, doesn't mean what lies there.
    const stage::Point finger = context_.stage->pointer();
    const auto button = context_.stage->meantAt(finger);
    closedBy_ = button->buttonMode ? button->bounds(*context_.stage) : stage::Rect{finger.x, finger.y, 0, 0};
    context_.dispatcher->addKeyListener("popup_closed", base::on<&TapsBehind::popupClosed>(this));
    popup.addEventListener(stage::events::mouseDown, base::on<&TapsBehind::pressed>(this), popup.topLayer.get());
    popup.addEventListener(stage::events::mouseUp, base::on<&TapsBehind::released>(this), popup.topLayer.get());
}

MissedTaps::Layers TapsBehind::layers() const {
    MissedTaps::Layers layers;
    for (const auto& layer : layers_)
        if (const auto present = layer.lock()) layers.push_back(present);
    return layers;
}

void TapsBehind::pressed(stage::Event& event) {
    constexpr double reach = 2 * stage::fingerReach;
    const stage::Rect around{closedBy_.x - reach, closedBy_.y - reach, closedBy_.width + 2 * reach, closedBy_.height + 2 * reach};
    const bool isMeant = !around.contains(event.position) && !context_.viewMaster->costs(*taps_.meantBehind(layers(), event.position));
    press_ = isMeant ? std::optional(event.position) : std::nullopt;
}

void TapsBehind::released(stage::Event& event) {
    const auto press = std::exchange(press_, {});
    if (press && stage::Tap::areNear(*press, event.position)) taps_.add({context_.platform->time->sinceStart(), *press}, layers());
}

// Whoever waits for its end comes first: a level may begin now.
void TapsBehind::popupClosed() {
    if (const auto popup = layers_.front().lock(); popup && popup->stage()) return;  // it was another one
    context_.dispatcher->removeKeyListener("popup_closed", base::on<&TapsBehind::popupClosed>(this));
    if (std::exchange(press_, {})) taps_.pressAgain();
    context_.clock->schedule(base::on<&TapsBehind::makeUp>(this), 0);
}

}  // namespace screens
