#include "screens/scroll_list.h"

#include <algorithm>

namespace screens {

void ScrollList::show(game::CorvaneContext& context, stage::DisplayObject* window, const Rows& rows, const ListLayout& layout) {
    clear();
    if (!window || !window->parent()) return;
    window->visible = false;
    stage::Container& parent = *window->parent();
    container_ = ColumnScrollContainer::make(parent, window->bounds(parent));
    parent.setChildIndex(*container_, parent.childIndex(*window) + 1);
    container_->columns = layout.columns;
    container_->spacing = layout.spacing;
    container_->padding = layout.padding;

    double x = layout.padding.left, y = layout.padding.top, rowHeight = 0;
    for (const auto& row : rows) {
        row->x = x;
        row->y = y;
        container_->addChild(row);
        x += row->displayWidth() + layout.columnSpacing;
        rowHeight = std::max(rowHeight, row->displayHeight());
        if (container_->childCount() % static_cast<std::size_t>(std::max(layout.columns, 1)) != 0) continue;
        x = layout.padding.left;
        y += std::exchange(rowHeight, 0) + layout.spacing;
    }
    if (layout.hasBar) {
        bar_ = ScrollBarUI::make(context, container_, layout.bar);
    } else {
        container_->addEventListener(stage::events::mouseWheel, [&list = *container_](const stage::Event& wheel) {
            constexpr double line = 20;
            list.setScrollPosOnAxis(list.scrollPosOnAxis() - wheel.delta * line);
        });
    }
}

void ScrollList::clear() {
    if (bar_) bar_->destroy();
    if (container_) {
        container_->disposeChildren();
        container_->dispose();
    }
    bar_ = nullptr;
    container_ = nullptr;
}

}  // namespace screens
