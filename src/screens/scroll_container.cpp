#include "screens/scroll_container.h"

#include <algorithm>

#include "stage/painter.h"

namespace screens {

void ScrollContainer::place(stage::Container& parent, const stage::Rect& window, double swipeScaleFactor) {
    swipe_ = SwipeControl::make(*this, swipeScaleFactor);
    x = window.x;
    y = window.y;
    setSize(window.width, window.height);
    parent.addChild(shared());
}

void ScrollContainer::showView() { setViewBounds({view_.x, view_.y, width(), height()}); }

void ScrollContainer::setViewBounds(const stage::Rect& window) {
    view_ = window;
    if (!view_.empty()) scrollRect = view_;
}

void ScrollContainer::updateLayout() {
    LayoutContainer::updateLayout();
    setScrollPosOnAxis(scrollPosOnAxis());  // there may be less of it now
}

// Whoever has hundreds of friends sees a few of them at a time: the others need no closer look.
void ScrollContainer::paint(stage::Painter& painter) const {
    constexpr double room = 50;  // outlines and glows reach so far beyond their row
    drawing.paint(painter);
    for (const auto& child : children()) {
        const stage::Rect box = child->bounds(*this);
        if (painter.sees({box.x - room, box.y - room, box.width + 2 * room, box.height + 2 * room})) painter.child(*child);
    }
}

double ScrollContainer::scrollRange() const {
    const double beyond = scrollDir() == Axis::x ? actualWidth() + padding.right - width() : actualHeight() - height();
    return std::max(beyond, 0.0);
}

void ScrollContainer::setScrollPosOnAxis(double position) {
    const double range = scrollRange();
    position = std::clamp(position, 0.0, range);
    if (position == scrollPosOnAxis()) return;
    (scrollDir() == Axis::x ? view_.x : view_.y) = position;
    showView();
    dispatchEvent({.type = MOVED, .value = range > 0 ? position / range : 0});
}

std::shared_ptr<ColumnScrollContainer> ColumnScrollContainer::make(stage::Container& parent, const stage::Rect& window,
                                                                   double swipeScaleFactor) {
    const std::shared_ptr<ColumnScrollContainer> list(new ColumnScrollContainer);
    list->place(parent, window, swipeScaleFactor);
    return list;
}

// The rows are as high as the first ones; below the last one is as much space as below the others.
double ColumnScrollContainer::content(Axis axis) const {
    if (axis == Axis::x) return ScrollContainer::content(axis);
    const std::size_t perRow = static_cast<std::size_t>(std::max(columns, 1)), rows = (childCount() + perRow - 1) / perRow;
    double sum = 0;
    for (std::size_t i = 0; i < rows; ++i) sum += childAt(i)->displayHeight() + spacing;
    return sum > 0 ? sum + padding.top + padding.bottom : 0;
}

std::shared_ptr<RowScrollContainer> RowScrollContainer::make(stage::Container& parent, const stage::Rect& window, double swipeScaleFactor) {
    const std::shared_ptr<RowScrollContainer> strip(new RowScrollContainer);
    strip->place(parent, window, swipeScaleFactor);
    return strip;
}

double RowScrollContainer::content(Axis axis) const {
    if (axis == Axis::y || childCount() == 0) return axis == Axis::y ? ScrollContainer::content(axis) : 0;
    const auto count = static_cast<double>(childCount());
    return padding.left + padding.right + childAt(0)->displayWidth() * count + spacing * (count - 1);
}

}  // namespace screens
