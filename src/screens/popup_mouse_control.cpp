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
    for (const Part& part : parts_) part.object->counts = true;
    parts_.clear();
    rows_.clear();
    isHandled_ = false;
    harness_ = harness;
    skin_ = skin;
    if (!harness) return;
    harness->addEventListener(stage::events::mouseUp, base::on<&Self::releaseButton>(this), context_.stage.get());
    harness->addEventListener(stage::events::enterFrame, base::on<&Self::showWhatCounts>(this), context_.stage.get());
    harness->addEventListener(stage::events::tooSoon, base::on<&ClipEventHandler::tappedTooSoon>(&popup_), context_.stage.get());
    // The whole screen hears it, not only the popup: buttons often stand on its edge.
    if (context_.mobileVersion)
        harness->addEventListener(stage::events::click, base::on<&Self::tappedBeside>(this), harness->topLayer.get());
}

void Self::connectButtonWithMovieClip(stage::Clip& button, Tap tap, bool hover) {
    constexpr double ofPrices = 27;  // who taps what stands below a price wants to buy nothing
    button.mouseChildren = false;
    button.buttonMode = true;
    if (popup_.countsLate(button.name)) button.reach = ofPrices;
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
    object.counts = true;
    std::erase_if(parts_, [&](const Part& part) { return part.object.get() == &object; });
}

void Self::showWhatCounts() {
    if (!harness_) return;  // it has closed in this frame
    harness_->topLayer->counts = skin_->visible && popup_.isVisible() && (!popup_.isAllNew() || popup_.isNoticed());
    harness_->topLayer->mouseEnabled = harness_->topLayer->mouseChildren = !popup_.givesWay();
    if (const auto scrim = context_.viewMaster->scrimOf(*harness_)) {
        scrim->counts = harness_->topLayer->counts;
        scrim->mouseEnabled = !popup_.givesWay();
    }
    skin_->counts = popup_.isStill();
    for (const Part& part : parts_) part.object->counts = !popup_.countsLate(part.object->name) || popup_.isNoticed();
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

void Self::select(const Part& tapped) {
    if (!popup_.isVisible()) return;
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

void Self::tapped(stage::Event& event) {
    isHandled_ = true;
    if (const Part* const part = partOf(event.currentTarget)) select(*part);
}

void Self::tappedBeside(stage::Event& event) {
    const bool isStroke = !stage::Tap::areNear(context_.stage->pressedAt(), event.position);
    if (std::exchange(isHandled_, false) || isStroke) return;
    const stage::Point tap = skin_->toLocal(event.position);
    const Part* nearest = nullptr;
    double least = reach * reach;
    for (const Part& part : parts_) {
        if (part.object.get() == event.target) return;
        const auto* const holder = dynamic_cast<const stage::Container*>(part.object.get());
        if (holder && holder->contains(*event.target)) return;
        if (!part.taps || !part.object->visible || !part.object->stage() || !part.object->counts) continue;
        const stage::Point edge = clips::ViewUtils::getClosestPoint(*part.object, *skin_, tap.x, tap.y);
        const double distance = (edge.x - tap.x) * (edge.x - tap.x) + (edge.y - tap.y) * (edge.y - tap.y);
        if (distance > least || (nearest && distance == least) || isHidden(*part.object, skin_->toGlobal(edge))) continue;
        nearest = &part;
        least = distance;
    }
    if (nearest) select(*nearest);
}

void Self::pressed(stage::Event& event) { popup_.pressButton(static_cast<stage::Clip&>(*event.currentTarget)); }

void Self::over(stage::Event& event) {
    const Part* const part = partOf(event.currentTarget);
    if (!part) return;
    if (part->kind != Kind::button) return popup_.highlightItem(event.currentTarget->name, true);
    auto& button = static_cast<stage::Clip&>(*event.currentTarget);
    context_.viewMaster->mouseOverBtn = button.name;
    popup_.highlightButton(button, true);
    context_.audio->play("snd_ui_over");
    if (button.counts) ButtonEffects::makeButtonRollover(context_, button, useNewEffects);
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
