#include "screens/missed_taps.h"

#include <utility>

#include "base/log.h"
#include "game/corvane_context.h"
#include "screens/view_master.h"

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

MissedTaps::MissedTaps(game::CorvaneContext& context) : context_(context), stage_(*context.stage) {}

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

void MissedTaps::makeUp(const std::function<bool()>& mayGoOn) {
    const bool isDown = stage_.pointerDown();
    const stage::Point place = stage_.pressedAt(), finger = stage_.pointer();
    bool hasTapped = false;
    while (!taps_.empty() && mayGoOn()) {
        const Missed missed = taps_.front();
        taps_.erase(taps_.begin());
        if (meantBehind({}, missed.tap.place) != missed.meant.lock()) continue;
        context_.viewMaster->repeatsTaps = true;
        base::guard("MissedTaps", [&] { stage_.tap(missed.tap.place); });
        context_.viewMaster->repeatsTaps = false;
        hasTapped = true;
    }
    if (!hasTapped) return;
    if (isDown)
        press(place, finger);  // the player has gone on: this finger still has to be lifted
    else if (!stage_.fingers)
        stage_.pointerMoved(finger);
}

void MissedTaps::pressAgain() const {
    if (stage_.pointerDown()) press(stage_.pressedAt(), stage_.pointer());
}

void MissedTaps::press(stage::Point place, stage::Point finger) const {
    stage_.pointerPressed(place);
    stage_.pointerMoved(finger);
}

}  // namespace screens
