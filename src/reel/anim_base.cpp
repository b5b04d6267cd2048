#include "reel/anim_base.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

#include "base/log.h"
#include "reel/anim_control.h"

namespace reel {

std::int64_t AnimBase::time() const { return alist && alist->control ? alist->control->time : 0; }
std::int64_t AnimBase::getElapsedTime() const { return alist ? time() - stime : 0; }
std::int64_t AnimBase::getTimeRemaining() const { return alist ? stime + wait - time() : 0; }

stage::DisplayObject& AnimBase::dob() const {
    if (!alist || !alist->dob) throw std::runtime_error("the list has no display object");
    return *alist->dob;
}

bool AnimBase::animate() {
    if (stime == 0) stime = time();
    if (wait < 0 || time() < stime + wait) {
        waiting();
        return false;
    }
    if (!started_) start();
    started_ = true;
    return !ended_ && step();
}

Anim::Then AnimBase::turn() {
    AnimControl& control = *alist->control;
    bool finished = false;
    try {
        finished = animate();
        failed_ = false;
    } catch (...) {
        control.reportError(*this);
        gaveUp_ = std::exchange(failed_, true);
    }
    if (ended_) return Then::next;
    if (gaveUp_) return end();
    const bool again = finished && runsAgain();
    if (again && repeat > 0) --repeat;
    if (again) doLoop();
    if (!finished || again) return block ? Then::hold : Then::next;
    return end();
}

void AnimBase::doLoop() {
    // After a long frame, runs that nobody saw are left out.
    const std::int64_t behind = time() - stime - wait;
    const std::int64_t runs = repeat < 0 && dur > 0 ? std::max<std::int64_t>(1, behind / dur) : 1;
    stime += runs * dur;
    if (osc && runs % 2 == 1) swapEnds();
}

Anim::Then AnimBase::end() {
    const auto heard = std::exchange(listener, nullptr);
    bool endList = false;
    if (heard && !base::guard("AnimBase.listener", [&] { endList = heard(*this); })) endList = false;
    if (ended_) return Then::next;
    if (endList) return Then::endList;
    const bool last = killDob || killAlist;
    if (killDob) alist->destroyDob();
    destroy();
    return last ? Then::endList : Then::next;
}

void AnimBase::destroy(Owner) {
    if (std::exchange(ended_, true)) return;
    const auto self = shared_from_this();
    base::guard("AnimBase.finish", [this] { finish(); });
    listener = nullptr;
    leaveList();
}

}  // namespace reel
