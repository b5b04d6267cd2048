/*
 * Stores taps that came while layers lay above their target, and plays them to the stage later, in
 * the order they were added. An entry holds a weak pointer to what lay behind the layers, found by
 * a hit test with these hidden. `makeUp` compares that with what a hit test finds now, then sends
 * press, move and release. As this overwrites the pointer of the stage, the real finger is put
 * back afterwards. `keepFinger` deals with a finger that is still down, and may turn it into one
 * more entry.
 */
#include "screens/missed_taps.h"

#include <algorithm>
#include <utility>

#include "base/log.h"
#include "game/corvane_context.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/kitchen_input.h"
#include "platform/fingers.h"
#include "screens/view_master.h"
#include "shell/inative_shell.h"

namespace screens {
namespace {

// Where only the place counts, things may come and go meanwhile.
std::shared_ptr<stage::DisplayObject> whoHears(const std::shared_ptr<stage::DisplayObject>& met) {
    // The nearest container upwards that `knowsPlaces` stands for whatever was hit in it, so the
    // comparison still holds when the child itself has been replaced.
    for (stage::DisplayObject* each = met.get(); each; each = each->parent())
        if (const auto* const container = dynamic_cast<const stage::Container*>(each); container && container->knowsPlaces)
            return each->shared();
    return met;
}

}  // namespace

MissedTaps::MissedTaps(game::CorvaneContext& context) : context_(context), stage_(*context.stage) {}

std::shared_ptr<stage::DisplayObject> MissedTaps::meantBehind(const Layers& above, stage::Point place) const {
    std::vector<bool> visible;
    // The former visibility is kept per layer, so one that was hidden already stays hidden. Layers
    // must not be null, nor listed twice: the second entry would record false and be restored
    // last.
    for (const auto& layer : above) visible.push_back(std::exchange(layer->visible, false));
    const auto meant = whoHears(stage_.meantAt(place));
    for (std::size_t i = 0; i < above.size(); ++i) above[i]->visible = visible[i];
    return meant;
}

void MissedTaps::add(const stage::Tap& tap, const Layers& above) {
    if (taps_.empty() || !taps_.back().tap.isRepeatedBy(tap)) addStroke(tap, tap.place, above);
}

void MissedTaps::addStroke(const stage::Tap& from, stage::Point to, const Layers& above) {
    // The target is taken where the finger went down, also for a stroke that ends elsewhere.
    taps_.push_back({from, to, meantBehind(above, from.place), stage_.isAlongPress()});
}

std::vector<stage::Point> MissedTaps::places() const {
    std::vector<stage::Point> places;
    for (const Missed& missed : taps_) places.push_back(missed.tap.place);
    return places;
}

bool MissedTaps::meanOnly(const Layers& parts) const {
    // With no taps stored this is true. A tap whose target has been destroyed makes it false, and
    // null parts are skipped.
    return std::ranges::all_of(taps_, [&](const Missed& missed) {
        const auto meant = missed.meant.lock();
        return meant && std::ranges::any_of(parts, [&](const auto& part) { return part && part->contains(*meant); });
    });
}

// Buttons make room for others that have come.
std::optional<stage::Point> MissedTaps::whereIsNow(const Missed& missed) const {
    const auto meant = missed.meant.lock();
    // Two nulls are equal here: a tap that has no target any more keeps its place as long as the
    // hit test finds nothing there either.
    if (meantBehind({}, missed.tap.place) == meant) return missed.tap.place;
    const auto button = std::dynamic_pointer_cast<stage::Container>(meant);
    if (!button || !button->buttonMode || !button->stage()) return {};
    const stage::Rect area = button->bounds(stage_);
    // A button that has moved is tried at its centre: from x 100 with width 60 that is 130. If
    // something else is hit there, the tap has no place.
    const stage::Point middle{area.x + area.width / 2, area.y + area.height / 2};
    return meantBehind({}, middle) == meant ? std::optional(middle) : std::nullopt;
}

void MissedTaps::makeUp(const std::function<bool()>& mayGoOn, std::int64_t openSince) {
    // Read before the loop, because the taps played in it change the pointer state.
    const bool isDown = stage_.pointerDown(), isLate = stage_.isLatePress();
    const stage::Point place = stage_.pressedAt(), finger = stage_.pointer();
    const ViewMaster& views = *context_.viewMaster;
    const std::string popup = views.popupShowing() ? views.getCurrentPopupName() : "";
    bool hasTapped = false;
    while (!taps_.empty() && mayGoOn()) {
        // Copied and taken out before it is played, since handlers may change the list meanwhile.
        // A tap that finds no place is thus dropped for good.
        const Missed missed = taps_.front();
        taps_.erase(taps_.begin());
        // Who turns to another page of a popup may know already what lies there.
        const bool isOnNextPage = hasTapped && !popup.empty() && views.getCurrentPopupName() == popup;
        const std::optional<stage::Point> moved = isOnNextPage ? missed.tap.place : whereIsNow(missed);
        if (!moved) continue;
        if (context_.nativeShell->game.isLevelPlaying())  // there was more time between them
            context_.kitchenController->kitchen()->userControl->forgetLastTap();
        base::guard("MissedTaps", [&] {
            // With `openSince` 5000 a tap at 4900 is pressed late and one at 5100 normally. The
            // default is the largest value, which makes practically all of them late.
            missed.tap.time < openSince || missed.isAlong ? stage_.pressLate(*moved) : stage_.pointerPressed(*moved);
            const bool isStroke = missed.to != missed.tap.place;
            if (isStroke) stage_.pointerMoved(missed.to);
            stage_.pointerReleased(isStroke ? missed.to : *moved);
        });
        hasTapped = true;
    }
    if (!hasTapped) return;
    if (isDown) {  // the player has gone on: this finger still has to be lifted
        isLate ? stage_.pressLate(place) : stage_.pointerPressed(place);
        stage_.pointerMoved(finger);
    } else if (!stage_.fingers) {
        stage_.pointerMoved(finger);
    }
}

// It may yet be a swipe. But the chef goes first to what was tapped first.
void MissedTaps::keepFinger(std::int64_t now, bool isLate) {
    if (!stage_.pointerDown()) return;
    const stage::Point place = stage_.pressedAt(), finger = stage_.pointer();
    if (!taps_.empty() && context_.nativeShell->game.isLevelPlaying() && stage::Tap::areNear(place, finger)) {
        // No layers are given, so the target is what lies there now. The press then ends at
        // `platform::nowhere`, not at its own place, as the stored tap will stand for it.
        add({now, place}, {});
        stage_.pointerReleased(platform::nowhere);
    } else {
        // The press is repeated where it began and then moved to the finger, so that the way
        // between them still counts as a movement.
        isLate || stage_.isAlongPress() ? stage_.pressLate(place) : stage_.pointerPressed(place);
        stage_.pointerMoved(finger);
    }
}

}  // namespace screens
