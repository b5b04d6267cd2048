/*
 * Steps that change the list's display object frame by frame: its place, its mirroring, its blur
 * or its text. Their step() methods write straight to the object, and what they need from the
 * frame before, a time or a position, they keep themselves and renew at each step. Seek differs:
 * its tween supplies the value and apply() only writes it.
 */
#include "reel/motion.h"

#include <cmath>
#include <numbers>
#include <stdexcept>

#include "base/numbers.h"
#include "clips/find_child.h"
#include "stage/stage.h"

namespace reel {

std::shared_ptr<Move> Move::make(AnimList& alist, double spd, double dir, const StepOptions& options, stage::Point acceleration,
                                 std::optional<stage::Rect> bounds) {
    auto move = std::make_shared<Move>();
    move->setVelocity(spd, dir);
    move->acceleration = acceleration;
    move->bounds = bounds;
    return alist.add(std::move(move), options);
}

// The y axis points down, which is why 270 degrees is up: a speed of 50 gives 50 * cos 270 = 0
// across and 50 * sin 270 = -50 down.
void Move::setVelocity(double spd, double dir) {
    const double radians = dir * std::numbers::pi / 180;
    velocity = {spd * std::cos(radians), spd * std::sin(radians)};
}

bool Move::step() {
    // Uses the time that has really passed, so the speed doesn't depend on the frame rate. As
    // start() sets `last_` to the end of the wait, the wait itself moves nothing.
    const double seconds = static_cast<double>(time() - last_) / 1000;
    last_ = time();
    // The velocity grows before it is used: from rest, with an acceleration of 100 and a step of
    // 100 ms, it becomes 10 and the object moves by 1.
    velocity.x += acceleration.x * seconds;
    velocity.y += acceleration.y * seconds;
    const double x = dob().x + velocity.x * seconds, y = dob().y + velocity.y * seconds;
    // Tested before the new place is written, so the object stays at its last place within the
    // bounds. The edge itself still counts as inside, and only the object's x and y are compared,
    // not its size.
    if (bounds && (x < bounds->x || x > bounds->right() || y < bounds->y || y > bounds->bottom())) return true;
    dob().x = x;
    dob().y = y;
    return over();
}

std::shared_ptr<Pos> Pos::make(AnimList& alist, stage::Point to, const StepOptions& options) {
    auto pos = std::make_shared<Pos>();
    pos->to = to;
    return alist.add(std::move(pos), options);
}

bool Pos::step() {
    dob().x = to.x;
    dob().y = to.y;
    return true;
}

std::shared_ptr<Follow> Follow::make(AnimList& alist, std::shared_ptr<stage::DisplayObject> target, bool lag, const StepOptions& options) {
    auto follow = std::make_shared<Follow>();
    follow->leader_ = std::move(target);
    follow->lag = lag;
    return alist.add(std::move(follow), options);
}

std::shared_ptr<Follow> Follow::make(AnimList& alist, std::string target, bool lag, const StepOptions& options,
                                     std::shared_ptr<stage::Container> searchRoot) {
    // The typed null picks the overload for objects. The name is filled in afterwards and has to
    // be there before start() looks for it.
    const auto follow = make(alist, std::shared_ptr<stage::DisplayObject>(), lag, options);
    follow->target_ = std::move(target);
    follow->searchRoot_ = std::move(searchRoot);
    return follow;
}

void Follow::start() {
    if (leader_ || target_ == "cursor") return;
    const auto found = clips::FindChild::byName(target_, searchRoot_ ? searchRoot_.get() : dob().stage());
    if (!found) throw std::runtime_error("there is no " + target_ + " to follow");
    leader_ = found->shared();
}

void Follow::finish() {
    leader_ = nullptr;
    searchRoot_ = nullptr;
}

bool Follow::step() {
    // Its own place is the fallback when there is neither a leader nor a stage to ask for the
    // pointer.
    stage::Point to{dob().x, dob().y};
    if (leader_)
        to = {leader_->x, leader_->y};
    else if (dob().stage())
        to = dob().parent()->toLocal(dob().stage()->pointer());
    // With `lag`, an object at 0 that follows one at 100 goes to 50, 75 and 87.5. Only the target
    // is cut to whole units.
    dob().x = lag ? (std::trunc(to.x) + dob().x) / 2 : std::trunc(to.x);
    dob().y = lag ? (std::trunc(to.y) + dob().y) / 2 : std::trunc(to.y);
    return over();
}

std::shared_ptr<Facing> Facing::make(AnimList& alist, const StepOptions& options) { return alist.add(std::make_shared<Facing>(), options); }

// Until `stime` is set, each call renews the x to compare with, so the first step doesn't measure
// from 0.
bool Facing::animate() {
    if (stime == 0) lastX_ = base::toInt32(dob().x);  // what it does while this waits counts, too
    return AnimBase::animate();
}

bool Facing::step() {
    const int left = base::toInt32(lastX_ - dob().x);
    // From 100 to 90 `left` is 10 and it stands as drawn; from 90 to 100 it is -10 and it has to
    // be mirrored. Without a change in x it keeps the side it has.
    if (left != 0 && mirrored_ != (left < 0)) {
        mirrored_ = left < 0;
        alist->hflip();
    }
    lastX_ = base::toInt32(dob().x);
    return over();
}

void Facing::hflip() { dob().scaleX = -dob().scaleX; }

std::shared_ptr<MotionBlur> MotionBlur::make(AnimList& alist, double div, double max, const StepOptions& options) {
    auto blur = std::make_shared<MotionBlur>();
    // A divisor of 0 would give no usable number, so it counts as 1.
    blur->div = div == 0 ? 1 : div;
    blur->max = max;
    return alist.add(std::move(blur), options);
}

void MotionBlur::start() { last_ = {dob().x, dob().y}; }

bool MotionBlur::step() {
    // 30 across and 40 down are a distance of 50: with a `div` of 10 the blur is 5, with a `div`
    // of 1 it is held at `max`.
    const double blur = std::min(max, std::trunc(std::hypot(dob().x - last_.x, dob().y - last_.y)) / div);
    if (blur != blur_) setBlur(dob(), blur);
    blur_ = blur;
    // Takes the present place as the base for the next frame.
    start();
    return over();
}

void MotionBlur::finish() {
    // The object may be gone before the step is. This removes all filters of the object, not only
    // the blur.
    if (alist->dob) alist->dob->filters.clear();
}

void Seek::apply() {
    const auto field = dynamic_cast<stage::TextField*>(&dob());
    if (!field) return;
    const std::string text = base::numberToText(std::int64_t{base::toInt32(value())});
    field->setText(zeros > 0 ? leadingZero(text, zeros) : text);
}

// Puts `digits` - 1 zeros in front and keeps the last `digits` characters: for 3 digits "7"
// becomes "007" and "1234" becomes "234". The max keeps the unsigned subtraction from wrapping
// when `digits` is 0.
std::string Seek::leadingZero(std::string text, std::size_t digits) {
    text.insert(0, std::max<std::size_t>(digits, 1) - 1, '0');
    return text.substr(text.size() - std::min(text.size(), digits));
}

}  // namespace reel
