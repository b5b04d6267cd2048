#include "screens/align.h"

#include "stage/container.h"

namespace screens {

void Align::alignTo(stage::DisplayObject& mover, const stage::Rect& room, unsigned align, const Margins& margins, const Padding& padding) {
    const auto has = [align](unsigned flags) { return (align & flags) == flags; };
    const double left = room.x + padding.left + margins.left * room.width;
    const double right = room.right() - padding.right - margins.right * room.width;
    const double top = room.y + padding.top + margins.top * room.height;
    const double bottom = room.bottom() - padding.bottom - margins.bottom * room.height;
    const double width = mover.displayWidth(), height = mover.displayHeight();

    if (has(CENTER_X))
        mover.x = (right - left - width) / 2;
    else if (has(CENTER_X2))
        mover.x = (left + right - width) / 2;
    else if (has(CENTER_X3))
        mover.x = left + (room.width - width) / 2;
    else if (has(LEFT))
        mover.x = left;
    else if (has(RIGHT))
        mover.x = right - width;

    if (has(CENTER_Y))
        mover.y = (top + bottom - height) / 2;
    else if (has(TOP))
        mover.y = top;
    else if (has(BOTTOM))
        mover.y = bottom - height;
}

void Align::alignToParent(stage::DisplayObject& mover, unsigned align, const Margins& margins, const Padding& padding) {
    if (mover.parent()) alignToClip(mover, *mover.parent(), align, margins, padding);
}

void Align::alignToClip(stage::DisplayObject& mover, const stage::DisplayObject& clip, unsigned align, const Margins& margins,
                        const Padding& padding) {
    stage::Rect room = getBoundsFrom(clip);
    if (mover.parent() == &clip) room.x = room.y = 0;
    alignTo(mover, room, align, margins, padding);
}

stage::Rect Align::getBoundsFrom(const stage::DisplayObject& clip) { return {clip.x, clip.y, clip.displayWidth(), clip.displayHeight()}; }

}  // namespace screens
