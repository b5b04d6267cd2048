#pragma once
#include "stage/bitmap.h"
#include "stage/container.h"

namespace reel {

// What lies behind a scene: a colour over the whole view, or a picture.
class AnimBackground : public stage::Container {
public:
    static std::shared_ptr<AnimBackground> make(int width, int height);

    void reset(stage::Argb colour, std::shared_ptr<stage::Bitmap> image = nullptr);  // a picture lies on the colour that was there before

private:
    AnimBackground(int width, int height) : size_{0, 0, double(width), double(height)} { name = "animBg"; }

    const stage::Rect size_;
    std::shared_ptr<stage::Bitmap> image_;
};

}  // namespace reel
