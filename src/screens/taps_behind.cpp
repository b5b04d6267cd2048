#include "screens/taps_behind.h"

#include <utility>

#include "clips/control_harness.h"
#include "frame/clock.h"
#include "game/corvane_context.h"
#include "screens/clip_event_handler.h"

namespace screens {

TapsBehind::TapsBehind(game::CorvaneContext& context, const base::Object& popup) : Part(popup), context_(context), taps_(context) {}

std::int64_t TapsBehind::time() const { return context_.platform->time->sinceStart(); }

void TapsBehind::listen(clips::ControlHarness& popup, bool isAnswer) {
    taps_.clear();
    press_.reset();
    layers_ = {popup.topLayer, context_.viewMaster->scrimOf(popup)};
    answer_ = {time(), context_.stage->pointer()};
    isAnswer_ = isAnswer;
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

// Many people tap again, since nothing seems to happen, or use both thumbs. One that goes by itself was still to be closed.
bool TapsBehind::repeatsAnswer(stage::Point place) const {
    constexpr std::int64_t together = 40;
    const std::int64_t since = time() - answer_.time;
    return stage::Tap::areNear(answer_.place, place, 2 * stage::fingerReach) || since < (isAnswer_ ? together : stage::doubleTap);
}

void TapsBehind::pressed(stage::Event& event) {
    press_.reset();
    if (!repeatsAnswer(event.position)) press_ = event.position;
}

void TapsBehind::released(stage::Event& event) {
    const auto press = std::exchange(press_, {});
    if (press && stage::Tap::areNear(*press, event.position)) taps_.add({time(), *press}, layers());
}

// On the map and in a kitchen, and what leads on in a popup.
bool TapsBehind::costsNothing(stage::Point place) const {
    const auto& popups = context_.viewMaster->popupInstances();
    return !context_.viewMaster->popupShowing() ||
           (!popups.empty() && popups.back()->control().nextButton == context_.stage->meantAt(place)->name);
}

// Whoever waits for its end comes first: a level may begin now.
void TapsBehind::popupClosed() {
    if (const auto popup = layers_.front().lock(); popup && popup->stage()) return;  // it was another one
    context_.dispatcher->removeKeyListener("popup_closed", base::on<&TapsBehind::popupClosed>(this));
    if (const auto press = std::exchange(press_, {}); press && costsNothing(*press)) taps_.pressAgain();  // it may yet be a swipe
    closedAt_ = time();
    if (!taps_.empty()) context_.clock->schedule(base::on<&TapsBehind::makeUp>(this), 0);
}

void TapsBehind::makeUp() {
    constexpr std::int64_t soon = 1000, untilNextLook = 50;
    const ViewMaster& views = *context_.viewMaster;
    if (!views.isViewShowing("mapView", true) || views.game.mapWaitsForPlayer())
        taps_.makeUp();
    else if (time() - closedAt_ < soon)
        context_.clock->schedule(base::on<&TapsBehind::makeUp>(this), untilNextLook);
    else
        taps_.clear();
}

}  // namespace screens
