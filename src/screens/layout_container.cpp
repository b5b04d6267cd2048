#include "screens/layout_container.h"

#include <algorithm>

namespace screens {

std::shared_ptr<LayoutContainer> LayoutContainer::make(Axis direction) {
    return std::shared_ptr<LayoutContainer>(new LayoutContainer(direction));
}

void LayoutContainer::ignoreChild(const stage::DisplayObject& child) { ignored_.push_back(child.weak_from_this()); }

LayoutContainer::Children LayoutContainer::activeChildren() const {
    Children active;
    for (const auto& child : children()) {
        const auto isChild = [&](const auto& ignored) { return ignored.lock() == child; };
        if ((child->visible || !onlyVisibleChildren) && std::none_of(ignored_.begin(), ignored_.end(), isChild))
            active.push_back(child.get());
    }
    return active;
}

double LayoutContainer::sizeOf(const stage::DisplayObject& child, Axis axis) const {
    const UIMeasureType type = axis == Axis::x ? childWidthAlgorithm : childHeightAlgorithm;
    if (type == UIMeasureType::ACTUAL || type == UIMeasureType::EXPLICIT)
        if (const auto* component = dynamic_cast<const UIComponentSprite*>(&child)) return component->measure(axis, type);
    const double size = drawn(child, axis);
    if (type != UIMeasureType::ACTUAL && type != UIMeasureType::EXPLICIT && type != UIMeasureType::MINIMUM) return size;
    const double reach = farEdge(child, axis) - (axis == Axis::x ? child.x : child.y);
    return reach > 0 ? std::min(reach, size) : size;
}

double LayoutContainer::combined(Axis axis, bool useSpacing) const {
    const Children children = activeChildren();
    double sum = useSpacing ? spacing * (static_cast<double>(children.size()) - 1) : 0;
    for (const stage::DisplayObject* child : children) sum += sizeOf(*child, axis);
    return sum;
}

Insets LayoutContainer::inset() const {
    return {margins.left * width(), margins.right * width(), margins.top * height(), margins.bottom * height()};
}

double LayoutContainer::space(const Children& children) const {
    if (!autoSpace) return spacing;
    const bool row = direction_ == Axis::x;
    const auto count = static_cast<double>(children.size());
    const Insets margin = inset();
    double free = (row ? width() : height()) - combined(direction_, false), gaps = count + 1;
    if (!autoMargin) {
        free -= row ? margin.left + margin.right + padding.left + padding.right : margin.top + margin.bottom + padding.top + padding.bottom;
        gaps = count - 1;
    }
    return std::min(std::max(gaps > 0 ? free / gaps : 0, minAutoSpace), maxAutoSpace);
}

void LayoutContainer::updateLayout() {
    placedBy_ = *this;
    const Children children = activeChildren();
    direction_ == Axis::x ? layoutRow(children) : layoutColumn(children);
}

// Rows and columns don't mirror each other: the padding counts differently, and only a row measures both its sides. The sizes of the
// container are read anew each time, since what was just measured may be its size.
void LayoutContainer::layoutRow(const Children& children) {
    const double gap = space(children), start = padding.left + inset().left;
    double x = start;
    for (stage::DisplayObject* child : children) {
        child->x = x;
        x += child->displayWidth() + gap;
    }
    const double length = processed_[0] = x - start - gap;

    if (hAlign & Align::RIGHT) {
        const Insets margin = inset();
        const double move =
            hAlign & Align::LEFT ? (width() - margin.left - margin.right - length) / 2 : width() - length - margin.right - padding.right;
        for (stage::DisplayObject* child : children) child->x += move;
    }
    if (vAlign == Align::NONE) return;
    double lowest = 0;
    for (stage::DisplayObject* child : children) {
        const Insets margin = inset();
        const double size = sizeOf(*child, Axis::y);
        if (!(vAlign & Align::BOTTOM))
            child->y = margin.top + padding.top;
        else if (vAlign & Align::TOP)
            child->y = (height() - margin.top - margin.bottom - padding.top - padding.bottom - child->displayHeight()) / 2;
        else
            child->y = height() - margin.bottom - padding.bottom - size;
        lowest = std::max(lowest, child->y + size);
    }
    processed_[1] = lowest;
}

void LayoutContainer::layoutColumn(const Children& children) {
    const double gap = space(children), start = padding.top + inset().top;
    double y = start;
    for (stage::DisplayObject* child : children) {
        child->y = y;
        y += sizeOf(*child, Axis::y) + gap;
    }
    const double length = processed_[1] = y - start - gap;

    if (vAlign & Align::BOTTOM) {
        const Insets margin = inset();
        const double free = height() - margin.top - margin.bottom - length;
        for (stage::DisplayObject* child : children) child->y += vAlign & Align::TOP ? free / 2 : free;
    }
    if (hAlign == Align::NONE) return;
    for (stage::DisplayObject* child : children) {
        const Insets margin = inset();
        const double free = width() - child->displayWidth();
        if (!(hAlign & Align::RIGHT))
            child->x = margin.left + padding.left;
        else if (hAlign & Align::LEFT)
            child->x = margin.left + padding.left - margin.right - padding.right + free / 2;
        else
            child->x = free - margin.right - padding.right;
    }
}

}  // namespace screens
