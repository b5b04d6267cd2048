#include "screens/scroll_bar_ui.h"

#include "assets/ui_factory.h"
#include "base/numbers.h"
#include "frame/find_child.h"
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

std::shared_ptr<ScrollBarUI> ScrollBarUI::make(game::CorvaneContext& context, std::shared_ptr<ScrollContainer> list, Look look) {
    const std::shared_ptr<ScrollBarUI> bar(new ScrollBarUI(*context.viewMaster));
    bar->parts_ = context.uiFactory->getNewMovieClip(look.librarySymbol);  // two popups may show one at the same time
    bar->thumb_ = frame::FindChild::byName<stage::Container>("btn_scroll", bar->parts_.get());
    bar->track_ = frame::FindChild::byName("scroll_bar", bar->parts_.get());
    bar->list_ = std::move(list);
    bar->look_ = std::move(look);
    if (!bar->thumb_ || !bar->track_) return nullptr;

    bar->thumb_->mouseChildren = false;
    bar->thumb_->buttonMode = true;
    bar->thumb_->addEventListener(stage::events::mouseDown, base::on<&ScrollBarUI::press>(bar));
    bar->list_->addEventListener(ScrollContainer::MOVED, base::on<&ScrollBarUI::placeThumb>(bar));
    bar->list_->addEventListener(stage::events::resize, base::on<&ScrollBarUI::reposition>(bar));
    // Over an object it is heard on the way down and up, and counts twice.
    for (const bool capture : {true, false})
        context.stage->addEventListener(stage::events::mouseWheel, base::on<&ScrollBarUI::wheel>(bar), capture);
    bar->list_->parent()->addChild(bar);
    bar->reposition();
    return bar;
}

void ScrollBarUI::reposition() {
    parts_->removeFromParent();
    if (base::toInt32(list_->height()) + hiddenOverflow >= base::toInt32(list_->actualHeight())) return;
    addChild(parts_);
    track_->setHeight(list_->height() + look_.offsetBottom - look_.offsetTop);
    putTop(*track_, {list_->x + list_->width() + look_.offsetRight, list_->y + look_.offsetTop});
    placeThumb();
}

double ScrollBarUI::fraction() const {
    const double range = list_->scrollRange();
    return range > 0 ? list_->scrollPosOnAxis() / range : 0;
}

void ScrollBarUI::placeThumb() {
    const stage::Rect track = track_->bounds(*parts_);
    putTop(*thumb_, {track.x, track.y + fraction() * way()});
}

double ScrollBarUI::way() const { return track_->displayHeight() - thumb_->displayHeight(); }

void ScrollBarUI::press(stage::Event& event) {
    from_ = parts_->toLocal(event.position).y;
    fractionThere_ = fraction();
    drag_ = PointerDrag::make(*thumb_, base::on<&ScrollBarUI::drag>(this));
    drag_->hold();
}

void ScrollBarUI::drag(stage::Event& event) { scrollTo(fractionThere_ + (parts_->toLocal(event.position).y - from_) / way()); }

void ScrollBarUI::wheel(stage::Event& event) {
    if (stage() && !views_.isCovered(*this)) scrollTo(fraction() - event.delta / globalMatrix().scale().y / way());
}

void ScrollBarUI::scrollTo(double fraction) {
    if (way() > 0) list_->setScrollPosOnAxis(fraction * list_->scrollRange());
}

void ScrollBarUI::destroy() {
    drag_ = nullptr;
    removeFromParent();
}

}  // namespace screens
