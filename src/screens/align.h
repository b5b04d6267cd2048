#pragma once
#include "stage/display_object.h"

namespace screens {

// Room that stays free at the four sides.
struct Insets {
    double left = 0, right = 0, top = 0, bottom = 0;
    void setAll(double value) { left = right = top = bottom = value; }
    friend bool operator==(const Insets&, const Insets&) = default;
};
using Margins = Insets;  // counts in widths and heights of what has them: 0.1 is a tenth
using Padding = Insets;  // counts in units

// Where things stand in a room, as flags: `TOP | LEFT`.
namespace Align {
enum Flags : unsigned {
    NONE = 0,
    AUTO = 1,  // the same
    LEFT = 2,
    RIGHT = 4,
    TOP = 8,
    BOTTOM = 16,
    TOP_LEFT = TOP | LEFT,
    TOP_RIGHT = TOP | RIGHT,
    BOTTOM_LEFT = BOTTOM | LEFT,
    BOTTOM_RIGHT = BOTTOM | RIGHT,
    CENTER_X = LEFT | RIGHT,
    CENTER_Y = TOP | BOTTOM,
    CENTER_ALL = CENTER_X | CENTER_Y,
    // For `alignTo`, whose CENTER_X leaves out where the room begins.
    CENTER_X2 = 32,  // in the middle of what the insets leave
    CENTER_X3 = 64,  // half the room's width from its left inset
};

void alignTo(stage::DisplayObject& mover, const stage::Rect& room, unsigned align, const Margins& margins = {},
             const Padding& padding = {});
void alignToParent(stage::DisplayObject& mover, unsigned align, const Margins& margins = {}, const Padding& padding = {});
// To a neighbour, or to the clip that it lies in.
void alignToClip(stage::DisplayObject& mover, const stage::DisplayObject& clip, unsigned align, const Margins& margins = {},
                 const Padding& padding = {});
stage::Rect getBoundsFrom(const stage::DisplayObject& clip);  // from its own corner, as large as it shows
}  // namespace Align

}  // namespace screens
