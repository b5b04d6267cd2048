#include "screens/ui_component_sprite.h"

#include <algorithm>

#include "base/has.h"
#include "stage/stage.h"

namespace screens {

using stage::events::addedToStage, stage::events::removedFromStage;

UIComponentSprite::UIComponentSprite() {
    addEventListener(addedToStage, base::on<&UIComponentSprite::came>(this));
    addEventListener(removedFromStage, base::on<&UIComponentSprite::left>(this));
}

std::shared_ptr<UIComponentSprite> UIComponentSprite::make() { return std::shared_ptr<UIComponentSprite>(new UIComponentSprite); }

double UIComponentSprite::drawn(const stage::DisplayObject& object, Axis axis) {
    return axis == Axis::x ? object.displayWidth() : object.displayHeight();
}

double UIComponentSprite::farEdge(const stage::DisplayObject& object, Axis axis) {
    if (!object.parent()) return 0;
    const stage::Rect bounds = object.bounds(*object.parent());
    return axis == Axis::x ? bounds.right() : bounds.bottom();
}

double UIComponentSprite::measure(Axis axis, UIMeasureType type) const {
    const double given = given_[static_cast<std::size_t>(axis)];
    switch (type) {
        case UIMeasureType::AUTO:
            return std::isnan(given) ? drawn(*this, axis) : given;
        case UIMeasureType::ACTUAL:
            return content(axis);
        case UIMeasureType::EXPLICIT:
            return std::isnan(given) ? 0 : given;
        case UIMeasureType::MINIMUM:
            if (const double edge = farEdge(*this, axis); edge > 0 && content(axis) > 0) return edge;
            break;
        case UIMeasureType::PROCESSED:
            return processed(axis);
        case UIMeasureType::PROXY:
            if (proxy_) return axis == Axis::x ? proxy_->width() : proxy_->height();
    }
    return drawn(*this, axis);
}

void UIComponentSprite::setWidthAndHeightProxy(std::shared_ptr<stage::DisplayObject> proxy) {
    widthAlgorithm = heightAlgorithm = proxy ? UIMeasureType::PROXY : UIMeasureType::AUTO;
    proxy_ = std::move(proxy);
}

void UIComponentSprite::setSize(double width, double height) {
    if (give(width, height)) dispatchResize(false);
}

bool UIComponentSprite::give(double width, double height) {
    const auto same = [](double a, double b) { return a == b || (std::isnan(a) && std::isnan(b)); };
    if (same(width, explicitWidth()) && same(height, explicitHeight())) return false;
    given_ = {width, height};
    if (disposed_) return false;
    invalidate();
    sizeChanged();
    return true;
}

bool UIComponentSprite::dispatchResize(bool bubbles) {
    if (dispatchResizeEvents) dispatchEvent({.type = stage::events::resize, .bubbles = bubbles});
    return dispatchResizeEvents;
}

void UIComponentSprite::drawNow() {
    invalidated_ = false;
    if (disposed_ || !layoutEnabled || !canUpdateLayout()) return;
    updateLayout();
    firstLayout = false;
    showDebugBounds();
}

void UIComponentSprite::came() {
    onStage();
    invalidate();
}

void UIComponentSprite::left() {
    if (debugBounds_) debugBounds_->removeFromParent();
    onStageLost();
}

void UIComponentSprite::listenForUIChanges(stage::DisplayObject& object, bool active) {
    for (const char* change : {stage::events::resize, stage::events::added, stage::events::removed}) {
        if (active)
            object.addEventListener(change, base::on<&UIComponentSprite::childChanged>(this));
        else
            object.removeEventListener(change, base::on<&UIComponentSprite::childChanged>(this));
    }
}

void UIComponentSprite::childChanged(const stage::Event& event) {
    if (listenToChildEvents && !disposed_ && (listenToDisplayList || event.type == stage::events::resize)) invalidate();
}

void UIComponentSprite::doNextFrame(const base::Callback<void()>& callback) {
    if (disposed_ || base::has(deferred_, callback)) return;
    deferred_.push_back(callback);
    addEventListener(stage::events::enterFrame, base::on<&UIComponentSprite::doDeferred>(this));
}

void UIComponentSprite::doDeferred() {
    removeEventListener(stage::events::enterFrame, base::on<&UIComponentSprite::doDeferred>(this));
    for (const auto& callback : std::exchange(deferred_, {})) callback();
}

std::shared_ptr<UIComponentSprite> UIComponentSprite::replaceClip(stage::DisplayObject* target, bool listenToUIEvents,
                                                                  bool removeExisting) {
    if (!target) return nullptr;
    const auto component = make();
    component->x = target->x;
    component->y = target->y;
    component->scaleX = target->scaleX;
    component->scaleY = target->scaleY;
    component->filters = target->filters;
    if (stage::Container* const parent = target->parent()) {
        parent->addChild(component);
        if (removeExisting) parent->removeChild(*target);
    }
    if (listenToUIEvents) listenForUIChanges(*component);
    return component;
}

std::shared_ptr<stage::Shape> UIComponentSprite::drawDisplayBounds(const stage::DisplayObject& object, stage::Argb colour, double alpha) {
    stage::Stage* const stage = object.stage();
    if (!stage) return nullptr;
    const auto plate = stage::Shape::make();
    plate->drawing.rectangle(object.bounds(*stage), colour, alpha);
    stage->addChild(plate);
    return plate;
}

void UIComponentSprite::showDebugBounds() {
    if (debugBounds_) debugBounds_->removeFromParent();
    debugBounds_ = debugDisplayArea ? drawDisplayBounds(*this, *debugDisplayArea & 0xffffff, (*debugDisplayArea >> 24) / 255.0) : nullptr;
}

void UIComponentSprite::dispose() {
    if (disposed_) return;
    const auto hold = shared();
    disposed_ = true;
    proxy_ = nullptr;
    deferred_.clear();
    removeFromParent();
    removeChildren();
    if (const auto told = std::exchange(onDisposeCB, nullptr)) told();
}

void UIComponentSprite::disposeChildren() {
    while (childCount() > 0) {
        const std::shared_ptr<stage::DisplayObject> child = removeChildAt(0);
        if (const auto component = std::dynamic_pointer_cast<IDisposable>(child)) component->dispose();
    }
}

}  // namespace screens
