#pragma once
#include <memory>
#include <string>
#include <vector>

#include "frame/system_context.h"
#include "reel/normalizer.h"
#include "reel/sheets.h"
#include "stage/bitmap.h"
#include "stage/clip.h"

namespace reel {

struct AnimateOptions {
    double fps = 0;                  // above 0 it decides how long a run takes
    std::string movie{};             // the name of a clip inside the object, which plays instead
    std::vector<double> dx{}, dy{};  // how far the object goes with each frame
    int bitmapIndex = 0;             // the child of a container that shows the pictures
};

// Shows pictures one after another, evenly over its duration:
//
//     Animate::make(*alist, makeSeq(*control.bitmapAssets, "anim_chef_walk", 0, 11), {.dur = 800, .loop = true});
//
// Without pictures it plays all frames of a clip in that time.
class Animate : public Normalizer {
public:
    base::Callback<void(Animate&)> loopListener{};  // at the end of each run

    static std::shared_ptr<Animate> make(AnimList& alist, std::vector<stage::Picture> seq, const StepOptions& options = {},
                                         const AnimateOptions& animateOptions = {});

    void setSeq(std::vector<stage::Picture> seq, std::int64_t dur, double fps = 0);  // goes on where the run is
    void setRange(int first, int last);                                              // of a clip's frames
    void setOffset(int frames);                                                      // begins so far into the run
    void setFrame(int frame);                                                        // shows it and pauses
    void pause(bool on = true) { paused_ = on; }
    void reset();
    void hflip();  // mirrors the object, and the way that it goes with its frames

private:
    void start() override;
    void apply() override {}
    bool step() override;
    void finish() override;
    void showFrame(int frame);
    void moveWithFrame();

    std::vector<stage::Picture> seq_;
    AnimateOptions options_;
    std::shared_ptr<stage::Clip> clip_;
    std::shared_ptr<stage::Bitmap> bitmap_;
    int first_ = 0, last_ = 0, frame_ = -1, xMultiplier_ = 1;
    std::int64_t offset_ = 0;
    bool paused_ = false;
};

// Plays a sound, and stops it when its time is up.
class Play : public AnimBase {
public:
    static std::shared_ptr<Play> make(AnimList& alist, const frame::Services& context, std::string key, const StepOptions& options = {});

private:
    void start() override;
    bool step() override;

    const frame::Services* context_ = nullptr;
    std::string key_;
    std::shared_ptr<platform::SoundChannel> channel_;
    std::int64_t begun_ = 0;
};

}  // namespace reel
