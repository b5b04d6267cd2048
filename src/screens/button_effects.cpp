#include "screens/button_effects.h"

#include "assets/simple_assets.h"
#include "frame/find_child.h"
#include "frame/recyclable.h"
#include "game/corvane_context.h"
#include "reel/anim_control.h"
#include "reel/path.h"

namespace screens::ButtonEffects {
namespace {

constexpr const char* effectName = "button effect";
const std::string sparkleFrame = "anim_btn_sparkle";

void endRunningEffect(const reel::AnimControl& control) {
    const reel::Anim* const effect = control.findAnimByName(effectName);
    if (!effect) return;
    reel::AnimList& list = *effect->alist;
    list.destroyDob();
    list.destroy(&control);
}

// Glitters from here to there, by the frames of its sheet.
void sparkle(const game::CorvaneContext& context, stage::Container& popup, stage::Point from, double toX, std::int64_t dur,
             std::int64_t wholeSheet) {
    constexpr double frames = 20;
    const auto star = frame::RecyclableBitmap::make(sparkleFrame + "0", &popup, context.assetHash);
    const double middle = star->width() / 2, speed = frames * static_cast<double>(dur) / static_cast<double>(wholeSheet);
    star->x = from.x - middle;
    star->y = from.y - star->height() / 2;
    const auto path = reel::Path::make(*context.pauseAnimControl->attachAnimList(star.get(), star), {toX - middle, star->y},
                                       {.dur = dur, .killDob = true});
    path->name = effectName;
    path->moveListener = [star = star.get(), speed, store = context.assetHash](const reel::Path& move) {
        star->picture = store->getBitmapData(sparkleFrame + std::to_string(static_cast<int>(move.control * speed)));
    };
}

}  // namespace

void makeButtonSparkle(const game::CorvaneContext& context, stage::Clip& button) {
    if (button.gotoAndPlay("idle")) return;
    const stage::DisplayObject* const mask = button.childByName("bg_mask");
    if (!mask || !context.assetHash->has(sparkleFrame + "0")) return;
    endRunningEffect(*context.pauseAnimControl);
    stage::Container& popup = *button.parent();  // the button itself must not grow by it
    const stage::Rect area = mask->bounds(popup);
    const double left = area.x + area.width * 0.1, right = area.x + area.width * 0.9;
    sparkle(context, popup, {right, area.y}, left, 500, 2000);
    sparkle(context, popup, {left, area.bottom()}, right, 700, 1500);
}

void makeButtonRollover(const game::CorvaneContext& context, stage::Clip& button) {
    if (button.gotoAndPlay("over")) return;
    stage::DisplayObject* const mask = frame::FindChild::byName("bg_mask", &button);
    if (!mask || !context.assetHash->has("img_shine")) return;
    reel::AnimControl& control = *context.pauseAnimControl;
    endRunningEffect(control);
    // The light passes behind a window, so that the button doesn't grow by what comes and goes.
    const stage::Rect area = mask->bounds(*mask->parent());
    const auto window = frame::RecyclableSprite::make(mask->parent(), "img_shine");
    const auto shine = frame::RecyclableBitmap::make("img_shine", window.get(), context.assetHash);
    shine->scaleX = shine->scaleY = area.height / shine->height();
    window->x = area.x;
    window->y = area.y;
    window->scrollRect = {shine->width(), 0, area.width, area.height};
    window->setMask(mask->shared());
    const auto list = control.attachAnimList(window.get(), window);
    reel::Path::make(*list, {-area.width, 0}, {.dur = 500, .easing = reel::EASE_IN, .killDob = true}, true)->name = effectName;
}

}  // namespace screens::ButtonEffects
