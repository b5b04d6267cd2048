/*
 * Plays the frames of a clip by the clock, and keeps track of such animations so that each clip
 * has one. step() decides when a frame is due, and show() puts it on the main clip and its
 * children. In complex mode show() also gathers the clips inside as a tree of Inner, which step()
 * moves on frame by frame. The manager holds its animations weakly and drops an entry when it ends
 * or when the next one is made.
 */
#include "reel/movie_clip_anim.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <utility>

#include "base/numbers.h"
#include "frame/system_context.h"
#include "reel/anim_control.h"

namespace reel {

std::shared_ptr<MovieClipAnim> MovieClipAnim::make(AnimList& alist, std::shared_ptr<stage::Clip> clip, std::string_view label,
                                                   const StepOptions& options, const MovieClipOptions& clipOptions) {
    // All checks come before the clip is touched or anything is added, so a throw leaves both the
    // clip and the list as they were.
    if (!clip) throw std::invalid_argument("Cannot set a null MovieClip.");
    const auto& labels = clip->labels();
    if (!label.empty() && labels.empty())
        throw std::invalid_argument("To use the MovieClipAnim, make sure the movieClip has some key frames with labels");
    if (!label.empty() && !clip->hasFrameLabel(label))
        throw std::invalid_argument("The specified frame label " + std::string(label) + "does not exist in the movie clip");

    auto anim = std::make_shared<MovieClipAnim>();
    if (!label.empty()) anim->first_ = clip->symbol().frameOf(label);
    // The section ends one frame before the first label that lies later, which relies on labels in
    // order of their frames. With "in" at 1 and "still" at 11 in a clip of 30 frames, "in" plays 1
    // to 10 and "still" 11 to 30.
    const auto next = std::find_if(labels.begin(), labels.end(), [&](const stage::Label& other) { return other.frame > anim->first_; });
    anim->last_ = label.empty() || next == labels.end() ? clip->totalFrames() : next->frame - 1;
    anim->clip_ = std::move(clip);
    anim->started = clipOptions.autostart;
    anim->frameTime_ = 1000 / (clipOptions.fps > 0 ? clipOptions.fps : MovieClipOptions().fps);
    anim->complex_ = clipOptions.complex;
    // Shown before the step is added, so the first frame stands during a wait or without
    // autostart.
    anim->show(anim->first_);
    return alist.add(std::move(anim), options);
}

void MovieClipAnim::addChildMovieClip(std::shared_ptr<stage::Clip> child) {
    if (!child || !clip_) return;
    // `next_` is set by the first step that plays. Until then a child can join, and that step's
    // show() puts it on the first frame.
    if (next_ != 0) throw std::logic_error("Maks sure to add children before the MovieClipAnim started running");
    if (child->totalFrames() != clip_->totalFrames())
        throw std::invalid_argument("Child movie clip must have the same length as main movie clip");
    children_.push_back(std::move(child));
}

// Frames 1 to 10 at 20 fps take 10 * 50 = 500 ms. A section of a single frame counts as 0.
std::int64_t MovieClipAnim::duration() const { return wait + (first_ < last_ ? base::toInt64((last_ - first_ + 1) * frameTime_) : 0); }

std::int64_t MovieClipAnim::remainingDuration() const {
    return clip_ ? base::toInt64((last_ - clip_->currentFrame() + 1) * frameTime_) : 0;
}

bool MovieClipAnim::step() {
    if (!started) return false;
    const std::int64_t now = time(), frameTime = base::toInt64(frameTime_);
    // The first step only starts the clock. A single frame with nothing moving inside is over
    // right away.
    if (next_ == 0) {
        next_ = now + frameTime;
        show(first_);
        return first_ == last_ && inside_.empty();
    }
    if (now < next_) return false;
    // Counts from when the frame was due, so small delays don't add up. With 50 ms a frame, one
    // due at 1050 and shown at 1070 is followed at 1100; if that comes only at 1120, the next is
    // due at 1170.
    next_ += frameTime;
    if (next_ <= now) next_ = now + frameTime;  // what was missed stays so

    bool moving = false;
    // next() stands before the ||, so every inner clip moves on even when an earlier one has
    // already reported movement.
    for (Inner& inner : inside_) moving = inner.next() || moving;
    if (clip_->currentFrame() < last_) {
        show(clip_->currentFrame() + 1);
        return false;
    }
    // The main clip waits on its last frame until the clips inside are done.
    if (moving) return false;
    if (runsAgain()) {
        // Has to come before show(), which passes over clips it already knows and would leave them
        // on their last frames.
        inside_.clear();
        show(first_);
    }
    return true;
}

void MovieClipAnim::show(int frame) {
    clip_->gotoAndStop(frame);
    for (const auto& child : children_) child->gotoAndStop(frame);
    // Clips that first appear on the last frame aren't started, unless the section has only that
    // frame.
    if (!complex_ || (frame == last_ && frame != first_)) return;
    // A temporary Inner for the main clip borrows the list, so lookInside() serves the top level
    // as well.
    Inner whole{clip_, std::move(inside_)};
    whole.lookInside();
    inside_ = std::move(whole.inside);
}

void MovieClipAnim::finish() {
    clip_ = nullptr;
    children_.clear();
    inside_.clear();
}

void MovieClipAnim::Inner::lookInside() {
    for (const auto& child : clip->children()) {
        const auto found = std::dynamic_pointer_cast<stage::Clip>(child);
        if (!found || found->totalFrames() < 2) continue;
        // A clip that is already playing goes on from where it is instead of starting again.
        if (std::any_of(inside.begin(), inside.end(), [&](const Inner& inner) { return inner.clip == found; })) continue;
        found->gotoAndStop(1);
        // Added after it is put on frame 1, so the look inside it finds the clips of that frame.
        inside.push_back({found});
        inside.back().lookInside();
    }
}

bool MovieClipAnim::Inner::next() {
    if (!clip->parent()) return false;  // its time in the clip around it is over
    bool moving = false;
    for (Inner& inner : inside) moving = inner.next() || moving;
    // On its last frame only the clips inside can still report movement. Reaching that frame
    // returns true, so it gets its time too.
    if (clip->currentFrame() == clip->totalFrames()) return moving;
    clip->gotoAndStop(clip->currentFrame() + 1);
    if (clip->currentFrame() < clip->totalFrames()) lookInside();
    return true;
}

std::shared_ptr<MovieClipAnim> ComplexMovieClipAnimManager::make(AnimList& alist, std::shared_ptr<stage::Clip> clip, std::string_view label,
                                                                 const StepOptions& options, double fps) {
    // Comes before the checks in MovieClipAnim::make, so the earlier animation has ended even if
    // the new label makes that throw.
    if (clip) endMovieClipAnim(*clip);
    StepOptions own = options;
    own.listener = [this, heard = options.listener](AnimBase& ended) {
        // The entry goes before the listener is called, so a listener that plays the same clip
        // again doesn't find the ended animation.
        std::erase_if(anims_, [&ended](const auto& anim) { return anim.lock().get() == &ended; });
        return heard && heard(ended);
    };
    auto anim = MovieClipAnim::make(alist, std::move(clip), label, own, {.fps = fps, .complex = true});
    // Sweeps out entries whose animation went away without calling the listener.
    std::erase_if(anims_, [](const auto& other) { return other.expired(); });
    anims_.push_back(anim);
    return anim;
}

std::shared_ptr<MovieClipAnim> ComplexMovieClipAnimManager::find(const stage::Clip& clip) const {
    for (const auto& entry : anims_)
        if (auto anim = entry.lock(); anim && anim->clip().get() == &clip) return anim;
    return nullptr;
}

void ComplexMovieClipAnimManager::endMovieClipAnim(const stage::Clip& clip) {
    if (const auto anim = find(clip)) anim->destroy();
}

void ComplexMovieClipAnimManager::AnimateAll() {
    // Goes through a copy, because an animation that ends here changes `anims_` through its
    // listener.
    for (const auto& entry : std::vector(anims_))
        if (const auto anim = entry.lock()) anim->animate();
}

std::shared_ptr<AnimList> ComplexMovieClipAnimManager::makeAList(const frame::Services& context) const {
    return context.animControl->attachAnimList(this);
}

void ComplexMovieClipAnimManager::endAll() {
    // Empties the member first, so nothing that happens while they are destroyed can change the
    // list being walked.
    for (const auto& entry : std::exchange(anims_, {}))
        if (const auto anim = entry.lock()) anim->destroy();
}

}  // namespace reel
