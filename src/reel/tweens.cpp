#include "reel/tweens.h"

#include <utility>

#include "clips/recyclable.h"

namespace reel {

void Fade::apply() { dob().alpha = value(); }

void Rotate::apply() { dob().rotation = value(); }

void setBlur(stage::DisplayObject& dob, double blur) {
    dob.filters.resize(blur > 0 ? 1 : 0);
    if (blur > 0) dob.filters.front() = stage::Filter::blur(blur, blur);
}

void Blur::apply() { setBlur(dob(), value()); }

std::shared_ptr<Scale> Scale::make(AnimList& alist, double from, double to, const StepOptions& options, const ScaleOptions& scaleOptions) {
    const auto scale = Tween::make(alist, from, to, options);
    static_cast<ScaleOptions&>(*scale) = scaleOptions;
    return scale;
}

void Scale::start() {
    if (!alist->dob) return;
    const stage::Rect box = dob().localBounds();
    middle_ = {box.x + box.width / 2, box.y + box.height / 2};
    setScale(from);
}

void Scale::setScale(double scale) {
    if (horiz) dob().scaleX = scale;
    if (vert) dob().scaleY = scale;
}

void Scale::apply() {
    stage::DisplayObject& object = dob();
    const stage::Point before = object.matrix() * middle_;
    setScale(value());
    if (!center) return;
    const stage::Point after = object.matrix() * middle_;
    object.x += before.x - after.x;
    object.y += before.y - after.y;
}

bool Scale::step() {
    const bool finished = Normalizer::step();
    if (finished && onComplete && alist->dob) std::exchange(onComplete, nullptr)(dob());
    return finished;
}

std::shared_ptr<ColorShift> ColorShift::make(AnimList& alist, stage::Argb from, stage::Argb to, const StepOptions& options) {
    auto shift = std::make_shared<ColorShift>();
    shift->from = from;
    shift->to = to;
    shift->target_ = alist.dob;
    const auto container = std::dynamic_pointer_cast<stage::Container>(alist.dob);
    if (container && !std::dynamic_pointer_cast<clips::RecyclableShape>(container))
        shift->target_ = container->childCount() > 0 ? container->children().front() : nullptr;
    return add(alist, std::move(shift), options);
}

void ColorShift::apply() {
    if (!target_) return;
    stage::Argb colour = 0;
    for (const int shift : {16, 8, 0}) {
        const double start = (from >> shift) & 0xff, end = (to >> shift) & 0xff;
        colour |= static_cast<stage::Argb>(start * (1 - control) + end * control) << shift;
    }
    target_->setProperty("color", colour);
}

}  // namespace reel
