#include "platform/fingers.h"

#include <algorithm>

#include "stage/tap.h"

namespace platform {

using stage::Stage;

Fingers::Finger* Fingers::find(std::int64_t finger) {
    const auto found = std::ranges::find_if(fingers_, [finger](const Finger& each) { return each.id == finger && !each.isUp; });
    return found == fingers_.end() ? nullptr : &*found;
}

void Fingers::down(std::int64_t finger, stage::Point place) {
    if (find(finger)) letGo();  // nobody has told of its end
    fingers_.push_back({finger, place, place, time_.sinceStart()});
    giveTurns();
}

void Fingers::moved(std::int64_t finger, stage::Point place) {
    Finger* const moving = find(finger);
    if (!moving) {
        if (finger == mouse && fingers_.empty()) point_(&Stage::pointerMoved, place);
        return goOn(finger, place);
    }
    moving->place = place;
    if (!stage::Tap::areNear(moving->from, place, moving->strokes ? stage::Tap::near : stage::Tap::slip)) {
        moving->strokes = moving->hasStroked = true;
        moving->rests = false;
        moving->since = time_.sinceStart();
        if (moving->points) moving->from = place;
    }
    if (moving->points) point_(&Stage::pointerMoved, place);
}

void Fingers::goOn(std::int64_t finger, stage::Point place) {
    const auto paused = paused_.find(finger);
    if (paused == paused_.end() || stage::Tap::areNear(paused->second, place)) return;
    const stage::Point from = paused->second;
    paused_.erase(paused);
    if (std::any_of(fingers_.begin(), fingers_.end(), std::mem_fn(&Finger::strokes))) return;
    fingers_.push_back({finger, from, place, time_.sinceStart()});
    fingers_.back().strokes = fingers_.back().onlyStrokes = fingers_.back().hasStroked = true;
    giveTurns();
}

void Fingers::up(std::int64_t finger, stage::Point place) {
    paused_.erase(finger);
    Finger* const lifted = find(finger);
    if (!lifted) return;
    lifted->place = place;
    lifted->isUp = true;
    giveTurns();
}

// Only now it is known who has stayed in one place: after a long frame they may all have gone up.
void Fingers::timePasses() {
    const std::int64_t now = time_.sinceStart();
    for (Finger& each : fingers_) {
        each.rests = !each.isUp && now - each.since >= restsAfter;
        if (each.rests) each.strokes = false;
    }
    giveTurns();
}

void Fingers::letGo() {
    const bool pointed = !fingers_.empty() && fingers_.front().points;
    fingers_.clear();
    paused_.clear();
    if (pointed) point_(&Stage::pointerReleased, nowhere);
}

void Fingers::begin(Finger& finger) const {
    finger.points = true;
    point_(&Stage::pointerMoved, finger.from);
    point_(&Stage::pointerPressed, finger.from);
    if (!finger.strokes) return;
    finger.from = finger.place;
    point_(&Stage::pointerMoved, finger.place);
}

void Fingers::giveTurns() {
    while (!fingers_.empty()) {
        const auto first = fingers_.begin(), others = first + 1;
        if (first->strokes) {  // whatever moves or rests beside it means nothing, and two fingers that pinch turn no page
            first->onlyStrokes |= std::any_of(others, fingers_.end(), std::mem_fn(&Finger::strokes));
            const auto isIdle = [this](const Finger& each) { return each.strokes || each.rests || isDeaf_(each.from); };
            fingers_.erase(std::remove_if(others, fingers_.end(), isIdle), fingers_.end());
        }
        if (!first->points) begin(*first);
        const bool givesWay =
            first->rests && std::any_of(others, fingers_.end(), [&](const Finger& other) {
                return other.isUp || other.strokes || other.since - first->since >= restsAfter;  // the last has found it resting
            });
        if (first->isUp || givesWay) {
            const stage::Point end = first->isUp && !first->onlyStrokes ? first->place : nowhere;
            if (!first->isUp && first->hasStroked) paused_[first->id] = first->place;
            fingers_.erase(first);
            point_(&Stage::pointerReleased, end);
            continue;
        }
        const auto tap = first->strokes ? std::ranges::find_if(fingers_, &Finger::isUp) : fingers_.end();
        if (tap == fingers_.end()) return;  // it may be a tap itself yet
        first->points = false;
        first->onlyStrokes = true;
        first->from = first->place;
        std::rotate(first, tap, tap + 1);
        point_(&Stage::pointerReleased, nowhere);
    }
}

}  // namespace platform
