#pragma once
#include <memory>

#include "screens/pointer_drag.h"

namespace screens {

class ScrollContainer;

// Scrolls a container by drags that begin in it. A short way is still a tap on the row; a longer one is a drag, and then nothing is
// tapped.
class SwipeControl : public base::Object {
public:
    static constexpr double MIN_DRAG_INCHES = 0.045;
    static std::shared_ptr<SwipeControl> make(ScrollContainer& target, double scaleFactor);

    double scaleFactor = 1;  // 1: the rows stay under the finger

    bool enabled() const { return enabled_; }
    void setEnabled(bool enabled);  // false ends a drag, too
    bool dragging() const { return drag_ && drag_->holds(); }

private:
    void press(stage::Event& event);
    void move(stage::Event& event);

    std::weak_ptr<ScrollContainer> target_;
    bool enabled_ = true;
    std::shared_ptr<PointerDrag> drag_;
    stage::Point from_;
    double startScroll_ = 0;
};

}  // namespace screens
