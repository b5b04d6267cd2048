/*
 * Changes clips that already exist: texts, rows of objects, icons, meters and the plate for taps.
 * Layout is measured with boxes in the coordinates of an object's parent, so that it doesn't
 * matter where its art has its origin. Both ways to exchange an icon end in the same placing step,
 * and each icon carries the room it was fitted into for the next one. The meter's step and the
 * plate are found again through the context, by which a new call replaces the earlier one.
 */
#include "clips/view_utils.h"

#include <algorithm>

#include "base/log.h"
#include "base/numbers.h"
#include "clips/centering_sprite.h"
#include "clips/control_harness.h"
#include "clips/find_child.h"
#include "frame/system_context.h"
#include "reel/anim_control.h"
#include "reel/path.h"

namespace clips::ViewUtils {
namespace {

using stage::DisplayObject;
using stage::TextField;

// The box around an object in its parent. Art may be drawn around its middle or from a corner.
stage::Rect boxOf(const DisplayObject& object) { return object.matrix().box(object.localBounds()); }

// What an object takes of a row. Of a field only its text counts, which may stand anywhere in it.
struct Extent {
    double left, width;
};
Extent extentOf(const DisplayObject& object) {
    const stage::Rect box = boxOf(object);
    const auto* field = dynamic_cast<const TextField*>(&object);
    if (!field) return {box.x, box.width};
    // With a box 100 wide at x 10 and a text of 60, 40 are spare: the text starts at 10, 30 or 50
    // for left, centre or right.
    const double spare = box.width - field->textWidth();
    const auto align = field->format().align.value_or(stage::Align::left);
    return {box.x + (align == stage::Align::right ? spare : align == stage::Align::centre ? spare / 2 : 0), field->textWidth()};
}

// The room for the next icon: that of the first one, however the others filled it.
stage::Rect roomOf(const stage::Container& holder, bool square) {
    // An empty room tells the placing step not to fit the icon.
    if (holder.childCount() == 0) return {};
    const DisplayObject& old = *holder.childAt(0);
    const auto* icon = dynamic_cast<const RecyclableBitmap*>(&old);
    // An icon is mostly smaller than its room in one direction. Measuring it instead of asking for
    // the remembered room would make the room shrink with every exchange.
    stage::Rect room = icon && !icon->room.empty() ? icon->room : boxOf(old);
    const double side = std::max(room.width, room.height);
    // Grows the shorter side about the middle: 40 by 60 at (0,0) becomes 60 by 60 at (-10,0).
    return square ? stage::Rect{room.x - (side - room.width) / 2, room.y - (side - room.height) / 2, side, side} : room;
}

void place(stage::Container& holder, const std::shared_ptr<RecyclableBitmap>& icon, const IconOptions& options) {
    // Has to be read before the children go, since the first of them defines it.
    const stage::Rect room = roomOf(holder, options.square);
    holder.removeChildren();
    // The holder is now empty and the room forgotten, so a later icon isn't fitted.
    if (!icon) return;
    holder.addChild(icon);
    icon->room = room;
    // The same icon may come back without grey, so old filters mustn't stay.
    icon->filters.clear();
    if (options.grey) icon->filters.push_back(stage::Filter::grey());
    // The tighter side decides: an icon of 160 by 160 in a room of 80 by 40 gets 0.25. An icon
    // without width keeps its scale, as there is nothing to divide by.
    const double fitting = room.empty() || icon->width() <= 0 ? 1 : std::min(room.width / icon->width(), room.height / icon->height());
    // Fitting multiplies the scale that the icon already has, whereas a given scale replaces it.
    icon->scaleX = icon->scaleY = options.scale.value_or(icon->scaleX * fitting);
    // Needs the final scale, so it follows the scaling. The middle of the room is then added to
    // the position that it sets.
    CenteringSprite::recenter(*icon);
    icon->x += room.x + room.width / 2;
    icon->y += room.y + room.height / 2;
}

}  // namespace

void setText(const frame::SystemContext& context, stage::Container* clip, std::string_view name, std::string_view textOrKey) {
    if (!clip) return;
    const std::string text = context.text(textOrKey), shadow = std::string(name) + "_shadow";
    // Goes through all children without stopping at the first match, because the field and its
    // shadow both need the text. Fields deeper down aren't reached.
    for (const auto& child : clip->children()) {
        auto* field = dynamic_cast<TextField*>(child.get());
        if (!field || (field->name != name && field->name != shadow)) continue;
        field->setText(text);
        resizeTextInField(*field);
    }
}

void resizeTextInField(TextField& field, double leastSize) {
    constexpr double margins = 2 * TextField::margin;
    const auto tooLarge = [&] { return field.textHeight() + margins > field.height() || field.textWidth() + margins > field.width(); };
    // Goes down from one below the present limit in steps of 1 and stops as soon as width and
    // height both fit. At leastSize it gives up, and the text may still be too large.
    for (double size = field.largestSize() - 1; tooLarge() && size >= leastSize; --size) field.limitSize(size);
}

void setHtml(stage::Container* clip, std::string_view name, std::string_view html) {
    if (auto* const field = clip ? clip->child<TextField>(name) : nullptr) field->setHtmlText(html);
}

void setChildText(stage::Container* clip, std::string_view text, std::string_view name) {
    TextField* const field = FindChild::byNameAsTextField(name, clip);
    if (!field) return;
    field->setText(text);
    field->visible = true;
}

DisplayObject* showChild(stage::Container* clip, std::string_view name, bool visible) {
    DisplayObject* const child = FindChild::byName(name, clip);
    if (child) child->visible = visible;
    return child;
}

// The frame and the objects should share a parent, since each box is measured in the parent of its
// own object.
void alignObjects(Row row, const DisplayObject* frame, const std::vector<DisplayObject*>& objects, double gap,
                  const std::vector<double>& offsets) {
    if (!frame || (!offsets.empty() && offsets.size() != objects.size()))
        return base::Trace::write(base::LogLevel::warning, frame ? "ViewUtils.alignObjects num offsets and num objects are not the same."
                                                                 : "ViewUtils.alignObjects align container is null");
    // Starts one gap below zero because n objects have n - 1 gaps between them. Widths of 20, 30
    // and 10 with a gap of 5 make 70.
    double total = -gap;
    for (const DisplayObject* object : objects)
        if (object) total += extentOf(*object).width + gap;

    const stage::Rect area = boxOf(*frame);
    const bool left = row == Row::left || row == Row::topLeft, right = row == Row::right || row == Row::topRight;
    // At the left and right the gap is also kept to the edge of the frame. For the 70 from above
    // in a frame 100 wide at x 0, the row starts at 5, 25 or, centred, 15.
    double x = area.x + (left ? gap : right ? area.width - total - gap : (area.width - total) / 2);
    for (std::size_t i = 0; i < objects.size(); ++i) {
        // A missing object takes neither width nor gap, but its place in the offsets still counts.
        if (!objects[i]) continue;
        DisplayObject& object = *objects[i];
        const Extent extent = extentOf(object);
        // Moves by the difference to the visible left edge, as x itself may be the middle of the
        // art. An offset shifts this object alone: the next one is placed as if there were none.
        object.x += x - extent.left + (offsets.empty() ? 0 : offsets[i]);
        // Relies on the order in Row, where the three top values come last.
        if (row >= Row::topLeft) object.y += area.y - boxOf(object).y;
        x += extent.width + gap;
    }
}

std::shared_ptr<RecyclableBitmap> replaceImgContainerIcon(stage::Container* holder, std::string_view imageKey, frame::IBitmaps& store,
                                                          const IconOptions& options) {
    // The icon is made without a layer, as it must not be among the children while the room is
    // measured. Without a holder none is made and the caller gets null.
    const auto icon = holder ? RecyclableBitmap::make(imageKey, nullptr, &store) : nullptr;
    replaceImgContainerIconWithBMP(holder, icon, options);
    return icon;
}

void replaceImgContainerIconWithBMP(stage::Container* holder, const std::shared_ptr<RecyclableBitmap>& icon, const IconOptions& options) {
    // An icon that is already first in the holder stays untouched, and new options for it have no
    // effect. A null icon clears the holder.
    if (holder && (!icon || holder->childAt(0) != icon.get())) place(*holder, icon, options);
}

void updateMeterBar(const frame::SystemContext& context, const std::shared_ptr<DisplayObject>& bar, double current, double total,
                    std::int64_t milliseconds) {
    if (!bar) return;
    constexpr const char* stepName = "meter";
    if (const auto list = context.animControl->findAnimList(*bar))
        if (reel::Anim* const earlier = list->findAnimByName(stepName)) earlier->destroy(context.animControl);
    // With 30 of 120 and a bar 200 wide, the share is 0.25 and the target -150. More than the
    // total counts as full, and so does a total of 0 or less.
    const double share = total > 0 ? std::min(1.0, current / total) : 1, target = base::toInt32(-bar->width() * (1 - share));
    const auto list = context.animControl->attachAnimList(bar.get(), bar);
    // The name is what the next call looks for to end this slide.
    reel::Path::make(*list, {target, bar->y}, {.dur = target < bar->x ? 0 : milliseconds, .easing = reel::EASE_BOTH})->name = stepName;
}

std::shared_ptr<stage::Container> createAnimationLayer(frame::SystemContext& context) {
    destroyAnimationLayer(context);
    stage::Container* const view = context.viewHarness ? context.viewHarness->topLayer.get() : nullptr;
    // Without a view the plate lies on no layer, yet the context still holds it.
    context.animationLayer = RecyclableShape::make(view, "rect", 0, 0, context.gamePlayableWidth, context.gamePlayableHeight);
    return context.animationLayer;
}

void destroyAnimationLayer(frame::SystemContext& context) {
    // The context lets go first, so a second call finds nothing to remove.
    if (const auto layer = std::exchange(context.animationLayer, nullptr)) layer->removeFromParent();
}

bool pixelHitTest(stage::Point global, const DisplayObject* object) {
    if (!object) return false;
    return dynamic_cast<const stage::Bitmap*>(object) ? object->hitTestPixel(global) : object->hitTestDrawn(global);
}

bool chechBoundingBox(const stage::Rect& box, double x, double y) {
    return x >= box.x && x <= box.right() && y >= box.y && y <= box.bottom();
}

stage::Point getClosestPoint(const DisplayObject& object, const DisplayObject& space, double x, double y) {
    const stage::Rect box = object.bounds(space);
    // Box, x and y are all in the coordinates of the given space. A point inside comes back
    // unchanged; for a box from 10 to 30, an x of 50 becomes 30. The box counts, not the drawn
    // outline.
    return {std::clamp(x, box.x, box.right()), std::clamp(y, box.y, box.bottom())};
}

}  // namespace clips::ViewUtils
