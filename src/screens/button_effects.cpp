#include "screens/button_effects.h"

#include <cmath>

#include "assets/simple_assets.h"
#include "base/numbers.h"
#include "clips/find_child.h"
#include "clips/recyclable.h"
#include "game/corvane_context.h"
#include "reel/anim_control.h"
#include "reel/events.h"
#include "reel/path.h"
#include "stage/painter.h"

namespace screens::ButtonEffects {
namespace {

const std::string sparkleFrame = "anim_btn_sparkle";

std::shared_ptr<reel::AnimList> makeEffect(const game::CorvaneContext& context, const std::shared_ptr<stage::DisplayObject>& light) {
    const auto list = context.pauseAnimControl->attachAnimList(light.get(), light);
    reel::Listen::make(*list, context.systemContext, reel::Listen::TYPE_EVENT, CANCEL_BUTTON_FX, {}, {.killDob = true});
    return list;
}

// As much of the button as has colour.
std::shared_ptr<stage::Bitmap> shapeOf(const stage::Container& button) {
    const stage::Rect area = button.localBounds();
    if (area.empty()) return nullptr;
    const auto pixels = std::make_shared<stage::Pixels>(base::toInt32(std::ceil(area.width)), base::toInt32(std::ceil(area.height)));
    stage::drawInto(*pixels, button, stage::Matrix::translation(-area.x, -area.y));
    const auto shape = stage::Bitmap::make(stage::Picture::whole(pixels));
    shape->name = "bg_mask_dynamic";
    return shape;
}

// Glitters from here to there, by the frames of its sheet.
void sparkle(const game::CorvaneContext& context, stage::Container& popup, stage::Point from, double toX, std::int64_t dur,
             std::int64_t wholeSheet) {
    constexpr double frames = 20;
    const auto star = clips::RecyclableBitmap::make(sparkleFrame + "0", &popup, context.assetHash);
    const double middle = star->width() / 2, speed = frames * static_cast<double>(dur) / static_cast<double>(wholeSheet);
    star->x = from.x - middle;
    star->y = from.y - star->height() / 2;
    const auto path = reel::Path::make(*makeEffect(context, star), {toX - middle, star->y}, {.dur = dur, .killDob = true});
    path->moveListener = [star = star.get(), speed, store = context.assetHash](const reel::Path& move) {
        star->picture = store->getBitmapData(sparkleFrame + std::to_string(static_cast<int>(move.control * speed)));
    };
}

}  // namespace

void makeButtonSparkle(const game::CorvaneContext& context, stage::Clip& button, bool newEffects) {
    if (!newEffects && button.gotoAndPlay("idle")) return;
    const stage::DisplayObject* const mask = button.childByName("bg_mask");
    if (!mask || !context.assetHash->has(sparkleFrame + "0")) return;
    context.dispatcher->dispatchKeyEvent(CANCEL_BUTTON_FX);
    stage::Container& popup = *button.parent();  // the button itself must not grow by it
    const stage::Rect area = mask->bounds(popup);
    const double left = area.x + area.width * 0.1, right = area.x + area.width * 0.9;
    sparkle(context, popup, {right, area.y}, left, 500, 2000);
    sparkle(context, popup, {left, area.bottom()}, right, 700, 1500);
}

void makeButtonRollover(const game::CorvaneContext& context, stage::Container& button, bool newEffects, bool makeMask) {
    auto* const clip = dynamic_cast<stage::Clip*>(&button);
    if (!newEffects && clip && clip->gotoAndPlay("over")) return;
    stage::DisplayObject* const drawn = clips::FindChild::byName("bg_mask", &button);
    if ((!drawn && !makeMask) || !context.assetHash->has("img_shine")) return;
    context.dispatcher->dispatchKeyEvent(CANCEL_BUTTON_FX);
    const std::shared_ptr<stage::DisplayObject> mask = drawn ? drawn->shared() : shapeOf(button);
    if (!mask) return;

    // The light passes behind a window, so that the button doesn't grow by what comes and goes.
    const stage::Rect area = drawn ? mask->bounds(*mask->parent()) : button.localBounds();
    const auto window = clips::RecyclableSprite::make(drawn ? mask->parent() : &button, "img_shine");
    window->x = std::trunc(area.x);
    window->y = std::trunc(area.y);
    window->scrollRect = {0, 0, area.width, area.height};
    const auto shine = clips::RecyclableBitmap::make("img_shine", window.get(), context.assetHash);
    shine->scaleX = shine->scaleY = area.height / shine->height();
    shine->x = -shine->width();
    if (!drawn) window->addChild(mask);
    window->setMask(mask);
    const double way = area.width + shine->width();
    reel::Path::make(*makeEffect(context, window), {window->x, window->y}, {.dur = 500, .easing = reel::EASE_IN, .killDob = true})
        ->moveListener = [shine = shine.get(), way](const reel::Path& move) { shine->x = way * move.control - shine->width(); };
}

void makeButtonRollout(stage::Clip& button, bool newEffects) {
    if (!newEffects) button.gotoAndPlay("out");
}

}  // namespace screens::ButtonEffects
