#pragma once
#include <memory>
#include <string>

#include "base/time_source.h"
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
        bool autoSize = false;  // the thumb is as long as what shows of the list, and never shorter than it is drawn
        bool autoHide = false;  // the thumb goes when nothing has moved for a while
    };
    // Beside the list, in its parent. Null without a list or its art.
    static std::shared_ptr<ScrollBarUI> make(game::CorvaneContext& context, std::shared_ptr<ScrollContainer> list, Look look);

    Look look;                                         // write it, then `reposition`
    double autoHideDelay = 0.65, tweenDuration = 0.2;  // seconds; 0: it jumps

    double fraction() const;  // how far the list is, from 0 to 1
    void setFraction(double fraction);
    void tweenFraction(double fraction);  // glides there

    // Buttons that move the list up and down by steps. Whoever holds one scrolls on until the release, wherever that is.
    void connectStepButtons(stage::DisplayObject& previous, stage::DisplayObject& next);
    double buttonScrollDistance, buttonScrollSpeed;  // inches, and inches a second
    double buttonScrollDelay = 0.35;                 // seconds until the scrolling starts

    void reposition();  // after the list has other rows, or another size
    void destroy();

private:
    explicit ScrollBarUI(const game::CorvaneContext& context);
    double now() const { return static_cast<double>(time_.sinceStart()) / 1000; }
    double way() const;  // of the thumb from one end to the other
    void moved();
    void press(stage::Event& event);
    void drag(stage::Event& event);
    void wheel(stage::Event& event);
    void pressPrevious(stage::Event& event) { hold(event, -1); }
    void pressNext(stage::Event& event) { hold(event, 1); }
    void hold(const stage::Event& event, int direction);
    void letGo() { direction_ = 0; }
    double partOf(double inches) const;  // of the way that the list can scroll
    void passTime();

    const ViewMaster& views_;
    const base::TimeSource& time_;
    std::shared_ptr<ScrollContainer> list_;
    std::shared_ptr<stage::Clip> parts_;
    stage::Container* thumb_ = nullptr;
    stage::Container* track_ = nullptr;
    double thumbLength_ = 0;  // as drawn
    std::shared_ptr<PointerDrag> drag_, hold_;
    double from_ = 0, fractionThere_ = 0;  // where the thumb was pressed
    int direction_ = 0;                    // of the step button that is held
    double heldSince_ = 0, lastFrame_ = 0, lastMove_ = 0;
    struct Glide {
        double from, to, since;
    };
    std::optional<Glide> glide_;
};

}  // namespace screens
