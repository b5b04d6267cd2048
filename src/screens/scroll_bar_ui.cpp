#include "screens/scroll_bar_ui.h"

#include <algorithm>

#include "assets/ui_factory.h"
#include "base/numbers.h"
#include "clips/find_child.h"
#include "game/corvane_context.h"
#include "screens/view_master.h"

namespace screens {
namespace {

constexpr int hiddenOverflow = 20;  // nobody needs a bar for so little

void putTop(stage::DisplayObject& object, stage::Point corner) {
    const stage::Rect now = object.bounds(*object.parent());
    object.x += corner.x - now.x;
    object.y += std::round(corner.y - now.y);
}

}  // namespace

ScrollBarUI::ScrollBarUI(const game::CorvaneContext& context)
    : buttonScrollDistance(1.25 / context.artAssetScaleFactor),
      buttonScrollSpeed(16 / context.artAssetScaleFactor),
      views_(*context.viewMaster),
      time_(*context.platform->time) {}

std::shared_ptr<ScrollBarUI> ScrollBarUI::make(game::CorvaneContext& context, std::shared_ptr<ScrollContainer> list, Look look) {
    if (!list || !list->parent()) {
        context.log->error("Expecting valid ScrollContainer and ScrollBar.");
        return nullptr;
    }
    const std::shared_ptr<ScrollBarUI> bar(new ScrollBarUI(context));
    bar->parts_ = context.uiFactory->getNewMovieClip(look.librarySymbol);  // two popups may show one at the same time
    bar->thumb_ = clips::FindChild::byName<stage::Container>("btn_scroll", bar->parts_.get());
    bar->track_ = clips::FindChild::byName<stage::Container>("scroll_bar", bar->parts_.get());
    bar->list_ = std::move(list);
    bar->look = std::move(look);
    if (!bar->thumb_ || !bar->track_) return nullptr;

    bar->track_->knowsPlaces = true;  // who misses the thumb there doesn't mean the list beside it
    bar->thumbLength_ = bar->thumb_->displayHeight();
    bar->thumb_->mouseChildren = false;
    bar->thumb_->buttonMode = true;
    bar->thumb_->addEventListener(stage::events::mouseDown, base::on<&ScrollBarUI::press>(bar));
    bar->list_->addEventListener(ScrollContainer::MOVED, base::on<&ScrollBarUI::moved>(bar));
    bar->list_->addEventListener(stage::events::resize, base::on<&ScrollBarUI::reposition>(bar));
    // Over an object it is heard on the way down and up, and counts twice.
    for (const bool capture : {true, false})
        context.stage->addEventListener(stage::events::mouseWheel, base::on<&ScrollBarUI::wheel>(bar), capture);
    bar->addEventListener(stage::events::enterFrame, base::on<&ScrollBarUI::passTime>(bar));
    bar->list_->parent()->addChild(bar);
    bar->reposition();
    return bar;
}

void ScrollBarUI::reposition() {
    parts_->removeFromParent();
    if (base::toInt32(list_->height()) + hiddenOverflow >= base::toInt32(list_->actualHeight())) return;
    addChild(parts_);
    const double length = list_->height() + look.offsetBottom - look.offsetTop;
    track_->setHeight(length);
    putTop(*track_, {list_->x + list_->width() + look.offsetRight, list_->y + look.offsetTop});
    if (look.autoSize) thumb_->setHeight(std::max(thumbLength_, length * list_->height() / list_->actualHeight()));
    moved();
}

double ScrollBarUI::fraction() const {
    const double range = list_->scrollRange();
    return range > 0 ? list_->scrollPosOnAxis() / range : 0;
}

void ScrollBarUI::setFraction(double fraction) {
    if (!std::isnan(fraction)) list_->setScrollPosOnAxis(std::clamp(fraction, 0.0, 1.0) * list_->scrollRange());
}

void ScrollBarUI::tweenFraction(double fraction) {
    if (tweenDuration > 0)
        glide_ = {this->fraction(), std::clamp(fraction, 0.0, 1.0), now()};
    else
        setFraction(fraction);
}

void ScrollBarUI::moved() {
    const stage::Rect track = track_->bounds(*parts_);
    putTop(*thumb_, {track.x, track.y + fraction() * way()});
    thumb_->visible = true;
    lastMove_ = now();
}

double ScrollBarUI::way() const { return track_->displayHeight() - thumb_->displayHeight(); }

void ScrollBarUI::press(stage::Event& event) {
    glide_.reset();
    from_ = parts_->toLocal(event.position).y;
    fractionThere_ = fraction();
    drag_ = PointerDrag::make(*thumb_, base::on<&ScrollBarUI::drag>(this));
    drag_->hold();
}

void ScrollBarUI::drag(stage::Event& event) {
    if (way() > 0) setFraction(fractionThere_ + (parts_->toLocal(event.position).y - from_) / way());
}

// The wheel moves the thumb, by a unit for each line that it tells. A short list would hardly move by that: it goes on by so many
// lines of text.
void ScrollBarUI::wheel(stage::Event& event) {
    constexpr double line = 16;
    if (!stage() || views_.isCovered(*this) || way() <= 0) return;
    glide_.reset();
    setFraction(fraction() - event.delta / globalMatrix().scale().y * std::max(1 / way(), line / list_->scrollRange()));
}

void ScrollBarUI::connectStepButtons(stage::DisplayObject& previous, stage::DisplayObject& next) {
    previous.buttonMode = next.buttonMode = true;
    previous.addEventListener(stage::events::mouseDown, base::on<&ScrollBarUI::pressPrevious>(this));
    next.addEventListener(stage::events::mouseDown, base::on<&ScrollBarUI::pressNext>(this));
}

void ScrollBarUI::hold(const stage::Event& event, int direction) {
    if (!stage()) return;
    // Quick taps add up: each goes on from where the last one leads.
    tweenFraction((glide_ ? glide_->to : fraction()) + direction * partOf(buttonScrollDistance));
    direction_ = direction;
    heldSince_ = now();
    hold_ = PointerDrag::make(*event.currentTarget, {}, base::on<&ScrollBarUI::letGo>(this));
}

double ScrollBarUI::partOf(double inches) const {
    const double range = list_->scrollRange();
    return range > 0 ? inches * stage()->dotsPerInch / range : 0;
}

void ScrollBarUI::passTime() {
    const double time = now(), passed = time - std::exchange(lastFrame_, time);
    if (list_->isScrolling()) glide_.reset();  // the finger has it now
    if (glide_) {
        const Glide glide = *glide_;
        const double left = std::max(0.0, 1 - (time - glide.since) / tweenDuration);
        if (left == 0) glide_.reset();
        setFraction(glide.to - (glide.to - glide.from) * left * left);
    } else if (direction_ != 0 && time - heldSince_ >= buttonScrollDelay) {
        setFraction(fraction() + direction_ * partOf(passed * buttonScrollSpeed));
    }
    const bool dragged = drag_ && drag_->holds();
    if (dragged) lastMove_ = time;
    if (look.autoHide && time - lastMove_ >= autoHideDelay) thumb_->visible = false;
}

void ScrollBarUI::destroy() {
    drag_ = hold_ = nullptr;
    removeFromParent();
}

}  // namespace screens
