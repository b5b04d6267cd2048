#include "reel/anim_control.h"

#include <fmt/format.h>

#include <utility>

#include "base/log.h"
#include "base/numbers.h"
#include "base/take_out.h"
#include "frame/enter_frame_dispatcher.h"
#include "frame/interfaces.h"
#include "reel/anim_background.h"
#include "reel/anim_parser.h"

namespace reel {

AnimControl::AnimControl(const base::TimeSource& timer, frame::ILog* log, int viewWidth, int viewHeight)
    : time(timer.sinceStart()), timer(timer), log(log), viewWidth(viewWidth), viewHeight(viewHeight), pauses_([this](bool paused) {
          pauseChanged(paused);
      }) {}

AnimControl::~AnimControl() {
    if (dispatcher_) dispatcher_->unregister(base::on<&AnimControl::animate>(this));
    clearAll();
}

void AnimControl::clearAll(bool destroyDobs) {
    for (std::size_t i = alists_.size(); i-- > 0;) {
        if (i >= alists_.size()) continue;
        const std::shared_ptr<AnimList> alist = alists_[i];
        if (destroyDobs) alist->destroyDob();
        removeAnimList(*alist);
    }
    sheetNames.clear();
}

void AnimControl::start(frame::EnterFrameDispatcher& dispatcher) {
    dispatcher_ = &dispatcher;
    if (!isPaused()) dispatcher.register_(base::on<&AnimControl::animate>(this));
}

void AnimControl::pauseChanged(bool paused) {
    if (paused) {
        pausedAt_ = timer.sinceStart();
        if (dispatcher_) dispatcher_->unregister(base::on<&AnimControl::animate>(this));
    } else {
        pausedFor_ += timer.sinceStart() - pausedAt_;
        if (dispatcher_) dispatcher_->register_(base::on<&AnimControl::animate>(this));
    }
}

std::shared_ptr<AnimList> AnimControl::attachAnimList(Owner owner, std::shared_ptr<stage::DisplayObject> dob, bool keepAlive) {
    const auto alist = AnimList::make(owner, std::move(dob), *this);
    alist->keepAlive = keepAlive;
    addAnimList(alist);
    return alist;
}

void AnimControl::addAnimList(std::shared_ptr<AnimList> alist) { alists_.push_back(std::move(alist)); }

std::shared_ptr<AnimList> AnimControl::attachAnimList(Owner owner, stage::DisplayObject* dob, bool keepAlive) {
    return attachAnimList(owner, dob ? dob->shared() : nullptr, keepAlive);
}

void AnimControl::animate() {
    time = timer.sinceStart() - pausedFor_;
    running_ = true;
    for (std::size_t i = 0; i < alists_.size(); ++i) {
        const std::shared_ptr<AnimList> alist = alists_[i];
        if (!alist->ended() && alist->animate()) removeAnimList(*alist);
    }
    running_ = false;
    sweep();
    if (fpsText_) countFrame();
}

std::string AnimControl::report() const {
    return fmt::format("AnimList: makes = {0}, instances = {0}, pops = 0, destroys = {1}", makes_, destroys_);
}

void AnimControl::initFpsText(std::shared_ptr<stage::TextField> field) {
    fpsText_ = std::move(field);
    fpsTime_ = time + 1000;
}

void AnimControl::countFrame() {
    ++fpsCount_;
    if (time < fpsTime_) return;
    fpsText_->setText(base::numberToText(std::int64_t{std::exchange(fpsCount_, 0)}));
    fpsTime_ = time + 1000;
}

void AnimControl::sweep() {
    if (!running_) const auto ended = base::takeOut(alists_, [](const auto& alist) { return alist->ended(); });
}

std::shared_ptr<AnimList> AnimControl::findAnimList(const stage::DisplayObject& dob) const {
    for (const auto& alist : alists_) {
        if (alist->dob.get() == &dob) return alist;
        if (auto nested = alist->findAnimList(dob)) return nested;
    }
    return nullptr;
}

std::shared_ptr<AnimList> AnimControl::listOf(stage::DisplayObject* dob) {
    if (!dob) return nullptr;
    auto list = findAnimList(*dob);
    return list ? list : attachAnimList(nullptr, dob);
}

stage::Picture AnimControl::bitmap(std::string_view key) const {
    return bitmapAssets ? bitmapAssets->getBitmapData(key) : stage::Picture();
}

std::shared_ptr<AnimList> AnimControl::makeProto(const std::string& proto, std::shared_ptr<AnimList> into,
                                                 std::shared_ptr<stage::Container> layer) {
    if (const auto creator = alistCreators_.find(proto); creator != alistCreators_.end()) return creator->second(proto);
    return parser ? parser->makeProto(proto, *this, std::move(into), std::move(layer)) : nullptr;
}

std::shared_ptr<AnimList> AnimControl::createAnimList(const std::string& proto, int amt) {
    std::shared_ptr<AnimList> last;
    for (int i = 0; i < amt; ++i) last = makeProto(proto);
    return last;
}

AnimControl::Placer AnimControl::getPlacer(const std::string& name) const {
    const auto placer = placers_.find(name);
    return placer == placers_.end() ? nullptr : placer->second;
}

Anim* AnimControl::findAnimByName(std::string_view name) const {
    for (const auto& alist : alists_)
        if (Anim* const found = alist->findAnimByName(name)) return found;
    return nullptr;
}

void AnimControl::reportError(const base::Object& source, std::string_view hint) const {
    std::string text = ".animate: " + base::exceptionText() + " -> " + std::string(hint);
    if (clueSource) text += clueSource();
    if (log) log->error(text, &source);
}

}  // namespace reel
