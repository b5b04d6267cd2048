#include "screens/taps_behind.h"

#include <utility>

#include "base/log.h"
#include "clips/control_harness.h"
#include "frame/clock.h"
#include "game/corvane_context.h"
#include "platform/fingers.h"
#include "screens/view_master.h"

namespace screens {

TapsBehind::TapsBehind(game::CorvaneContext& context, const base::Object& popup) : Part(popup), context_(context), taps_(*context.stage) {}

stage::Tap TapsBehind::tapAt(stage::Point place) const { return {context_.platform->time->sinceStart(), place}; }

void TapsBehind::listen(clips::ControlHarness& popup, bool isAnswer) {
    const stage::Stage& stage = *context_.stage;
    taps_.clear();
    press_.reset();
    layers_ = {popup.topLayer, context_.viewMaster->scrimOf(popup)};
    answer_ = tapAt(stage.pointer());
    const auto met = context_.stage->meantAt(answer_.place);
    button_ = isAnswer && met->buttonMode ? met->bounds(stage) : stage::Rect{0, 0, stage.stageWidth(), stage.stageHeight()};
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

// With the other thumb, say, or since nothing seems to happen. One that goes by itself was still to be closed.
bool TapsBehind::repeatsAnswer(stage::Point place) const {
    constexpr double reach = stage::fingerReach;
    const stage::Rect button{button_.x - reach, button_.y - reach, button_.width + 2 * reach, button_.height + 2 * reach};
    const bool isSeen = tapAt(place).time - answer_.time >= stage::doubleTap;
    return stage::Tap::areNear(answer_.place, place, 2 * reach) || (!isSeen && button.contains(place));
}

void TapsBehind::pressed(stage::Event& event) {
    press_.reset();
    if (!repeatsAnswer(event.position)) press_ = tapAt(event.position);
}

void TapsBehind::released(stage::Event& event) {
    const auto press = std::exchange(press_, {});
    if (press && stage::Tap::areNear(press->place, event.position)) taps_.add(*press, layers());
}

// Whoever waits for its end comes first: a level may begin now.
void TapsBehind::popupClosed() {
    if (const auto popup = layers_.front().lock(); popup && popup->stage()) return;  // it was another one
    context_.dispatcher->removeKeyListener("popup_closed", base::on<&TapsBehind::popupClosed>(this));
    const auto press = std::exchange(press_, {});
    if (press && tapAt({}).time - press->time < stage::doubleTap) {  // else the finger rests
        taps_.add(*press, layers());
        context_.stage->pointerReleased(platform::nowhere);  // whenever it is lifted
    }
    context_.clock->schedule(base::on<&TapsBehind::makeUp>(this), 0);
}

void TapsBehind::makeUp() {
    const ViewMaster& views = *context_.viewMaster;
    if (views.isViewShowing("mapView", true) && !views.game.mapWaitsForPlayer()) return taps_.clear();
    context_.viewMaster->repeatsTaps = true;
    base::guard("TapsBehind", [this] { taps_.makeUp(); });
    context_.viewMaster->repeatsTaps = false;
}

}  // namespace screens
