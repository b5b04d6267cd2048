/*
 * Makes and places display objects, empties containers, copies and scales pixels, and turns trees
 * into text. The null test of move also serves initDob and makeBox, which pass their object on
 * without one. Larger jobs rest on smaller ones: copyScaleClip draws what copyBitmapData cut out,
 * and logAllChildren strings together the lines of describe.
 */
#include "clips/display_objects.h"

#include <fmt/format.h>

#include "base/numbers.h"
#include "clips/centering_sprite.h"
#include "clips/recyclable.h"
#include "stage/painter.h"

namespace clips::ViewUtils {

using stage::Container;
using stage::DisplayObject;
using stage::Matrix;

std::shared_ptr<Container> makeLayer(std::string_view name, Container& parent, bool mouse) {
    auto layer = RecyclableSprite::make(&parent, name);
    layer->mouseEnabled = mouse;
    return layer;
}

std::shared_ptr<Container> makeBox(int x, int y, int width, int height, stage::Argb colour, double alpha, Container* parent) {
    auto box = RecyclableShape::make(parent, "rect", colour, alpha, width, height);
    move(box.get(), x, y);
    return box;
}

std::shared_ptr<Container> makeCenteringSprite(const std::shared_ptr<DisplayObject>& object) {
    if (!object) return nullptr;
    // The centerer is made in the object's present parent, which has to be read before addChild
    // makes the centerer the parent.
    auto centerer = RecyclableSprite::make(object->parent(), "centerer");
    centerer->addChild(object);
    // This shifts the object inside the centerer, so its earlier position is lost; to place the
    // pair, move the centerer.
    CenteringSprite::recenter(*object);
    return centerer;
}

void initDob(const std::shared_ptr<DisplayObject>& object, int x, int y, Container* layer) {
    move(object.get(), x, y);
    if (object && layer) layer->addChild(object);
}

void move(DisplayObject* object, int x, int y) {
    if (object) object->x = x, object->y = y;
}

void resize(DisplayObject* object, int width, int height) {
    if (object) object->setWidth(width), object->setHeight(height);
}

void moveToFront(Container& container, DisplayObject* child) {
    // Adding a child again puts it last, which is on top. A child of another container is left
    // there.
    if (child && child->parent() == &container) container.addChild(child->shared());
}

void toggleVisible(DisplayObject* object) {
    if (object) object->visible = !object->visible;
}

void removeAllChildren(Container& container) {
    while (container.childCount() > 0) {
        // Holding the child keeps it alive while its own children are taken out. A child that is
        // also owned elsewhere is emptied all the same.
        const auto child = container.removeChildAt(0);
        if (auto* const inner = dynamic_cast<Container*>(child.get())) removeAllChildren(*inner);
    }
}

void drawRect(stage::Drawing& drawing, int x, int y, int width, int height, stage::Argb colour, double alpha, int corner) {
    // The corner is halved as a double, so 5 gives 2.5 and not 2.
    drawing.rectangle({double(x), double(y), double(width), double(height)}, colour, alpha, corner / 2.0);
}

void drawScaledBitmap(const stage::Picture& picture, Container& target, const stage::Rect& area) {
    // A picture 50 wide in an area of 200 is scaled by 4. The offset of the area is applied after
    // the scaling and isn't stretched with it.
    const Matrix fitting = Matrix::scaling(area.width / picture.width(), area.height / picture.height());
    if (picture) target.drawing.picture(picture, area, Matrix::translation(area.x, area.y) * fitting, true);
}

std::shared_ptr<stage::Pixels> copyBitmapData(const stage::Pixels& from, const stage::Rect& area) {
    // The fraction is dropped, so a width of 0.9 becomes 0 and gives null.
    const int width = base::toInt32(area.width), height = base::toInt32(area.height);
    if (width < 1 || height < 1) return nullptr;
    auto copy = std::make_shared<stage::Pixels>(width, height);
    copy->copy(from, area, {});
    return copy;
}

void copyScaleClip(const stage::Pixels& from, const stage::Rect& area, stage::Pixels& to, const stage::Rect& place) {
    // Cutting the part out first keeps its surroundings from being drawn, and lets both sides be
    // the same pixels. An area of less than a pixel leaves the target as it was.
    const auto part = copyBitmapData(from, area);
    if (!part) return;
    const auto clip = stage::Bitmap::make(stage::Picture::whole(part));
    // Enlarged pixels keep their hard edges.
    clip->smoothing = false;
    const Matrix fitting = Matrix::scaling(place.width / area.width, place.height / area.height);
    stage::drawInto(to, *clip, Matrix::translation(place.x, place.y) * fitting);
}

std::string describe(const DisplayObject* object, std::size_t indent) {
    if (!object) return "null";
    const auto number = [](double value) { return base::numberToText(value); };
    const auto* const container = dynamic_cast<const Container*>(object);
    const auto* const field = dynamic_cast<const stage::TextField*>(object);
    // The indent stops growing at 51: from a start of 0 with 2 for each level, level 25 has 50
    // spaces and all deeper ones have 51.
    std::string text = std::string(std::min<std::size_t>(indent, 51), ' ') + object->name + " " + base::className(*object);
    text += " " + number(object->x) + "," + number(object->y) + " " + number(object->width()) + "x" + number(object->height());
    text += " alpha=" + number(object->alpha) + " scaleX=" + number(object->scaleX) + " scaleY=" + number(object->scaleY);
    text += object->visible ? " visible " : " not visible ";
    if (container) text += fmt::format(" mouseChildren={}", container->mouseChildren);
    if (container || field) text += fmt::format(" mouseEnabled={}", object->mouseEnabled);
    if (field && field->name != "debug_log") text += " text=" + field->text();
    return text;
}

std::string logAllChildren(const Container* container, bool visibleOnly, std::size_t indent) {
    if (!container) return "null";
    // Reached only for the container that the caller passed, since the loop below skips hidden
    // children before it goes into them.
    if (visibleOnly && !container->visible) return "not visible";
    std::string text = describe(container, indent) + "\n";
    for (const auto& child : container->children()) {
        if (visibleOnly && !child->visible) continue;
        const auto* const inner = dynamic_cast<const Container*>(child.get());
        // The text of an inner container already ends with a line break, so only a single object
        // gets one here.
        text += inner ? logAllChildren(inner, visibleOnly, indent + 2) : describe(child.get(), indent + 2) + "\n";
    }
    return text;
}

}  // namespace clips::ViewUtils
