#pragma once
#include <memory>
#include <vector>

#include "screens/scroll_bar_ui.h"

namespace screens {

struct ListLayout {
    int columns = 1;
    double spacing = 0, columnSpacing = 0;  // below each row, and between those side by side
    Padding padding{};                      // around all of them
    bool hasBar = true;
    ScrollBarUI::Look bar{};
};

// The list of a popup: rows in a window, swiped when there are more of them than fit, with a scroll bar. A popup keeps one as a member
// and fills it each time that it shows:
//
//     ScrollList::Rows rows;
//     for (const Player& player : players) rows.push_back(makeRow(player));
//     list_.show(context_, clip()->childByName("mask_players"), rows, {.spacing = 10});
class ScrollList {
public:
    using Rows = std::vector<std::shared_ptr<stage::DisplayObject>>;

    ScrollList() = default;
    ~ScrollList() { clear(); }
    ScrollList(const ScrollList&) = delete;
    ScrollList& operator=(const ScrollList&) = delete;

    // Instead of what it showed before, from the top. The window is a part of the clip, in whose place the rows show; it is hidden.
    // Without one there is no list.
    void show(game::CorvaneContext& context, stage::DisplayObject* window, const Rows& rows, const ListLayout& layout = {});
    void clear();

    ColumnScrollContainer* container() const { return container_.get(); }  // null until it shows
    ScrollBarUI* bar() const { return bar_.get(); }                        // null without one

private:
    std::shared_ptr<ColumnScrollContainer> container_;
    std::shared_ptr<ScrollBarUI> bar_;
};

}  // namespace screens
