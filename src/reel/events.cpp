#include "reel/events.h"

#include <utility>

#include "base/numbers.h"
#include "base/text.h"
#include "clips/find_child.h"
#include "frame/hashtable.h"
#include "reel/anim_parser.h"
#include "reel/animate.h"
#include "stage/stage.h"

namespace reel {

bool AwaitedClick::heard(const std::shared_ptr<stage::DisplayObject>& dob) {
    if (!dob_ && dob) {
        dob_ = dob;
        dob->mouseEnabled = dob->buttonMode = true;
        if (const auto container = std::dynamic_pointer_cast<stage::Container>(dob)) container->mouseChildren = false;
        dob->addEventListener(stage::events::click, base::on<&AwaitedClick::click>(this));
    }
    return std::exchange(clicked_, false);
}

void AwaitedClick::stop() {
    if (const auto dob = std::exchange(dob_, nullptr)) dob->removeEventListener(stage::events::click, base::on<&AwaitedClick::click>(this));
}

std::shared_ptr<Dispatch> Dispatch::make(AnimList& alist, const frame::Services& context, Type type, std::string key, base::Value value,
                                         const StepOptions& options) {
    return alist.add(std::make_shared<Dispatch>(context, type, std::move(key), std::move(value)), options);
}

std::shared_ptr<Dispatch> Dispatch::makeEvent(const frame::Services& context, std::string key, base::Value value,
                                              const StepOptions& options) {
    return makeEvent(*context.animControl->attachAnimList(nullptr), context, std::move(key), std::move(value), options);
}

bool Dispatch::step() {
    if (onclick && !click_.heard(alist->dob)) return false;
    if (key_.empty()) return true;
    switch (type_) {
        case TYPE_EVENT:
            context_.dispatcher->dispatchKeyEvent(key_, value_);
            break;
        case TYPE_STATE:
            context_.gameState->setString(key_, value_.text());
            break;
        case TYPE_SETTING:
            context_.config->setString(key_, value_.text());
            break;
        case TYPE_NATIVE_EVENT:
            context_.stage->dispatchEvent(key_);
            break;
    }
    return true;
}

std::shared_ptr<Listen> Listen::make(AnimList& alist, const frame::Services& context, Type type, std::string key, base::Value value,
                                     const StepOptions& options) {
    return alist.add(std::make_shared<Listen>(context, type, std::move(key), std::move(value)), options);
}

void Listen::start() {
    if (type_ == TYPE_EVENT) context_.dispatcher->addKeyListener(key_, base::on<&Listen::hear>(this));
    if (type_ == TYPE_STATE) context_.gameState->addKeyListener(key_, base::on<&Listen::hear>(this));
    if (type_ == TYPE_NATIVE_EVENT) context_.stage->addEventListener(key_, base::on<&Listen::hearStage>(this));
}

void Listen::finish() {
    context_.dispatcher->removeKeyListener(key_, base::on<&Listen::hear>(this));
    context_.gameState->removeKeyListener(key_, base::on<&Listen::hear>(this));
    context_.stage->removeEventListener(key_, base::on<&Listen::hearStage>(this));
}

void Listen::hear(const std::string&, const base::Value& value) {
    heard_ = heard_ || value_.text().empty() || base::Value::looselyEqual(value_, value);
}

bool Listen::step() {
    if (heard_ && verbose) context_.log->info(".animate: event occurred - " + key_, this);
    return heard_;
}

std::shared_ptr<Counter> Counter::make(AnimList& alist, const frame::Services& context, std::string trigger, std::string key,
                                       base::Value value, int inc, int max, const StepOptions& options) {
    auto counter = std::make_shared<Counter>();
    counter->context_ = &context;
    counter->trigger_ = std::move(trigger);
    counter->key_ = std::move(key);
    counter->value_ = std::move(value);
    counter->inc = inc;
    counter->max = max;
    return alist.add(std::move(counter), options);
}

void Counter::start() { context_->dispatcher->addKeyListener(trigger_, base::on<&Counter::hear>(this)); }
void Counter::finish() { context_->dispatcher->removeKeyListener(trigger_, base::on<&Counter::hear>(this)); }

void Counter::hear() {
    if (count >= max) return;
    count += inc;
    if (const auto field = std::dynamic_pointer_cast<stage::TextField>(alist->dob)) field->setText(base::numberToText(std::int64_t{count}));
    if (count >= max && !key_.empty()) context_->dispatcher->dispatchKeyEvent(key_, value_);
}

std::shared_ptr<OnClick> OnClick::make(AnimList& alist, const frame::Services& context, std::string proto, std::string target,
                                       const StepOptions& options) {
    auto click = std::make_shared<OnClick>();
    click->context_ = &context;
    click->proto_ = std::move(proto);
    click->target_ = std::move(target);
    return alist.add(std::move(click), options);
}

bool OnClick::step() {
    if (!click_.heard(alist->dob)) return over();
    AnimControl& control = *alist->control;
    if (proto_.empty() || !control.parser) return true;
    const auto list = control.parser->findTarget(target_, control);
    if (target_.empty() || list) control.makeProto(proto_, list);
    return true;
}

std::shared_ptr<Set> Set::make(AnimList& alist, std::string key, std::string value, const StepOptions& options, std::string target) {
    auto set = std::make_shared<Set>();
    set->key_ = std::move(key);
    set->value_ = std::move(value);
    set->target_ = std::move(target);
    return alist.add(std::move(set), options);
}

std::shared_ptr<stage::DisplayObject> Set::object() const {
    if (target_.empty()) return alist->dob;
    const AnimControl& control = *alist->control;
    const bool inside = target_.starts_with('~');
    // The list of a scene has no object to look around from.
    const stage::DisplayObject* around =
        alist->dob || inside || !control.parser ? alist->dob.get() : control.parser->sceneOf(control).get();
    while (around && !inside && around->parent()) around = around->parent();
    const auto found = clips::FindChild::byName(target_.substr(inside), dynamic_cast<const stage::Container*>(around));
    return found ? found->shared() : nullptr;
}

bool Set::step() {
    if (key_ == "seq") {
        steerFrames();
        return true;
    }
    const auto object = this->object();
    if (!object) return true;
    const auto container = std::dynamic_pointer_cast<stage::Container>(object);
    const auto inner = container && container->childCount() > 0 ? container->children().front() : object;
    const auto text = std::dynamic_pointer_cast<stage::TextField>(inner);
    const auto bitmap = std::dynamic_pointer_cast<stage::Bitmap>(inner);
    if (key_ == "visible") {
        object->visible = value_ == "true";
    } else if (key_ == "x") {
        object->x = base::parseInt(value_);
    } else if (key_ == "y") {
        object->y = base::parseInt(value_);
    } else if (key_ == "alpha") {
        object->alpha = base::leadingReal(value_);
    } else if (key_ == "image" && bitmap) {
        if (const auto picture = alist->control->bitmap(value_)) bitmap->picture = picture;
    } else if (key_ == "text" && text) {
        text->setText(value_);
    } else if (key_ == "color" && text) {
        text->setTextColour(base::hexadecimal(value_));
    } else if (key_ == "anchor" && container) {
        const auto numbers = base::split(value_, ",");
        const auto at = [&](std::size_t i) { return double(base::parseInt(numbers[i])); };
        if (value_ == "center") inner->x = -inner->width() / 2, inner->y = -inner->height() / 2;
        if (numbers.size() == 2 || numbers.size() == 4) inner->x = at(0), inner->y = at(1);
        if (numbers.size() == 4) container->x = at(2), container->y = at(3);
    } else if (key_ == "pause") {
        AnimList* const list = target_.empty() ? alist : alist->control->findAnimList(*object).get();
        if (list) list->paused = value_ == "true";
    }
    return true;
}

void Set::steerFrames() {
    const auto animate = alist->findAnimByType<Animate>();
    if (!animate) return;
    const auto parts = base::split(value_, ",");
    if (value_ == "destroy") {
        animate->destroy();
    } else if (value_.empty() || value_ == "pause" || value_ == "continue") {
        animate->pause(value_ != "continue");
    } else if (parts.size() == 1) {
        animate->setFrame(base::parseInt(value_));
    } else if (parts.size() == 4 && alist->control->bitmapAssets) {
        animate->setSeq(makeSeq(*alist->control->bitmapAssets, parts[0], base::parseInt(parts[1]), base::parseInt(parts[2])),
                        base::parseInt(parts[3]));
    }
}

std::shared_ptr<Var> Var::make(AnimList& alist, const frame::Services& context, std::string key, std::string value, std::string type,
                               const StepOptions& options) {
    auto var = std::make_shared<Var>();
    var->variables_ = context.animVars;
    var->key_ = std::move(key);
    var->value_ = std::move(value);
    var->type_ = std::move(type);
    return alist.add(std::move(var), options);
}

bool Var::step() {
    if (key_.empty()) return true;
    if (type_ == "int")
        variables_->setInt(key_, base::parseInt(value_));
    else if (type_ == "float")
        variables_->setNumber(key_, base::leadingReal(value_));
    else
        variables_->setString(key_, value_);
    return true;
}

}  // namespace reel
