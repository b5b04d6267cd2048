/*
 * Measures an object's box in its parent's coordinates and shifts the object by the distance of
 * the box's middle from the origin, so text has to be set before it is centred.
 */
#include "clips/centering_sprite.h"

#include "clips/find_child.h"

namespace clips::CenteringSprite {

void recenter(stage::DisplayObject& object) {
    const stage::Rect box = object.matrix().box(object.localBounds());
    // With a box from 10 that is 40 wide, the middle is at 30 and x falls by 30.
    object.x -= box.x + box.width / 2;
    object.y -= box.y + box.height / 2;
}

void setCenteredText(stage::TextField* field, std::string_view text) {
    if (!field) return;
    field->setText(text);
    recenter(*field);
}

stage::DisplayObject* getCenteredDisplayObject(std::string_view name, const stage::Container* container) {
    const stage::Container* const holder = FindChild::byNameAsDisplayObjectContainer(name, container);
    return holder ? holder->childAt(0) : nullptr;
}

}  // namespace clips::CenteringSprite
