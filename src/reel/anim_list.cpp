#include "reel/anim_list.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

#include "base/log.h"
#include "base/take_out.h"
#include "reel/anim_control.h"

namespace reel {

void Anim::leaveList() {
    AnimList* const list = std::exchange(alist, nullptr);
    if (!list) return;
    --list->alive_;
    list->tryDestroy();
}

std::shared_ptr<AnimList> AnimList::make(Owner owner, std::shared_ptr<stage::DisplayObject> dob, AnimControl& control) {
    const std::shared_ptr<AnimList> made(new AnimList);
    made->owner = owner;
    made->dob = std::move(dob);
    made->control = &control;
    ++control.makes_;
    return made;
}

AnimList::~AnimList() {
    for (const auto& anim : list_)
        if (anim->alist == this) anim->alist = nullptr;
}

void AnimList::append(std::shared_ptr<Anim> anim) {
    anim->alist = this;
    list_.push_back(anim);
    ++alive_;
    if (!ended_) return;
    base::Trace::write(base::LogLevel::warning, "a list that has ended can't play " + base::className(*anim));
    anim->destroy(this);
}

std::shared_ptr<AnimList> AnimList::addNested(std::shared_ptr<stage::DisplayObject> dob) {
    const auto list = make({}, std::move(dob), *control);
    list->keepAlive = true;
    return add(list);
}

bool AnimList::animate() {
    if (paused) return false;
    Then then = Then::next;
    ++depth_;
    for (std::size_t i = 0; i < list_.size() && then == Then::next; ++i) {
        const std::shared_ptr<Anim> anim = list_[i];
        if (anim->alist == this) then = anim->turn();
    }
    --depth_;
    tryDestroy();
    return ended_ || then == Then::endList;
}

Anim::Then AnimList::turn() {
    if (animate()) destroy(this);
    return Then::next;
}

void AnimList::destroy(Owner destroyer) {
    if (owner && destroyer != owner && !destroyer.mayDestroyAll())
        throw std::logic_error("Only the animlist itself or the owner of the animlist can call destroy");
    if (std::exchange(ended_, true)) return;
    const auto self = shared_from_this();
    clearAnims(true);
    owner = {};
    dob = nullptr;
    AnimControl* const runner = std::exchange(control, nullptr);
    ++runner->destroys_;
    if (alist)
        leaveList();
    else
        runner->sweep();
}

void AnimList::clearAnims(bool clearLists) {
    if (alive_ == 0) return;
    const auto self = shared_from_this();
    ++depth_;
    for (std::size_t i = list_.size(); i-- > 0;) {
        const std::shared_ptr<Anim> anim = list_[i];
        if (anim->alist != this) continue;
        const auto nested = clearLists ? nullptr : dynamic_cast<AnimList*>(anim.get());
        if (nested)
            nested->clearAnims();
        else
            anim->destroy(this);
    }
    --depth_;
    tryDestroy();
}

void AnimList::tryDestroy() {
    if (depth_ > 0) return;                    // after the running frame
    std::vector<std::shared_ptr<Anim>> ended;  // let go of last: the end of a step may end others of this list
    if (alive_ < list_.size()) ended = base::takeOut(list_, [this](const auto& anim) { return anim->alist != this; });
    if (alive_ == 0 && !keepAlive) destroy(this);
}

void AnimList::destroyDob() {
    if (const auto object = std::exchange(dob, nullptr)) object->removeFromParent();
}

void AnimList::hflip() {
    for (const auto& anim : list_)
        if (const auto mirrored = dynamic_cast<IHflip*>(anim.get()); mirrored && anim->alist == this) mirrored->hflip();
}

Anim* AnimList::find(const std::function<bool(const Anim&)>& wanted) const {
    for (const auto& anim : list_) {
        if (anim->alist != this) continue;
        if (wanted(*anim)) return anim.get();
        if (const auto nested = dynamic_cast<const AnimList*>(anim.get()))
            if (Anim* const found = nested->find(wanted)) return found;
    }
    return nullptr;
}

std::shared_ptr<AnimList> AnimList::findAnimList(const stage::DisplayObject& dob) const {
    Anim* const found = find([&](const Anim& anim) {
        const auto nested = dynamic_cast<const AnimList*>(&anim);
        return nested && nested->dob.get() == &dob;
    });
    return found ? std::static_pointer_cast<AnimList>(found->shared_from_this()) : nullptr;
}

Anim* AnimList::findAnimByName(std::string_view name) const {
    return find([&](const Anim& anim) { return anim.name == name; });
}

}  // namespace reel
