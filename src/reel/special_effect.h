#pragma once
#include <memory>
#include <vector>

#include "reel/anim_control.h"
#include "stage/bitmap.h"
#include "stage/container.h"

namespace reel {

// A picture of a small scene that plays off the stage, on a clock of its own. It keeps its last frames, so that a trail can show
// the scene as it was. It plays while it is on the stage.
class SpecialEffect : public stage::Bitmap {
public:
    static std::shared_ptr<SpecialEffect> make(const AnimControl& like, int width, int height, int bufferSize = 1);

    AnimControl animControl;
    const std::shared_ptr<stage::Container> scene = stage::Container::make();

    void animate();                          // draws and shows the next frame
    stage::Picture getFrame(int lag) const;  // so many frames ago, or the oldest that is kept

private:
    SpecialEffect(const AnimControl& like, int width, int height, int bufferSize);

    const int width_, height_;
    std::vector<std::shared_ptr<stage::Pixels>> frames_;  // a ring
    int currFrame_ = 0;
};

}  // namespace reel
