#include "screens/popup_mouse_control.h"

#include <algorithm>
#include <utility>

#include "clips/control_harness.h"
#include "clips/find_child.h"
#include "clips/view_utils.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "screens/button_effects.h"
#include "screens/clip_event_handler.h"
#include "shell/inative_shell.h"

namespace screens {

using stage::DisplayObject;
using Self = PopupMouseControl;

namespace {

// The rows of a list reach beyond its window, where nobody sees them.
bool isHidden(const DisplayObject& object, stage::Point global) {
    for (const stage::Container* above = object.parent(); above; above = above->parent())
        if (!above->visible || (above->scrollRect && !above->scrollRect->contains(above->toLocal(global)))) return true;
    return false;
}

}  // namespace

void Self::reset(const std::shared_ptr<clips::ControlHarness>& harness, const std::shared_ptr<stage::Container>& skin) {
    for (const Part& part : parts_) showPlainly(part);
    parts_.clear();
    rows_.clear();
    waiting_.clear();
    down_.reset();
    harness_ = harness;
    skin_ = skin;
    if (!harness) return;
    last_ = {context_.platform->time->sinceStart(), context_.stage->pointer()};
    harness->addEventListener(stage::events::mouseUp, base::on<&Self::released>(this), context_.stage.get());
    harness->addEventListener(stage::events::enterFrame, base::on<&Self::fadePrices>(this), context_.stage.get());
    // The whole screen hears it, not only the popup: buttons often stand on its edge.
    if (context_.mobileVersion)
        harness->addEventListener(stage::events::click, base::on<&Self::tappedBeside>(this), harness->topLayer.get());
}

void Self::appears() { isDownBefore_ = context_.stage->pointerDown(); }

void Self::connectButtonWithMovieClip(stage::Clip& button, Tap tap, bool hover) {
    constexpr double ofPrices = 27;  // who taps what stands below a price wants to buy nothing
    button.mouseChildren = false;
    button.buttonMode = true;
    if (popup_.costs(button)) button.reach = ofPrices;
    connect({button.shared(), tap, true, Kind::button}, hover);
}

void Self::connectTab(stage::Clip& tab) {
    tab.mouseChildren = false;
    tab.buttonMode = tab.alwaysHears = true;
    connect({tab.shared(), Tap::name, true, Kind::tab}, false);
}

bool Self::isTab(const DisplayObject& object) const {
    const Part* const part = partOf(&object);
    return part && part->kind == Kind::tab;
}

void Self::connectItem(DisplayObject& object, bool taps) { connect({object.shared(), Tap::name, taps, Kind::item}, true); }

void Self::connect(const Part& part, bool hover) {
    if (!harness_ || partOf(part.object.get())) return;
    parts_.push_back(part);
    DisplayObject* const object = part.object.get();
    if (part.taps) harness_->addEventListener(stage::events::click, base::on<&Self::tapped>(this), object);
    if (part.kind == Kind::button) harness_->addEventListener(stage::events::mouseDown, base::on<&Self::pressed>(this), object);
    if (!hover) return;
    harness_->addEventListener(stage::events::rollOver, base::on<&Self::over>(this), object);
    harness_->addEventListener(stage::events::rollOut, base::on<&Self::out>(this), object);
}

void Self::disconnectItem(DisplayObject& object) {
    if (!partOf(&object)) return;
    harness_->removeEventListener(stage::events::click, base::on<&Self::tapped>(this), &object);
    harness_->removeEventListener(stage::events::mouseDown, base::on<&Self::pressed>(this), &object);
    harness_->removeEventListener(stage::events::rollOver, base::on<&Self::over>(this), &object);
    harness_->removeEventListener(stage::events::rollOut, base::on<&Self::out>(this), &object);
    showPlainly(*partOf(&object));
    std::erase_if(parts_, [&](const Part& part) { return part.object.get() == &object; });
}

// Nobody should think that he has paid, or tap in vain: a price that doesn't count yet is only about to come.
void Self::fadePrices() {
    for (const Part& part : parts_)
        if (popup_.mayCost(*part.object)) part.object->alpha = popup_.clarity(*part.object);
}

void Self::showPlainly(const Part& part) const {
    if (popup_.mayCost(*part.object)) part.object->alpha = 1;
}

stage::Clip* Self::connectButton(std::string_view name, stage::Container* container, Tap tap, bool hover) {
    auto* const button = clips::FindChild::byName<stage::Clip>(name, container);
    if (button) connectButtonWithMovieClip(*button, tap, hover);
    return button;
}

stage::Clip* Self::removeConnectedButton(std::string_view name, stage::Container* container) {
    auto* const button = clips::FindChild::byName<stage::Clip>(name, container);
    if (button) disconnectItem(*button);
    return button;
}

void Self::releaseButton() { popup_.releaseButton(); }

void Self::connectRowData(DisplayObject& object, const content::BaseVO& row) {
    disconnectRowData(object);
    rows_.emplace_back(object.shared(), &row);
}

void Self::disconnectRowData(const DisplayObject& object) {
    std::erase_if(rows_, [&](const auto& entry) { return entry.first.get() == &object; });
}

DisplayObject* Self::getDisplayObjectByRowData(const content::BaseVO& row) const {
    const auto found = std::find_if(rows_.begin(), rows_.end(), [&](const auto& entry) { return entry.second == &row; });
    return found == rows_.end() ? nullptr : found->first.get();
}

const Self::Part* Self::partOf(const DisplayObject* object) const {
    const auto found = std::find_if(parts_.begin(), parts_.end(), [&](const Part& part) { return part.object.get() == object; });
    return found == parts_.end() ? nullptr : &*found;
}

void Self::press(const Part& part) {
    if (!popup_.isVisible() || !popup_.isMeant(*part.object)) return;  // it is on its way out
    // To buttons with a name of their own the popup itself sees, `ClipEventHandler::selectItem`.
    const stage::Point place = context_.stage->pointer();
    if (part.tap == Tap::object) {
        last_ = {context_.platform->time->sinceStart(), place};
    } else if (popup_.takesTaps() || mayCount(part, place)) {
        button_ = part.object, buttonTap_ = place;
        if (!popup_.takesTaps() && (!waiting_.empty() || popup_.costs(*part.object))) return waiting_.push_back(part.object);
        popup_.endPause();
    }
    select(part);
}

void Self::select(const Part& tapped) {
    const Part part = tapped;  // the popup may forget it meanwhile
    const stage::Point place = part.object->toGlobal({0, 0});
    context_.lastClickX = place.x;
    context_.lastClickY = place.y;
    const auto row = std::find_if(rows_.begin(), rows_.end(), [&](const auto& entry) { return entry.first == part.object; });
    if (row != rows_.end())
        popup_.selectRowData(*row->second, *part.object);
    else if (part.tap == Tap::object)
        popup_.selectItemObj(*part.object);
    else
        popup_.selectItem(part.object->name);
}

// In the pause after another one, as quick thumbs tap. Only what costs something waits for its end, and whatever is tapped after it has
// its turn then. But no price right after one that waits: that one may change it.
bool Self::mayCount(const Part& part, stage::Point tap) const {
    const auto last = button_.lock();
    const bool isAnother = part.object != last && !stage::Tap::areNear(buttonTap_, tap);
    return isAnother && (waiting_.empty() || !last || !popup_.costs(*last) || !popup_.costs(*part.object));
}

void Self::tapWaiting() {
    while (!waiting_.empty()) {
        const auto object = waiting_.front().lock();
        const Part* const part = partOf(object.get());
        const bool isThere = part && object->visible && object->stage() && !context_.viewMaster->isCovered(*object);
        const bool isPrice = object && popup_.costs(*object);
        if (isThere && !isPrice) popup_.endPause();
        if (!popup_.takesTaps()) return;
        waiting_.pop_front();
        if (!isThere && !isPrice) waiting_.clear();  // it was to lead to what follows
        if (isThere && popup_.isMeant(*object) && !context_.nativeShell->game.isTutorialShowing()) select(*part);
    }
}

// Its first tap has opened the popup, or ticked a row; the second one undoes nothing, nor does it mean what happens to lie there now.
bool Self::endsDoubleTap(const stage::Event& event) const {
    return last_.isRepeatedBy({context_.platform->time->sinceStart(), event.position});
}

void Self::tapped(stage::Event& event) { means(*event.currentTarget, event); }

void Self::means(const DisplayObject& object, const stage::Event& tap) {
    const Part* const part = partOf(&object);
    if (part && !endsDoubleTap(tap)) press(*part);
}

void Self::tappedBeside(stage::Event& event) {
    const bool isStroke = !stage::Tap::areNear(context_.stage->pressedAt(), event.position);
    if (isStroke || endsDoubleTap(event)) return;
    const stage::Point tap = skin_->toLocal(event.position);
    const Part* nearest = nullptr;
    double least = reach * reach;
    for (const Part& part : parts_) {
        if (part.object.get() == event.target) return;
        if (const auto* holder = dynamic_cast<const stage::Container*>(part.object.get()); holder && holder->contains(*event.target))
            return;
        if (!part.taps || !part.object->visible || !part.object->stage()) continue;
        const stage::Point edge = clips::ViewUtils::getClosestPoint(*part.object, *skin_, tap.x, tap.y);
        const double distance = (edge.x - tap.x) * (edge.x - tap.x) + (edge.y - tap.y) * (edge.y - tap.y);
        if (distance > least || (nearest && distance == least) || isHidden(*part.object, skin_->toGlobal(edge))) continue;
        nearest = &part;
        least = distance;
    }
    nearest ? press(*nearest) : popup_.tappedNowhere();
}

// Who goes on tapping in one place while the popup is on its way means nothing of it either.
void Self::released(stage::Event& event) {
    const bool wasBefore = std::exchange(isDownBefore_, false) || (skin_ && !skin_->visible);
    if (wasBefore) last_ = {context_.platform->time->sinceStart(), event.position};
    popup_.releaseButton();
    const auto button = std::exchange(down_, {}).lock();
    if (button && hasSlidAway(*button, event)) means(*button, event);
}

// From below a finger that has rested, and hardly farther than fingers slip: the popup was still coming in. What only passes below a finger
// isn't meant, nor is what moves in a list.
bool Self::hasSlidAway(const stage::Clip& button, const stage::Event& event) const {
    if (!skin_ || popupPlace() == popupAt_ || button.contains(*event.target) || !button.visible || !button.stage()) return false;
    const stage::Point edge = clips::ViewUtils::getClosestPoint(button, *context_.stage, event.position.x, event.position.y);
    return stage::Tap::areNear(context_.stage->pressedAt(), event.position) && stage::Tap::areNear(edge, event.position) &&
           !context_.viewMaster->isCovered(button);
}

stage::Point Self::popupPlace() const { return skin_ && skin_->childCount() > 0 ? skin_->childAt(0)->toGlobal({0, 0}) : stage::Point(); }

// However long the finger stays down then.
void Self::pressed(stage::Event& event) {
    if (popup_.clarity(*event.currentTarget) < 1) return context_.stage->countAsLate();
    auto& button = static_cast<stage::Clip&>(*event.currentTarget);
    down_ = std::static_pointer_cast<stage::Clip>(button.shared());
    popupAt_ = popupPlace();
    popup_.pressButton(button);
}

void Self::over(stage::Event& event) {
    const Part* const part = partOf(event.currentTarget);
    if (!part) return;
    if (part->kind != Kind::button) return popup_.highlightItem(event.currentTarget->name, true);
    auto& button = static_cast<stage::Clip&>(*event.currentTarget);
    context_.viewMaster->mouseOverBtn = button.name;
    popup_.highlightButton(button, true);
    context_.audio->play("snd_ui_over");
    if (popup_.clarity(button) == 1) ButtonEffects::makeButtonRollover(context_, button, useNewEffects);
}

void Self::out(stage::Event& event) {
    const Part* const part = partOf(event.currentTarget);
    if (!part) return;
    if (part->kind != Kind::button) return popup_.highlightItem(event.currentTarget->name, false);
    context_.viewMaster->mouseOverBtn.clear();
    auto& button = static_cast<stage::Clip&>(*event.currentTarget);
    popup_.highlightButton(button, false);
    ButtonEffects::makeButtonRollout(button, useNewEffects);
}

}  // namespace screens
