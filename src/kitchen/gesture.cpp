#include "kitchen/gesture.h"

#include <cmath>
#include <numbers>
#include <utility>

#include "frame/gtimer_manager.h"
#include "frame/system_context.h"
#include "stage/stage.h"

namespace kitchen {
namespace {

constexpr std::size_t MAX_DIRECTION = 8;
constexpr double leastStepSquared = 30;

// The way that a finger went, from the vector that leads back.
Gesture::Direction directionOf(stage::Point back) {
    struct Sector {
        double from;  // degrees
        Gesture::Direction direction;
    };
    static constexpr Sector sectors[] = {{158, Gesture::RIGHT},      {113, Gesture::UP_RIGHT},   {68, Gesture::UP},
                                         {23, Gesture::UP_LEFT},     {-22, Gesture::LEFT},       {-67, Gesture::DOWN_LEFT},
                                         {-112, Gesture::DOWN},      {-157, Gesture::DOWN_RIGHT}};
    const double angle = std::atan2(back.y, back.x) * 180 / std::numbers::pi;
    for (const Sector& sector : sectors)
        if (angle >= sector.from) return sector.direction;
    return Gesture::RIGHT;
}

}  // namespace

void Gesture::init(std::shared_ptr<stage::DisplayObject> canvas) {
    canvas_ = std::move(canvas);
    canvas_->addEventListener(stage::events::mouseDown, base::on<&Gesture::begin>(this));
    canvas_->addEventListener(stage::events::mouseUp, base::on<&Gesture::end>(this));
    timer_ = context_.gtimerManager->timerCreatePaused(1, base::on<&Gesture::update>(this));
}

void Gesture::destroy() {
    const auto canvas = std::exchange(canvas_, nullptr);
    if (!canvas) return;
    drawing_ = false;
    context_.gtimerManager->timerDestroy(timer_);
    canvas->removeEventListener(stage::events::mouseDown, base::on<&Gesture::begin>(this));
    canvas->removeEventListener(stage::events::mouseUp, base::on<&Gesture::end>(this));
}

void Gesture::addGesture(base::Callback<void()> callback, std::vector<Direction> directions) {
    gestures_.push_back({std::move(directions), std::move(callback)});
}

void Gesture::addSegment(SegmentListener callback) {
    segments_.push_back(std::move(callback));
    segmentStart_.reset();
}

stage::Point Gesture::pointer() const {
    const stage::Point point = canvas_->toLocal(context_.stage->pointer());
    return {std::trunc(point.x), std::trunc(point.y)};
}

void Gesture::begin() {
    if (std::exchange(drawing_, true)) return;  // it was let go elsewhere, and goes on
    first_ = last_ = pointer();
    startTime_ = context_.platform->time->sinceStart();
    context_.gtimerManager->timerResume(timer_);
}

void Gesture::update() {
    if (!drawing_ || paused_) return;
    const stage::Point now = pointer(), back{last_.x - now.x, last_.y - now.y};
    if (back.x * back.x + back.y * back.y > leastStepSquared) stepTo(now, back);
    for (const FreeMovementListener& each : movements_) each(back.x, back.y, 0);
}

void Gesture::stepTo(stage::Point point, stage::Point back) {
    last_ = point;
    if (const Direction direction = directionOf(back); turns_.empty() || turns_.back() != direction) {
        if (turns_.size() == MAX_DIRECTION) turns_.erase(turns_.begin());
        turns_.push_back(direction);
    }
    if (const auto from = std::exchange(segmentStart_, point))
        for (const SegmentListener& each : segments_) each(*from, point);
}

void Gesture::end() {
    drawing_ = false;
    context_.gtimerManager->timerPause(timer_);
    const stage::Point now = pointer();
    const double duration = static_cast<double>(context_.platform->time->sinceStart() - startTime_);
    for (const FreeMovementListener& each : movements_) each(first_.x - now.x, first_.y - now.y, duration);
    for (const Definition& gesture : gestures_)
        if (gesture.directions == turns_) gesture.callback();
    segmentStart_.reset();
    turns_.clear();
}

}  // namespace kitchen
