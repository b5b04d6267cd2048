#include "reel/anim_background.h"

#include <utility>

namespace reel {

std::shared_ptr<AnimBackground> AnimBackground::make(int width, int height) {
    return std::shared_ptr<AnimBackground>(new AnimBackground(width, height));
}

void AnimBackground::reset(stage::Argb colour, std::shared_ptr<stage::Bitmap> image) {
    if (image_) image_->removeFromParent();
    image_ = std::move(image);
    if (image_) {
        addChild(image_);
    } else {
        drawing.clear();
        drawing.rectangle(size_, colour);
    }
}

}  // namespace reel
