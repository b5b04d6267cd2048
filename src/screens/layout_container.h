#pragma once
#include <memory>
#include <vector>

#include "screens/align.h"
#include "screens/ui_component_sprite.h"

namespace screens {

// How a `LayoutContainer` places its children.
struct LayoutRules {
    double spacing = 0;       // between two children
    bool autoSpace = false;   // spreads them over the whole length instead
    bool autoMargin = false;  // and leaves as much before the first and after the last one
    double minAutoSpace = 0, maxAutoSpace = std::numeric_limits<double>::max();
    unsigned hAlign = Align::NONE, vAlign = Align::NONE;  // NONE across the direction: they stay where they are
    Margins margins;
    Padding padding;
    bool onlyVisibleChildren = true;  // hidden ones take no room
    UIMeasureType childWidthAlgorithm = UIMeasureType::AUTO, childHeightAlgorithm = UIMeasureType::AUTO;

    friend bool operator==(const LayoutRules&, const LayoutRules&) = default;
};

// Puts its children side by side, or one below the other, each time that `drawNow` is called:
//
//     const auto row = LayoutContainer::make(Axis::x);
//     row->spacing = 10;
//     row->hAlign = Align::CENTER_X;
//     row->setWidth(300);
class LayoutContainer : public UIComponentSprite, public LayoutRules {
public:
    static std::shared_ptr<LayoutContainer> make(Axis direction);

    void setAlignment(unsigned align) { (direction_ == Axis::x ? hAlign : vAlign) = align; }  // along its direction
    bool invalidated() const override { return UIComponentSprite::invalidated() || !(placedBy_ == *this); }
    void ignoreChild(const stage::DisplayObject& child);  // it takes no room and stays where it is
    double measureCombinedWidth(bool useSpacing = true) const { return combined(Axis::x, useSpacing); }
    double measureCombinedHeight(bool useSpacing = true) const { return combined(Axis::y, useSpacing); }

protected:
    explicit LayoutContainer(Axis direction) : direction_(direction) {}
    Axis direction() const { return direction_; }
    double processed(Axis axis) const override { return processed_[static_cast<std::size_t>(axis)]; }
    void updateLayout() override;

private:
    using Children = std::vector<stage::DisplayObject*>;
    Children activeChildren() const;
    double sizeOf(const stage::DisplayObject& child, Axis axis) const;
    double combined(Axis axis, bool useSpacing) const;
    double space(const Children& children) const;
    Insets inset() const;  // the margins in units
    void layoutRow(const Children& children);
    void layoutColumn(const Children& children);

    const Axis direction_;
    std::array<double, 2> processed_{};
    LayoutRules placedBy_;  // at the last layout
    std::vector<std::weak_ptr<const void>> ignored_;
};

}  // namespace screens
