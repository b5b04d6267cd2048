#include "screens/screen_art.h"

#include <utility>

#include "assets/simple_assets.h"
#include "clips/find_child.h"
#include "clips/view_utils.h"
#include "game/corvane_context.h"
#include "map/locations.h"
#include "reel/anim_control.h"
#include "reel/tweens.h"
#include "screens/scalar_display.h"
#include "stage/painter.h"

namespace screens {
namespace {

void scaleBy(stage::DisplayObject& object, double factor) {
    object.scaleX *= factor;
    object.scaleY *= factor;
}

}  // namespace

void ScreenArt::normalizeDobScale(stage::DisplayObject& picture) const {
    scaleBy(picture, static_cast<double>(context_.gamePlayableWidth) / context_.assetTargetWidth);
}

void ScreenArt::normalizeAvatarScale(stage::DisplayObject& avatar) { scaleBy(avatar, 0.77); }

std::shared_ptr<clips::RecyclableBitmap> ScreenArt::makeNamedBitmap(std::string_view name, std::string_view imageKey,
                                                                    stage::Container* layer, double x, double y) const {
    const auto picture = clips::RecyclableBitmap::make(imageKey, layer, context_.assetHash, name);
    normalizeDobScale(*picture);
    picture->x = x;
    picture->y = y;
    return picture;
}

void ScreenArt::center(stage::DisplayObject& object) const {
    object.x = (context_.gamePlayableWidth - object.width()) / 2;
    object.y = (context_.gamePlayableHeight - object.height()) / 2;
}

stage::DisplayObject* ScreenArt::updateHudImage(stage::Container* bar, std::string_view resource, std::size_t index, bool large) const {
    const std::string key = large ? map::Locations::getLargeIconKey(resource) : ScalarDisplay::getResourceImageId(resource);
    stage::DisplayObject* const present = bar && !key.empty() ? bar->childAt(index) : nullptr;
    if (!present) return nullptr;
    if (auto* const bitmap = dynamic_cast<stage::Bitmap*>(present)) {
        bitmap->picture = context_.assetHash->getBitmapData(key);
        return bitmap;
    }
    present->visible = false;
    const auto picture = clips::RecyclableBitmap::make(key, nullptr, context_.assetHash);
    picture->x = present->x;
    picture->y = present->y;
    bar->addChildAt(picture, index);
    return picture.get();
}

void ScreenArt::findResourceBitmapAndReplace(const stage::Container* bar, std::string_view holder, std::string_view resource) const {
    const std::string key = ScalarDisplay::getResourceImageId(resource);
    if (!key.empty())
        clips::ViewUtils::replaceImgContainerIcon(clips::FindChild::byNameAsDisplayObjectContainer(holder, bar), key, *context_.assetHash);
}

void ScreenArt::showDob(stage::DisplayObject* object, bool visible) {
    if (object) object->visible = visible;
}

void ScreenArt::showAndMoveDob(stage::DisplayObject* object, bool visible, double x, double y) {
    if (!object) return;
    object->visible = visible;
    object->x = x;
    object->y = y;
}

void ScreenArt::showPlayfield() const { context_.playfieldLayer->visible = true; }
stage::Point ScreenArt::getScreenResolution() const { return {context_.stage->stageWidth(), context_.stage->stageHeight()}; }

void ScreenArt::showChildrenRecursive(bool show, stage::DisplayObject* object) {
    if (!object) return;
    object->visible = show;
    if (const auto* const container = dynamic_cast<const stage::Container*>(object))
        for (const auto& child : container->children()) showChildrenRecursive(show, child.get());
}

void ScreenArt::removeChild(std::string_view name, const stage::Container* container) {
    if (auto* const child = clips::FindChild::byName(name, container)) child->removeFromParent();
}

void ScreenArt::setFrame(stage::Clip* clip, std::string_view label, bool play) {
    if (!clip) return;
    if (play)
        clip->gotoAndPlay(label);
    else
        clip->gotoAndStop(label);
}

std::shared_ptr<reel::AnimList> ScreenArt::fadeDob(const std::shared_ptr<stage::DisplayObject>& object, double from, double to) const {
    if (!object) return nullptr;
    object->visible = true;
    const auto list = context_.animControl->attachAnimList(object.get(), object);
    reel::Fade::make(*list, from, to, {.dur = 500, .easing = reel::EASE_OUT});
    return list;
}

void ScreenArt::showSnapshot() {
    if (snapshot_) return;
    const auto still = std::make_shared<stage::Pixels>(context_.gamePlayableWidth, context_.gamePlayableHeight, 0xff000000);
    context_.topLayer->filters = {stage::Filter::blur(8, 8)};
    try {
        stage::drawInto(*still, *context_.topLayer);
    } catch (const std::exception&) {
        context_.log->info(".showSnapshot: could not draw snapshot");
    }
    context_.topLayer->filters.clear();
    snapshot_ = stage::Bitmap::make(stage::Picture::whole(still));
    context_.hudLayer->addChild(snapshot_);
}

void ScreenArt::hideSnapshot() {
    if (!snapshot_) return;
    context_.addClue("Hiding snapshot");
    std::exchange(snapshot_, nullptr)->removeFromParent();
}

}  // namespace screens
