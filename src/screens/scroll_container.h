#pragma once
#include <memory>

#include "screens/swipe_control.h"

namespace screens {

// Shows its children through a window and moves that along one axis: by swipes, by a scroll bar, or by whoever writes the position.
// The children stay where they are, and only what lies in the window is drawn.
//
// Popups have it easier with `ScrollList`.
class ScrollContainer : public IScrollableSprite {
public:
    // Heard at each change of the position; the event's value tells how far it is, from 0 to 1.
    static constexpr const char* MOVED = "moved-ScrollEvent";

    const stage::Rect& viewBounds() const { return view_; }  // the window, in the coordinates of the children
    void setViewBounds(const stage::Rect& window);           // until the container has another size
    double scrollPosOnAxis() const override { return scrollDir() == Axis::x ? view_.x : view_.y; }
    void setScrollPosOnAxis(double position) override;
    double scrollRange() const override;

    SwipeControl& scrollController() { return *swipe_; }
    bool scrollEnabled() const { return swipe_->enabled(); }
    void setScrollEnabled(bool enabled) { swipe_->setEnabled(enabled); }
    bool isScrolling() const { return swipe_->dragging(); }

    bool ownHit(stage::Point local) const override { return view_.contains(local); }  // also between the rows
    void paint(stage::Painter& painter) const override;

protected:
    using IScrollableSprite::IScrollableSprite;
    // Into its parent, where it shows in this window.
    void place(stage::Container& parent, const stage::Rect& window, double swipeScaleFactor);
    void updateLayout() override;
    void sizeChanged() override { showView(); }

private:
    void showView();

    stage::Rect view_;
    std::shared_ptr<SwipeControl> swipe_;
};

// Rows below each other, for lists. Where several stand side by side, whoever places them says how many.
class ColumnScrollContainer : public ScrollContainer {
public:
    static std::shared_ptr<ColumnScrollContainer> make(stage::Container& parent, const stage::Rect& window, double swipeScaleFactor = 1);

    int columns = 1;

protected:
    ColumnScrollContainer() : ScrollContainer(Axis::y) { hAlign = Align::LEFT; }
    double content(Axis axis) const override;
};

// Cards side by side, all as wide as the first one.
class RowScrollContainer : public ScrollContainer {
public:
    static std::shared_ptr<RowScrollContainer> make(stage::Container& parent, const stage::Rect& window, double swipeScaleFactor = 0.4);

protected:
    RowScrollContainer() : ScrollContainer(Axis::x) { vAlign = Align::TOP; }
    double content(Axis axis) const override;
};

}  // namespace screens
