#include "reel/carousel.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "clips/find_child.h"
#include "frame/hashtable.h"
#include "reel/anim_parser.h"
#include "reel/path.h"

namespace reel {

std::shared_ptr<Carousel> Carousel::make(AnimList& alist, const frame::Services& context, std::string prefix, int spacing,
                                         const StepOptions& options) {
    auto carousel = std::make_shared<Carousel>();
    carousel->context_ = &context;
    carousel->prefix_ = std::move(prefix);
    carousel->spacing_ = spacing;
    return alist.add(std::move(carousel), options);
}

void Carousel::start() {
    if (!dob().scrollRect) return context_->log->warning("Carousel.animate: no scroll rect found", this);
    context_->dispatcher->addKeyListener("close.carousel", base::on<&Carousel::hearClose>(this));
    for (const auto& [name, button] : {std::pair{"Prev", &previous_}, {"Next", &next_}, {"Exit", &exit_}})
        if (const auto found = clips::FindChild::byName(prefix_ + name, dob().parent())) button->dob = found->shared();
    scroll_ = dob().scrollRect->x;
    page_ = dob().scrollRect->width;
    addItems();
}

bool Carousel::step() {
    if (!dob().scrollRect) return true;
    if (previous_.clicked()) pan(scroll_ - page_);
    if (next_.clicked()) pan(scroll_ + page_);
    if (exit_.clicked()) close(prefix_ + "Done");
    return false;
}

void Carousel::addItems() {
    const auto strip = std::dynamic_pointer_cast<stage::Container>(alist->dob);
    const auto items = std::static_pointer_cast<AnimList>(alist->shared_from_this());
    int x = 10;
    for (const std::string& type : base::split(context_->animVars->getString(prefix_ + "Items"), " ")) {
        if (type.empty()) continue;
        context_->animVars->setString("rackItemType", type);
        context_->animVars->setInt("rackItemX", x);
        alist->control->makeProto(prefix_ + "Item", items, strip);  // the items end with the carousel
        x += spacing_;
    }
    farthest_ = x - page_;
}

void Carousel::pan(double to) {
    to = std::min(farthest_, std::max(0.0, to));
    if (std::exchange(scroll_, to) != to) Path::make(*alist, {to, dob().scrollRect->y}, {.dur = 250}, true);
}

void Carousel::hearClose(const std::string&, const base::Value& value) { close(value.isText() ? value.text() : prefix_ + "Done"); }

void Carousel::close(const std::string& proto) {
    AnimControl& control = *alist->control;
    if (!proto.empty()) control.makeProto(proto);
    const auto list = control.parser->findTarget(prefix_, control);
    destroy();
    if (list) {
        list->destroyDob();
        list->destroy(&control);
    }
}

void Carousel::finish() {
    context_->dispatcher->removeKeyListener("close.carousel", base::on<&Carousel::hearClose>(this));
    for (Button* const button : {&previous_, &next_, &exit_}) button->click.stop();
}

}  // namespace reel
