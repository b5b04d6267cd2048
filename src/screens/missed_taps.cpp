#include "screens/missed_taps.h"

#include <utility>

namespace screens {
namespace {

// Where only the place counts, things may come and go meanwhile.
std::shared_ptr<stage::DisplayObject> whoHears(const std::shared_ptr<stage::DisplayObject>& met) {
    for (stage::DisplayObject* each = met.get(); each; each = each->parent())
        if (const auto* const container = dynamic_cast<const stage::Container*>(each); container && container->knowsPlaces)
            return each->shared();
    return met;
}

}  // namespace

std::shared_ptr<stage::DisplayObject> MissedTaps::meantBehind(const Layers& above, stage::Point place) const {
    std::vector<bool> visible;
    for (const auto& layer : above) visible.push_back(std::exchange(layer->visible, false));
    const auto meant = whoHears(stage_.meantAt(place));
    for (std::size_t i = 0; i < above.size(); ++i) above[i]->visible = visible[i];
    return meant;
}

void MissedTaps::add(const stage::Tap& tap, const Layers& above) {
    if (taps_.empty() || !taps_.back().tap.isRepeatedBy(tap)) taps_.push_back({tap, meantBehind(above, tap.place)});
}

void MissedTaps::makeUp(const std::function<void()>& beforeEach) {
    const bool isDown = stage_.pointerDown();
    const stage::Point place = stage_.pressedAt(), finger = stage_.pointer();
    const auto taps = std::exchange(taps_, {});
    for (const Missed& missed : taps) {
        if (meantBehind({}, missed.tap.place) != missed.meant.lock()) continue;
        beforeEach();
        stage_.tap(missed.tap.place);
    }
    if (isDown && !taps.empty()) press(place, finger);  // the player has gone on: this finger still has to be lifted
}

void MissedTaps::pressAgain() const {
    if (stage_.pointerDown()) press(stage_.pressedAt(), stage_.pointer());
}

void MissedTaps::press(stage::Point place, stage::Point finger) const {
    stage_.pointerPressed(place);
    stage_.pointerMoved(finger);
}

}  // namespace screens
