#pragma once
#include <memory>

#include "reel/movie_clip_anim.h"

namespace game {
class CorvaneContext;
}
namespace stage {
class Clip;
class TextField;
}  // namespace stage

namespace kitchen {

// How long the level still goes on: counters of guests, and the clock. Each kind of level has its own; the others aren't there.
class ModeInfo {
public:
    ModeInfo(const game::CorvaneContext& context, const stage::Clip& hud);
    ~ModeInfo() { showExtraTime(false); }

    void showAmount(int amount);
    void showLimit(int amount);
    void showTime(double share);    // that has passed
    void showExtraTime(bool play);  // the clock stands still meanwhile

private:
    const game::CorvaneContext& context_;
    stage::TextField *amount_, *limit_;
    stage::Clip* timer_;
    std::shared_ptr<stage::Clip> extraTime_;
    reel::ComplexMovieClipAnimManager running_;
};

}  // namespace kitchen
