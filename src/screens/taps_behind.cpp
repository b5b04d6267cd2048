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
    answer_ = {time(), context_.stage->pointer()};
    const auto met = context_.stage->meantAt(answer_.place);
    button_ = met->buttonMode ? met->bounds(*context_.stage) : stage::Rect();
    context_.dispatcher->addKeyListener("popup_closed", base::on<&TapsBehind::popupClosed>(this));
    popup.addEventListener(stage::events::mouseDown, base::on<&TapsBehind::pressed>(this), popup.topLayer.get());
    popup.addEventListener(stage::events::mouseUp, base::on<&TapsBehind::released>(this), popup.topLayer.get());
}

std::int64_t TapsBehind::time() const { return context_.platform->time->sinceStart(); }

MissedTaps::Layers TapsBehind::layers() const {
    MissedTaps::Layers layers;
    for (const auto& layer : layers_)
        if (const auto present = layer.lock()) layers.push_back(present);
    return layers;
}

// With the other thumb, say, or since nothing seems to happen.
bool TapsBehind::repeatsAnswer(stage::Point place) const {
    constexpr double reach = stage::fingerReach;
    const stage::Rect button{button_.x - reach, button_.y - reach, button_.width + 2 * reach, button_.height + 2 * reach};
    const bool isSeen = time() - answer_.time >= stage::doubleTap;
    return stage::Tap::areNear(answer_.place, place, 2 * reach) || (!isSeen && !button_.empty() && button.contains(place));
}

void TapsBehind::pressed(stage::Event& event) {
    const bool isMeant = !repeatsAnswer(event.position) && !context_.viewMaster->costs(*taps_.meantBehind(layers(), event.position));
    press_ = isMeant ? std::optional(event.position) : std::nullopt;
}

void TapsBehind::released(stage::Event& event) {
    const auto press = std::exchange(press_, {});
    if (press && stage::Tap::areNear(*press, event.position)) taps_.add({time(), *press}, layers());
}

// Whoever waits for its end comes first: a level may begin now.
void TapsBehind::popupClosed() {
    if (const auto popup = layers_.front().lock(); popup && popup->stage()) return;  // it was another one
    context_.dispatcher->removeKeyListener("popup_closed", base::on<&TapsBehind::popupClosed>(this));
    if (std::exchange(press_, {})) taps_.pressAgain();
    context_.clock->schedule(base::on<&TapsBehind::makeUp>(this), 0);
}

}  // namespace screens
