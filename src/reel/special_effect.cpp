/*
 * Plays a private scene and draws it into a ring of pixel buffers, one for each enterFrame event.
 * make() prepares the first buffer and the listener; animate() then moves the scene, draws it and
 * shows the result, and getFrame() looks back in the ring.
 */
#include "reel/special_effect.h"

#include <algorithm>

#include "stage/painter.h"

namespace reel {

// The ring has at least one place, since its size is a divisor.
SpecialEffect::SpecialEffect(const AnimControl& like, int width, int height, int bufferSize)
    : animControl(like.timer, like.log, like.viewWidth, like.viewHeight), width_(width), height_(height), frames_(std::max(1, bufferSize)) {
    animControl.assets = like.assets;
    animControl.bitmapAssets = like.bitmapAssets;
    animControl.parser = like.parser;
    animControl.scene = scene;
}

std::shared_ptr<SpecialEffect> SpecialEffect::make(const AnimControl& like, int width, int height, int bufferSize) {
    const std::shared_ptr<SpecialEffect> effect(new SpecialEffect(like, std::max(1, width), std::max(1, height), bufferSize));
    effect->frames_.front() = std::make_shared<stage::Pixels>(effect->width_, effect->height_);
    effect->picture = effect->getFrame(0);
    effect->addEventListener(stage::events::enterFrame, base::on<&SpecialEffect::animate>(effect));
    return effect;
}

void SpecialEffect::animate() {
    ++currFrame_;
    auto& frame = frames_[currFrame_ % frames_.size()];
    if (!frame) frame = std::make_shared<stage::Pixels>(width_, height_);
    // The place may still hold a frame from the last round.
    frame->fill({0, 0, double(width_), double(height_)}, 0);
    animControl.animate();
    stage::drawInto(*frame, *scene);
    picture = getFrame(0);
}

// With 4 places and currFrame_ at 5, a lag of 2 reads place 3. Early on, the max leads to frame 0
// instead of places not yet drawn.
stage::Picture SpecialEffect::getFrame(int lag) const {
    const int back = std::clamp<int>(lag, 0, static_cast<int>(frames_.size()) - 1);
    return stage::Picture::whole(frames_[std::max(0, currFrame_ - back) % frames_.size()]);
}

}  // namespace reel
