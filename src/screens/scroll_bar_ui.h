#pragma once
#include <memory>
#include <string>

#include "screens/pointer_drag.h"
#include "screens/scroll_container.h"
#include "stage/clip.h"

namespace game {
class CorvaneContext;
}

namespace screens {

class ViewMaster;

// The scroll bar of a vertical list, at its right side. It moves the list by its thumb and by the mouse wheel, wherever the mouse is
// (unless another popup has opened above it), and follows the list. While all of the list fits, or nearly so, there is no bar.
class ScrollBarUI : public stage::Container {
public:
    struct Look {
        double offsetRight = 0, offsetTop = 0, offsetBottom = 0;  // from the edges of the list
        std::string librarySymbol = "component_nav_scroll_button";
    };
    // Beside the list, in its parent. Null without its art.
    static std::shared_ptr<ScrollBarUI> make(game::CorvaneContext& context, std::shared_ptr<ScrollContainer> list, Look look);

    void reposition();  // after the list has other rows, or another size
    void destroy();

private:
    explicit ScrollBarUI(const ViewMaster& views) : views_(views) {}
    double fraction() const;  // how far the list is, from 0 to 1
    double way() const;       // of the thumb from one end to the other
    void placeThumb();
    void press(stage::Event& event);
    void drag(stage::Event& event);
    void wheel(stage::Event& event);
    void scrollTo(double fraction);

    const ViewMaster& views_;
    std::shared_ptr<ScrollContainer> list_;
    Look look_;
    std::shared_ptr<stage::Clip> parts_;
    stage::Container* thumb_ = nullptr;
    stage::DisplayObject* track_ = nullptr;
    std::shared_ptr<PointerDrag> drag_;
    double from_ = 0, fractionThere_ = 0;  // where the thumb was pressed
};

}  // namespace screens
