#include "reel/emit.h"

#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "base/text.h"
#include "clips/find_child.h"
#include "frame/hashtable.h"
#include "platform/platform.h"
#include "reel/anim_parser.h"

namespace reel {

std::shared_ptr<Emit> Emit::make(AnimList& alist, const frame::Services& context, std::string proto, const StepOptions& options,
                                 const EmitOptions& emitOptions) {
    auto emit = std::make_shared<Emit>();
    emit->context_ = &context;
    emit->proto_ = std::move(proto);
    emit->options_ = emitOptions;
    const auto numbers = base::split(emitOptions.place, ",");
    const auto at = [&](std::size_t i) { return i < numbers.size() ? double(base::parseInt(numbers[i])) : 0; };
    if (emitOptions.place == "cursor") {
        emit->place_ = Place::cursor;
    } else if (numbers.size() == 2 || numbers.size() > 3) {
        emit->place_ = Place::zone;
        emit->zone_ = {at(0), at(1), at(2), at(3)};
    } else if (const std::size_t colon = emitOptions.place.find(':'); numbers.size() == 1 && colon != std::string::npos && alist.control) {
        emit->placer_ = alist.control->getPlacer(emitOptions.place.substr(0, colon));
        emit->placerParms_ = emitOptions.place.substr(colon + 1);
        if (emit->placer_) emit->place_ = Place::placer;
    }
    return alist.add(std::move(emit), options);
}

void Emit::hflip() { zone_.x = -zone_.x; }

bool Emit::step() {
    if (next_ <= time()) {
        next_ += options_.gap;
        for (int i = 0; i < options_.vol && !ended(); ++i) emit();
    }
    return dur >= 0 && time() > stime + wait + dur;
}

stage::Point Emit::placeOf(const stage::DisplayObject& dob) {
    stage::Point place{dob.x + zone_.x, dob.y + zone_.y};
    if (place_ == Place::placer) {
        place = placer_(dob, placerParms_);
    } else if (place_ == Place::cursor && dob.stage() && dob.parent()) {
        place = dob.parent()->toLocal(dob.stage()->pointer());
    } else {
        place.x += std::floor(context_->platform->random->next() * zone_.width);
        place.y += std::floor(context_->platform->random->next() * zone_.height);
    }
    return {std::trunc(place.x), std::trunc(place.y)};
}

void Emit::emit() {
    AnimControl& control = *alist->control;
    if (!control.parser) return;
    const std::string name = control.parser->values.text(proto_);
    stage::Point place;
    if (place_ != Place::none) {
        place = placeOf(dob());
        context_->animVars->setInt("emitX", base::toInt32(place.x));
        context_->animVars->setInt("emitY", base::toInt32(place.y));
    }
    const auto into = control.parser->findTarget(options_.target, control);
    if (!into && !options_.target.empty()) return;
    const auto layer = clips::FindChild::byName<stage::Container>(options_.layer, context_->topLayer.get());
    const auto made = control.makeProto(name, into, layer ? std::static_pointer_cast<stage::Container>(layer->shared()) : nullptr);
    if (place_ == Place::none || !made || !made->dob) return;
    made->dob->x = place.x;
    made->dob->y = place.y;
}

}  // namespace reel
