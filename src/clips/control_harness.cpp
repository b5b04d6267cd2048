/*
 * Each hookup goes into one vector as a record that knows how to undo itself, and the end of a
 * view works through that vector from the back. Records refer to stage objects and lists weakly,
 * so keeping books doesn't keep them alive; a bus is held by plain pointer and has to outlive its
 * records. The remove methods take out single records early, by way of releaseFirst. The
 * destructor ends in destroy, which may therefore run a second time and then finds nothing left to
 * do.
 */
#include "clips/control_harness.h"

#include <algorithm>
#include <utility>

#include "base/log.h"
#include "frame/gtimer_manager.h"
#include "frame/system_context.h"
#include "reel/anim_control.h"

namespace clips {

void ControlHarness::EventBinding::release() const {
    if (const auto object = dispatcher.lock()) object->removeEventListener(type, listener);
}

void ControlHarness::ChildBinding::release() const {
    // The recorded parent is only compared, never followed, so it may be gone by now.
    if (const auto object = child.lock(); object && object->parent() == parent) object->removeFromParent();
}

void ControlHarness::AnimBinding::release() const {
    // A list that has moved on to another object fails this comparison and is left running.
    if (const auto alist = list.lock(); alist && alist->dob.get() == dob) alist->destroy(alist.get());
}

void ControlHarness::addEventListener(std::string_view type, stage::EventListener listener, stage::DisplayObject* dispatcher) {
    if (type.empty() || !listener || !dispatcher)
        return context_.log->error(".addEventListener: could not add listener for type ( " + std::string(type) + " )", this);
    // The dispatcher gets the listener first, since the next line moves it into the record.
    dispatcher->addEventListener(type, listener);
    bindings_.push_back(EventBinding{std::string(type), std::move(listener), dispatcher->shared()});
}

void ControlHarness::removeEventListener(std::string_view type, const stage::EventListener& listener, stage::DisplayObject* dispatcher) {
    if (type.empty() || !listener || !dispatcher)
        return context_.log->error(".removeEventListener: could not remove listener for type ( " + std::string(type) + " )", this);
    // This also reaches a listener that was hooked up without the harness and so has no record.
    dispatcher->removeEventListener(type, listener);
    releaseFirst<EventBinding>([&](const EventBinding& binding) {
        // The dispatcher is part of the match because one listener may hang on several objects.
        // One that has died gives null here, which can't match, as null was turned away above.
        return binding.type == type && binding.listener == listener && binding.dispatcher.lock().get() == dispatcher;
    });
}

void ControlHarness::addKeyListener(std::string_view key, frame::KeyDispatcher::Listener listener, frame::KeyDispatcher* bus) {
    if (key.empty() || !listener)
        return context_.log->error(".addKeyListener: could not add listener for key ( " + std::string(key) + " )", this);
    // The default is settled before the record is made, so that release and removeKeyListener deal
    // with the real bus and not with null.
    if (!bus) bus = context_.dispatcher;
    bus->addKeyListener(key, listener);
    bindings_.push_back(KeyBinding{std::string(key), std::move(listener), bus});
}

void ControlHarness::removeKeyListener(std::string_view key, const frame::KeyDispatcher::Listener& listener, frame::KeyDispatcher* bus) {
    if (key.empty() || !listener)
        return context_.log->error(".removeKeyListener: could not remove listener for type ( " + std::string(key) + " )", this);
    // Without the same default as in addKeyListener, a null bus would match no record.
    if (!bus) bus = context_.dispatcher;
    bus->removeKeyListener(key, listener);
    releaseFirst<KeyBinding>(
        [&](const KeyBinding& binding) { return binding.key == key && binding.listener == listener && binding.bus == bus; });
}

std::shared_ptr<stage::DisplayObject> ControlHarness::addChild(std::shared_ptr<stage::DisplayObject> child, stage::Container* container) {
    // Without a container the child must already have a parent; then it is only recorded, with the
    // parent that it has now.
    if (child && container) container->addChild(child);
    if (child && child->parent())
        bindings_.push_back(ChildBinding{child, child->parent()});
    else
        context_.log->error(".addChild: child and child.parent must be non-null -> " + (child ? child->name : ""), this);
    return child;
}

// Works from the records alone: a child that was never recorded stays where it is.
void ControlHarness::removeChild(const stage::DisplayObject& child) {
    releaseFirst<ChildBinding>([&](const ChildBinding& binding) { return binding.child.lock().get() == &child; });
}

std::shared_ptr<reel::AnimList> ControlHarness::attachAnimList(const std::shared_ptr<stage::DisplayObject>& dob, bool keepAlive) {
    if (!dob) {
        context_.log->error(".attachAnimList: could not attach animlist to null", this);
        return nullptr;
    }
    const auto list = context_.animControl->attachAnimList(this, dob, keepAlive);
    registerAnimList(list);
    return list;
}

void ControlHarness::registerAnimList(const std::shared_ptr<reel::AnimList>& list) {
    if (!list || !list->dob) return context_.log->error(".registerAnimList: alist.dob is null", this);
    bindings_.push_back(AnimBinding{list, list->dob.get()});
}

// The callback is used only when the timer is made. A later call with the number from the first
// one resumes that timer with the new interval and drops the callback it was given.
int ControlHarness::activateIdleButtonTimer(int timerId, base::Callback<void()> callback, std::int64_t interval) {
    if (timerId == -1)
        timerId = context_.gtimerManager->timerCreateStarted(interval, true, std::move(callback));
    else
        context_.gtimerManager->timerResume(timerId, interval);
    return idleButtonTimerId_ = timerId;
}

void ControlHarness::deactiveIdleButtonTimer() {
    // Paused and not ended, because the popup still holds the number and may resume the timer when
    // it shows again.
    if (idleButtonTimerId_ != -1) context_.gtimerManager->timerPause(idleButtonTimerId_);
}

template <class Kind, class Match>
void ControlHarness::releaseFirst(Match matches) {
    const auto found = std::find_if(bindings_.begin(), bindings_.end(), [&](const Binding& binding) {
        // Gives null for a record of another kind, so matches sees only its own.
        const auto* record = std::get_if<Kind>(&binding);
        return record && matches(*record);
    });
    if (found == bindings_.end()) return;
    // The record leaves the vector before it is released: what release sets off may come back to
    // the harness and change the vector, which would make the iterator invalid.
    const Binding binding = std::move(*found);
    bindings_.erase(found);
    std::get<Kind>(binding).release();
}

void ControlHarness::releaseBindings() {
    // Asks anew each time, so a record that is added during a release is released as well.
    while (!bindings_.empty()) {
        const Binding last = std::move(bindings_.back());
        bindings_.pop_back();
        std::visit([](const auto& binding) { binding.release(); }, last);
    }
}

void ControlHarness::destroy() {
    // Null when called from the destructor, where nobody owns the harness any more.
    const auto self = weak_from_this().lock();  // the listener may let go of it
    // The listener is taken out before it runs, so a call of destroy from within it doesn't run it
    // again.
    if (const auto listener = std::exchange(destroyListener, nullptr)) base::guard("end of a view", listener);
    releaseBindings();
    deactiveIdleButtonTimer();
    idleButtonTimerId_ = -1;
    if (const auto layer = std::exchange(topLayer, nullptr)) layer->removeFromParent();
}

}  // namespace clips
