#include "screens/swipe_control.h"

namespace screens {

std::shared_ptr<SwipeControl> SwipeControl::make(IScrollableSprite& target, double scaleFactor) {
    const auto control = std::make_shared<SwipeControl>();
    control->target_ = std::static_pointer_cast<IScrollableSprite>(target.shared());
    control->scaleFactor = scaleFactor;
    target.addEventListener(stage::events::mouseDown, base::on<&SwipeControl::press>(control));
    return control;
}

void SwipeControl::setEnabled(bool enabled) {
    enabled_ = enabled;
    if (!enabled) drag_ = nullptr;
}

void SwipeControl::press(stage::Event& event) {
    const auto target = target_.lock();
    if (!enabled_ || !target || target->scrollRange() <= 0) return;
    from_ = event.position;
    startScroll_ = target->scrollPosOnAxis();
    drag_ = PointerDrag::make(*target, base::on<&SwipeControl::move>(this));
}

void SwipeControl::move(stage::Event& event) {
    const auto target = target_.lock();
    if (!target || !drag_) return;
    const bool across = target->scrollDir() == Axis::x;
    if (!dragging()) {
        const double way = across ? event.position.x - from_.x : event.position.y - from_.y;
        if (std::abs(way) < MIN_DRAG_INCHES * target->stage()->dotsPerInch) return;
        if (across) from_ = event.position;  // a list catches up with the finger, a strip starts here
        drag_->hold();
    }
    // In the container's own units, so that a popup that is scaled to the screen follows the finger, too.
    const stage::Point from = target->toLocal(from_), to = target->toLocal(event.position);
    target->setScrollPosOnAxis(startScroll_ + (across ? from.x - to.x : from.y - to.y) * scaleFactor);
}

}  // namespace screens
