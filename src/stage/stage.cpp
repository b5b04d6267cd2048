#include "stage/stage.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/has.h"
#include "stage/clip.h"
#include "stage/tap.h"

namespace stage {
namespace {

std::vector<std::shared_ptr<DisplayObject>> withContainers(DisplayObject* object) {
    std::vector<std::shared_ptr<DisplayObject>> result;
    for (; object; object = object->parent()) result.push_back(object->shared());
    return result;
}

bool has(const std::vector<std::shared_ptr<DisplayObject>>& objects, const std::shared_ptr<DisplayObject>& object) {
    return base::has(objects, object);
}

// The object itself, or the nearest one around it. Null when there is none.
template <class Is>
const Container* findOutwards(const DisplayObject& from, Is is) {
    const auto* each = dynamic_cast<const Container*>(&from);
    if (!each) each = from.parent();
    while (each && !is(*each)) each = each->parent();
    return each;
}

const Container* goesByPlace(const DisplayObject& object) {
    return findOutwards(object, [](const Container& each) { return each.knowsPlaces; });
}

// Where only places count, things may come and go.
std::shared_ptr<DisplayObject> whoTakes(const std::shared_ptr<DisplayObject>& met) {
    const Container* const places = goesByPlace(*met);
    std::shared_ptr<DisplayObject> each = met;
    while (places && each.get() != places) each = each->parent()->shared();
    return each;
}

// A finger that was led to what it had nearly met stays there until it strokes.
Point led(Point finger, Point pressedAt, Point aside) {
    const Point there{finger.x + aside.x, finger.y + aside.y};
    return Tap::areNear(there, pressedAt) ? there : finger;
}

}  // namespace

std::shared_ptr<Stage> Stage::make(double width, double height) {
    const std::shared_ptr<Stage> stage(new Stage);
    stage->stageWidth_ = width;
    stage->stageHeight_ = height;
    return stage;
}

std::shared_ptr<DisplayObject> Stage::objectAt(Point position) {
    if (!Rect{0, 0, stageWidth_, stageHeight_}.contains(position)) return nullptr;
    DisplayObject* target = touch(position, position).target;
    return target && target != this ? target->shared() : nullptr;
}

std::shared_ptr<DisplayObject> Stage::targetAt(Point position) {
    const std::shared_ptr<DisplayObject> object = objectAt(position);
    return object ? object : shared();
}

// It, or what it is a part of: a button, a field to type in, or whatever else hears clicks. What is as wide as the screen hears only of
// those that nobody else wants.
bool Stage::wantsTaps(const DisplayObject& object) const {
    for (const DisplayObject* each = &object; each != this; each = each->parent()) {
        const auto* const field = dynamic_cast<const TextField*>(each);
        if (each->buttonMode || (field && field->input)) return true;
        if (each->hasEventListener(events::click) && each->bounds(*this).width < stageWidth_) return true;
    }
    return false;
}

// A finger may come down on the boards around the stage.
std::shared_ptr<DisplayObject> Stage::metAt(Point position) {
    const Point edge{std::clamp(position.x, 0.0, stageWidth_ - 1), std::clamp(position.y, 0.0, stageHeight_ - 1)};
    return targetAt(fingers && Tap::areNear(position, edge, fingerReach) ? edge : position);
}

std::shared_ptr<DisplayObject> Stage::meantAt(Point position) {
    const std::shared_ptr<DisplayObject> met = metAt(position);
    if (!fingers || wantsTaps(*met) || goesByPlace(*met)) return met;
    // It can be dragged from here, and the scroll bar beside it goes the other way.
    const Container* const list = findOutwards(*met, [](const Container& each) { return each.scrollRect.has_value(); });
    std::vector<std::shared_ptr<DisplayObject>> others{nullptr, met};
    const auto near = findAround(position, [&](Point place) -> std::shared_ptr<DisplayObject> {
        const std::shared_ptr<DisplayObject> object = objectAt(place);
        if (has(others, object)) return nullptr;
        const auto* const button = dynamic_cast<const Container*>(object.get());
        const bool isInReach = !button || Tap::areNear(position, place, button->reach + 1);
        if (isInReach && wantsTaps(*object) && !goesByPlace(*object) && (!list || list->contains(*object))) return object;
        others.push_back(object);
        return nullptr;
    });
    return near ? near : met;
}

bool Stage::isDeafAt(Point position) {
    if (mouseChildren) return false;
    mouseChildren = true;
    const auto meant = std::dynamic_pointer_cast<Container>(meantAt(position));
    mouseChildren = false;
    return !meant || !meant->alwaysHears;
}

void Stage::sendPointer(DisplayObject& target, std::string_view type, int delta) {
    const bool bubbles = type != events::rollOver && type != events::rollOut;
    target.send({.type = std::string(type), .bubbles = bubbles, .position = pointer_, .buttonDown = pointerDown_, .delta = delta});
}

void Stage::hover(std::shared_ptr<DisplayObject> object) {
    const std::shared_ptr<DisplayObject> left = hovered_.lock();
    if (object == left) return;
    hovered_ = object;
    const auto before = withContainers(left.get()), after = withContainers(object.get());
    if (left) sendPointer(*left, events::mouseOut);
    for (const auto& one : before)
        if (!has(after, one)) sendPointer(*one, events::rollOut);
    if (object) sendPointer(*object, events::mouseOver);
    for (std::size_t i = after.size(); i-- > 0;)
        if (!has(before, after[i])) sendPointer(*after[i], events::rollOver);
}

void Stage::pointerMoved(Point finger) {
    const Point position = pointerDown_ ? led(finger, pressedAt_, aside_) : finger;
    pointer_ = position;
    const std::shared_ptr<DisplayObject> target = targetAt(position);
    handCursor_ = false;
    for (const DisplayObject* above = target.get(); above && !handCursor_; above = above->parent()) handCursor_ = above->buttonMode;
    if (!pointerDown_) hover(target);
    sendPointer(*target, events::mouseMove);
}

// A button is one place, however wide it is.
Stage::Press Stage::compare(const std::shared_ptr<DisplayObject>& thing, Point position) {
    const auto last = last_.thing.lock();
    const bool isNear = Tap::areNear(last_.place, position);
    if (isNear && now_ - last_.touched < doubleTap && whoTakes(meantAt(last_.place)) != last) return Press::tooSoon;
    return thing == last && (isNear || wantsTaps(*thing)) && now_ - last_.counted < doubleTap ? Press::same : Press::other;
}

void Stage::goOnFrom(const Stage& other) {
    last_ = other.last_;
    last_.touched = last_.counted = now_ - (other.now_ - other.last_.touched);
}

void Stage::pointerPressed(Point finger) {
    const Point position = aim ? aim(finger) : finger;
    aside_ = {position.x - finger.x, position.y - finger.y};
    pointer_ = pressedAt_ = position;
    hover(nullptr);
    std::shared_ptr<DisplayObject> target = meantAt(position), takes = whoTakes(target), met = metAt(position);
    DisplayObject* const isNew = takes->whatIsNew();
    if (isNew) isNew->send({.type = events::tooSoon, .bubbles = true});
    press_ = compare(takes, position);
    if (press_ == Press::other) last_ = {takes, position, now_};
    last_.touched = pressedThen_ = now_;
    const bool isMeant = press_ != Press::tooSoon && !isNew;
    if (!isMeant) target = met = takes = isNew && isNew->parent() ? isNew->parent()->shared() : shared();  // a list can still be dragged
    pointerDown_ = true;
    pressed_ = isMeant ? target : nullptr;
    pressedOn_ = met;
    takes_ = takes;
    setFocus(target);
    sendPointer(*target, events::mouseDown);
}

void Stage::pointerReleased(Point finger) {
    if (!pointerDown_) return;
    const Point position = led(finger, pressedAt_, aside_);
    pointer_ = position;
    pointerDown_ = false;
    last_.touched = now_;
    const std::shared_ptr<DisplayObject> takes = takes_.lock(), pressed = pressed_.lock(), met = targetAt(position);
    if (!takes || takes->stage() != this) return sendPointer(*this, events::mouseUp);  // nobody else hears it
    // Decided before anybody hears of it: whoever removes what was pressed doesn't click on what lies below.
    const bool isTap = mouseChildren && Tap::areNear(pressedAt_, position);
    const bool strokes = pressedOn() != pressed && !isTap;  // it began beside a button, and means none
    const bool stays = met == pressed || isTap || (fingers && pressed && meantAt(position) == pressed);
    const bool clicked = pressed && pressed->stage() == this && !strokes && stays;
    if (!isTap && !(clicked && wantsTaps(*pressed))) last_ = {};  // something was dragged
    const std::shared_ptr<DisplayObject> target = clicked ? pressed : pressed ? met : takes;
    sendPointer(*target, events::mouseUp);
    if (clicked && !repeatsTap()) sendPointer(*target, events::click);
}

void Stage::wheelTurned(Point position, int delta) {
    pointer_ = position;
    sendPointer(*targetAt(position), events::mouseWheel, delta);
}

void Stage::setFullScreen(bool fullScreen) {
    if (fullScreen == std::exchange(fullScreen_, fullScreen)) return;
    tell(events::fullScreen);
}

void Stage::setFocus(std::shared_ptr<DisplayObject> object) { focus_ = object; }

std::shared_ptr<DisplayObject> Stage::focus() const {
    std::shared_ptr<DisplayObject> object = focus_.lock();
    return object && object->stage() == this ? object : nullptr;
}

bool Stage::sendKey(std::string_view type, int keyCode, char32_t character, bool ctrl, bool shift, bool alt) {
    const std::shared_ptr<DisplayObject> focus = this->focus();
    DisplayObject& target = focus ? *focus : *this;
    return target.send(
        {.type = std::string(type), .bubbles = true, .keyCode = keyCode, .character = character, .ctrl = ctrl, .shift = shift, .alt = alt});
}

bool Stage::keyPressed(int keyCode, char32_t character, bool ctrl, bool shift, bool alt) {
    const bool goesOn = sendKey(events::keyDown, keyCode, character, ctrl, shift, alt);
    if (const auto field = std::dynamic_pointer_cast<TextField>(focus()); goesOn && field && field->input) field->pressKey(keyCode);
    return goesOn;
}

bool Stage::keyReleased(int keyCode, char32_t character, bool ctrl, bool shift, bool alt) {
    return sendKey(events::keyUp, keyCode, character, ctrl, shift, alt);
}

void Stage::textTyped(std::string_view text) {
    if (const auto field = std::dynamic_pointer_cast<TextField>(focus()); field && field->input) field->type(text);
}

void Stage::advance(double milliseconds) {
    now_ += std::llround(milliseconds);
    std::vector<std::shared_ptr<DisplayObject>> awake = std::move(awake_);
    gather(events::enterFrame, awake);
    for (const auto& object : awake)
        if (const auto clip = std::dynamic_pointer_cast<Clip>(object); clip && clip->stage() == this) clip->advance(milliseconds);
    for (const auto& object : awake)
        if (object->stage() == this) object->tell(events::enterFrame);
    awake.clear();
    awake_ = std::move(awake);
}

}  // namespace stage
