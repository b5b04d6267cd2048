/*
 * Builds display objects with their settings made, converts colours and keeps track of an
 * animation list. The factories add the new object to its layer if they get one and hand back a
 * shared pointer; the scaled variants build on the plain ones and then set the scale. The two
 * colour conversions undo each other up to rounding. RecycleRef holds its list weakly, so somebody
 * else has to keep that alive.
 */
#include "clips/recyclable.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "assets/font_manager.h"
#include "assets/simple_assets.h"
#include "game/corvane_context.h"
#include "reel/anim_list.h"

namespace clips {
namespace {

template <class T>
std::shared_ptr<T> scaled(const game::CorvaneContext& context, std::shared_ptr<T> object) {
    // With a factor of 2 the object is shown at 0.5, so a picture 200 wide takes 100 units.
    object->scaleX = object->scaleY = 1 / context.artAssetScaleFactor;
    return object;
}

}  // namespace

std::shared_ptr<stage::Container> RecyclableSprite::make(stage::Container* layer, std::string_view name) {
    auto sprite = stage::Container::make(name);
    if (layer) layer->addChild(sprite);
    return sprite;
}

std::shared_ptr<stage::Container> RecyclableSprite::makeScaled(const game::CorvaneContext& context, stage::Container* layer,
                                                               std::string_view name) {
    return scaled(context, make(layer, name));
}

std::shared_ptr<stage::Container> RecyclableSprite::addAnchor(const std::shared_ptr<stage::DisplayObject>& object) {
    if (!object) return nullptr;
    // The cast cuts towards zero and keeps whole units: a width of 25 gives -12, not -12.5.
    return addAnchor(object, static_cast<int>(-object->width() / 2), static_cast<int>(-object->height() / 2));
}

std::shared_ptr<stage::Container> RecyclableSprite::addAnchor(const std::shared_ptr<stage::DisplayObject>& object, int x, int y) {
    if (!object) return nullptr;
    // The anchor goes on top of the parent that the object has at this moment, so this comes
    // before the object moves into the anchor. Its old x and y are then overwritten and not passed
    // on: the caller places the anchor.
    auto anchor = make(object->parent());
    anchor->addChild(object);
    object->x = x;
    object->y = y;
    return anchor;
}

std::shared_ptr<RecyclableBitmap> RecyclableBitmap::make(std::string_view imageKey, stage::Container* layer, frame::IBitmaps* store,
                                                         std::string_view name, bool disposeBMPData) {
    const auto bitmap = std::make_shared<RecyclableBitmap>();
    bitmap->imageKey = imageKey;
    bitmap->name = name;
    bitmap->store_ = store;
    bitmap->disposeBMPData_ = disposeBMPData;
    // Without a store or a key the bitmap still exists and joins its layer, but gets no picture
    // here.
    if (store && !imageKey.empty()) bitmap->picture = store->getBitmapData(imageKey);
    if (layer) layer->addChild(bitmap);
    return bitmap;
}

std::shared_ptr<RecyclableBitmap> RecyclableBitmap::makeScaled(const game::CorvaneContext& context, std::string_view imageKey,
                                                               stage::Container* layer, std::string_view name, bool disposeBMPData) {
    return scaled(context, make(imageKey, layer, context.assetHash, name, disposeBMPData));
}

RecyclableBitmap::~RecyclableBitmap() {
    // The store is a plain pointer that is used once more here, so it must outlive a bitmap made
    // with disposeBMPData. The key counts that the bitmap has now, should somebody have changed it
    // since.
    if (disposeBMPData_ && store_ && !imageKey.empty()) store_->flushBitmapData(imageKey);
}

std::shared_ptr<stage::Container> RecyclableShape::make(stage::Container* layer, std::string_view type, stage::Argb color, double alpha,
                                                        int width, int height) {
    const auto shape = std::make_shared<RecyclableShape>();
    if (layer) layer->addChild(shape);
    const stage::Rect area{0, 0, static_cast<double>(width), static_cast<double>(height)};
    // Any other type draws nothing, though the empty shape is on the layer already.
    if (type == "rect") shape->drawing.rectangle(area, color, alpha);
    if (type == "oval") shape->drawing.ellipse(area, color, alpha);
    return shape;
}

std::shared_ptr<stage::TextField> RecyclableTextField::make(std::string_view text, stage::Argb color, double size, stage::Container* layer,
                                                            std::string_view font) {
    const double outline = font == "Game Title" ? 0.085 : 0;  // as everywhere in the game
    auto field = stage::TextField::make(text, {.font = std::string(font), .size = size, .colour = color, .outline = outline});
    assets::FontManager::setFontTextField(field.get());
    field->setMultiline(false);
    field->setAutoSize(stage::AutoSize::left);
    if (layer) layer->addChild(field);
    return field;
}

RecyclableHSB RecyclableHSB::convertRGBtoHSB(stage::Argb rgb) {
    const double red = (rgb >> 16 & 255) / 255.0, green = (rgb >> 8 & 255) / 255.0, blue = (rgb & 255) / 255.0;
    const double most = std::max({red, green, blue}), range = most - std::min({red, green, blue});
    // A grey has no hue. Leaving here also spares black the division by a brightness of 0 below.
    if (range == 0) return {std::numeric_limits<double>::quiet_NaN(), 0, most};
    // The strongest channel picks the third of the wheel, the other two the place in it. For
    // 0xFF00FF red is strongest and (0 - 1) / 1 is -1, which becomes -60 and then 300 degrees.
    const double sixth = red == most ? (green - blue) / range : green == most ? 2 + (blue - red) / range : 4 + (red - green) / range;
    return {sixth < 0 ? sixth * 60 + 360 : sixth * 60, range / most, most};
}

stage::Argb RecyclableHSB::convertHSBtoRGB(double hue, double saturation, double brightness) {
    // How far each channel stays below the brightness depends on its distance from the hue on the colour wheel.
    const auto channel = [&](double offset) {
        // Must come before the hue is used, which is NaN for greys.
        if (saturation == 0) return static_cast<stage::Argb>(brightness * 255);
        // fmod keeps the sign, so a negative hue may need another full turn to land between 0 and
        // 6.
        const double turn = std::fmod(offset + hue / 60, 6), at = turn < 0 ? turn + 6 : turn;
        return static_cast<stage::Argb>((brightness - brightness * saturation * std::clamp(std::min(at, 4 - at), 0.0, 1.0)) * 255);
    };
    // For hue 300 at full saturation and brightness the offsets 5, 3 and 1 end at 4, 2 and 0,
    // which gives 255, 0 and 255. The bits above red stay 0, so the alpha of a converted colour is
    // lost.
    return channel(5) << 16 | channel(3) << 8 | channel(1);
}

std::shared_ptr<reel::AnimList> RecycleRef::setAnimList(std::shared_ptr<reel::AnimList> list) {
    list_ = list;
    return list;
}

std::shared_ptr<reel::AnimList> RecycleRef::getAnimList() const {
    const auto list = list_.lock();
    // A list that has ended counts as none, even while others still hold it.
    return list && !list->ended() ? list : nullptr;
}

void RecycleRef::destroyAnimList() {
    // The list is told who asks. Whatever it does then, the reference is dropped, and getAnimList
    // gives null until the next setAnimList.
    if (const auto list = getAnimList()) list->destroy(this);
    list_.reset();
}

}  // namespace clips
