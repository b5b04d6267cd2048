#include "stage/still.h"

#include <map>

#include "stage/bitmap.h"
#include "stage/clip.h"
#include "stage/text_field.h"

namespace stage {
namespace {

using Copies = std::map<const DisplayObject*, std::shared_ptr<DisplayObject>>;

std::shared_ptr<DisplayObject> copyAll(const DisplayObject& object, Copies& copies);

// Long lists show only a few of their rows.
bool isSeen(const DisplayObject& child, const Container& parent) {
    constexpr double outlines = 50;
    if (!child.visible || !parent.scrollRect) return child.visible;
    Rect box = child.bounds(parent);
    box = {box.x - outlines, box.y - outlines, box.width + 2 * outlines, box.height + 2 * outlines};
    return !box.common(*parent.scrollRect).empty();
}

std::shared_ptr<Container> copyContainer(const Container& container, Copies& copies) {
    const auto* const clip = dynamic_cast<const Clip*>(&container);
    const bool stretches = clip && clip->symbol().stretch;
    const std::shared_ptr<Container> copy =
        stretches ? Clip::make(std::make_shared<Symbol>(Symbol{.stretch = clip->symbol().stretch})) : Container::make();
    copy->drawing = container.drawing;
    for (const auto& child : container.children())
        if (child->isMask() || isSeen(*child, container)) copy->addChild(copyAll(*child, copies));
    return copy;
}

std::shared_ptr<DisplayObject> copyAlone(const DisplayObject& object, Copies& copies) {
    if (const auto* const container = dynamic_cast<const Container*>(&object)) return copyContainer(*container, copies);
    if (const auto* const text = dynamic_cast<const TextField*>(&object)) return text->copy();
    if (const auto* const bitmap = dynamic_cast<const Bitmap*>(&object)) {
        const auto copy = Bitmap::make(bitmap->picture, bitmap->corner);
        copy->smoothing = bitmap->smoothing;
        return copy;
    }
    const auto copy = Shape::make();
    if (const auto* const shape = dynamic_cast<const Shape*>(&object)) copy->drawing = shape->drawing;
    return copy;
}

std::shared_ptr<DisplayObject> copyAll(const DisplayObject& object, Copies& copies) {
    const auto copy = copyAlone(object, copies);
    copy->x = object.x, copy->y = object.y;
    copy->scaleX = object.scaleX, copy->scaleY = object.scaleY;
    copy->rotation = object.rotation;
    copy->alpha = object.alpha;
    copy->visible = object.visible;
    copy->blendMode = object.blendMode;
    copy->colour = object.colour;
    copy->filters = object.filters;
    copy->scrollRect = object.scrollRect;
    return copies[&object] = copy;
}

}  // namespace

std::shared_ptr<Container> makeStill(const DisplayObject& object) {
    Copies copies;
    const auto still = Container::make();
    still->mouseEnabled = still->mouseChildren = false;
    still->addChild(copyAll(object, copies));
    for (const auto& [original, copy] : copies)
        if (const auto& mask = original->mask()) copy->setMask(copies.contains(mask.get()) ? copies[mask.get()] : mask);
    return still;
}

}  // namespace stage
