#pragma once
#include <memory>

#include "screens/layout_container.h"
#include "screens/pointer_drag.h"

namespace screens {

// A container that shows a part of its children, and can show the others.
class IScrollableSprite : public LayoutContainer {
public:
    Axis scrollDir() const { return direction(); }
    virtual double scrollPosOnAxis() const = 0;
    virtual void setScrollPosOnAxis(double position) = 0;  // held between 0 and the range
    virtual double scrollRange() const = 0;                // 0 when all of it fits

protected:
    using LayoutContainer::LayoutContainer;
};

// Scrolls a container by drags that begin in it. A short way is still a tap on the row; a longer one is a drag, and then nothing is
// tapped.
class SwipeControl : public base::Object {
public:
    static constexpr double MIN_DRAG_INCHES = 0.045;
    static std::shared_ptr<SwipeControl> make(IScrollableSprite& target, double scaleFactor);

    double scaleFactor = 1;  // 1: the rows stay under the finger

    bool enabled() const { return enabled_; }
    void setEnabled(bool enabled);  // false ends a drag, too
    bool dragging() const { return drag_ && drag_->holds(); }

private:
    void press(stage::Event& event);
    void move(stage::Event& event);

    std::weak_ptr<IScrollableSprite> target_;
    bool enabled_ = true;
    std::shared_ptr<PointerDrag> drag_;
    stage::Point from_;
    double startScroll_ = 0;
};

}  // namespace screens
