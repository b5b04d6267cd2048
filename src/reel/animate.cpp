/*
 * Steps that run through the pictures of a bitmap or the frames of a clip, or play a sound. For
 * pictures, setSeq fixes the range and duration, start finds what shows them, and step turns the
 * progress in control into a frame for showFrame. Both kinds measure their run from the time noted
 * in start.
 */
#include "reel/animate.h"

#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "clips/find_child.h"
#include "frame/sound_control.h"
#include "reel/anim_control.h"
#include "stage/bitmap.h"

namespace reel {

std::shared_ptr<Animate> Animate::make(AnimList& alist, std::vector<stage::Picture> seq, const StepOptions& options,
                                       const AnimateOptions& animateOptions) {
    auto animate = std::make_shared<Animate>();
    animate->options_ = animateOptions;
    alist.add(animate, options);
    // Comes after add, so that a duration worked out from fps replaces the one in the options.
    animate->setSeq(std::move(seq), options.dur, animateOptions.fps);
    return animate;
}

void Animate::setSeq(std::vector<stage::Picture> seq, std::int64_t newDur, double fps) {
    seq_ = std::move(seq);
    setRange(0, std::max(0, static_cast<int>(seq_.size()) - 1));
    // 12 pictures at 10 fps take 1000 / 10 * 12 = 1200. An empty sequence still counts as one
    // frame.
    dur = fps > 0 ? base::toInt64(1000 / fps * (last_ - first_ + 1)) : newDur;
    paused_ = false;
    // showFrame skips a frame that is on already, so frame_ goes to -1 first. A shorter sequence
    // shows its last picture.
    if (bitmap_ && frame_ >= 0) showFrame(std::min(std::exchange(frame_, -1), last_));  // the new picture, at once
}

void Animate::setRange(int first, int last) {
    first_ = first;
    last_ = last;
}

// 3 frames of 12 in 1200 give 300. Set range and duration before this; start and reset use the
// result.
void Animate::setOffset(int frames) { offset_ = last_ + 1 == first_ ? 0 : frames * dur / (last_ - first_ + 1); }

void Animate::reset() {
    control = 0;
    stime = time() - offset_;
}

void Animate::setFrame(int frame) {
    if (frame == frame_) return;
    showFrame(frame);
    paused_ = true;
}

void Animate::start() {
    stime = time() - offset_;  // the run begins one more wait after this
    const auto container = std::dynamic_pointer_cast<stage::Container>(alist->dob);
    const auto clip = options_.movie.empty() ? dynamic_cast<stage::Clip*>(alist->dob.get())
                                             : clips::FindChild::byName<stage::Clip>(options_.movie, container.get());
    // A named movie wins over pictures, and plays whole. Otherwise a range set earlier holds,
    // unless it has just one frame. Clip frames count from 1.
    if (clip && (seq_.empty() || !options_.movie.empty())) {
        clip_ = std::static_pointer_cast<stage::Clip>(clip->shared());
        if (first_ == last_ || !options_.movie.empty()) setRange(1, clip->totalFrames());
    } else if (options_.movie.empty()) {
        const auto child = container ? container->childAt(options_.bitmapIndex) : alist->dob.get();
        bitmap_ = child ? std::dynamic_pointer_cast<stage::Bitmap>(child->shared()) : nullptr;
    }
}

bool Animate::step() {
    if (time() < stime + wait) return false;
    bool finished = advance();
    if (!paused_) {
        // With the range 0 to 11, control 0.5 gives frame 6, and 1 gives 12, which is cut to 11
        // below.
        const int frame = base::toInt32(std::floor(first_ + (last_ - first_ + 1) * control));
        const int before = frame_;
        showFrame(std::min(frame, std::max(first_, last_)));
        if (frame_ != before) moveWithFrame();
        finished = time() > stime + wait + dur;  // the last frame shows at least once
    }
    if (finished && loopListener) loopListener(*this);
    // Asked after the listener, so what that does to this step counts.
    return finished && !ended();
}

void Animate::showFrame(int frame) {
    if (std::exchange(frame_, frame) == frame) return;
    const auto index = static_cast<std::size_t>(frame);
    if (clip_) clip_->gotoAndStop(frame);
    // A negative frame turns into a huge index and fails the test. An empty picture leaves the one
    // before it.
    if (bitmap_ && index < seq_.size() && seq_[index]) bitmap_->picture = seq_[index];
}

void Animate::moveWithFrame() {
    const auto index = static_cast<std::size_t>(frame_);
    // Added once on arriving at a frame; skipped frames add nothing.
    if (alist->dob && index < options_.dx.size()) alist->dob->x += options_.dx[index] * xMultiplier_;
    if (alist->dob && index < options_.dy.size()) alist->dob->y += options_.dy[index];
}

void Animate::hflip() {
    xMultiplier_ = -xMultiplier_;
    dob().scaleX = -dob().scaleX;
}

void Animate::finish() {
    loopListener = nullptr;
    clip_ = nullptr;
    bitmap_ = nullptr;
}

std::shared_ptr<Play> Play::make(AnimList& alist, const frame::Services& context, std::string key, const StepOptions& options) {
    auto play = std::make_shared<Play>();
    play->context_ = &context;
    play->key_ = std::move(key);
    return alist.add(std::move(play), options);
}

void Play::start() {
    begun_ = time();
    if (context_->audio) channel_ = context_->audio->play(key_);
}

bool Play::step() {
    // A step that is over at the very time it began leaves its sound to play on.
    if (over() && channel_ && time() > begun_) channel_->stop();
    return over();
}

}  // namespace reel
