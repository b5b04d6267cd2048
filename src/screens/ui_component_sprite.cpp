#include "screens/ui_component_sprite.h"

#include "stage/stage.h"

namespace screens {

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
    const auto same = [](double a, double b) { return a == b || (std::isnan(a) && std::isnan(b)); };
    if (same(width, explicitWidth()) && same(height, explicitHeight())) return;
    given_ = {width, height};
    if (disposed_) return;
    sizeChanged();
    if (dispatchResizeEvents) dispatchEvent(stage::events::resize);
}

void UIComponentSprite::drawNow() {
    if (disposed_ || !layoutEnabled) return;
    updateLayout();
    showDebugBounds();
}

void UIComponentSprite::showDebugBounds() {
    if (debugBounds_) debugBounds_->removeFromParent();
    debugBounds_ = nullptr;
    if (!debugDisplayArea || !stage() || disposed_) return;
    debugBounds_ = stage::Shape::make();
    debugBounds_->drawing.rectangle(bounds(*stage()), *debugDisplayArea & 0xffffff, (*debugDisplayArea >> 24) / 255.0);
    stage()->addChild(debugBounds_);
}

void UIComponentSprite::dispose() {
    if (disposed_) return;
    const auto hold = shared();
    disposed_ = true;
    proxy_ = nullptr;
    showDebugBounds();
    removeFromParent();
    removeChildren();
    if (const auto told = std::exchange(onDisposeCB, nullptr)) told();
}

void UIComponentSprite::disposeChildren() {
    while (childCount() > 0) {
        const std::shared_ptr<stage::DisplayObject> child = removeChildAt(0);
        if (const auto component = std::dynamic_pointer_cast<UIComponentSprite>(child)) component->dispose();
    }
}

}  // namespace screens
