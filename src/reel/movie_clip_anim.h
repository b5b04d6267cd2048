#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "reel/anim_base.h"
#include "reel/anim_list.h"
#include "stage/clip.h"

namespace frame {
struct Services;
}

namespace reel {

struct MovieClipOptions {
    bool autostart = true;  // false: it shows its first frame until `started` is set
    double fps = 15;
    bool complex = false;  // the clips inside play as well, each from when it appears, and it ends with the last of them
};

// Plays a section of a clip, from a label to the next one, or all of it. The first frame shows at once:
//
//     MovieClipAnim::make(*alist, popup, "in", {.block = true});
//     MovieClipAnim::make(*alist, popup, "still", {.loop = true});
class MovieClipAnim : public AnimBase {
public:
    bool started = true;

    // Throws when there is no clip, or no such label.
    static std::shared_ptr<MovieClipAnim> make(AnimList& alist, std::shared_ptr<stage::Clip> clip, std::string_view label = {},
                                               const StepOptions& options = {}, const MovieClipOptions& clipOptions = {});
    // Another clip of the same length, which shows the same frames. Before the first frame has passed.
    void addChildMovieClip(std::shared_ptr<stage::Clip> child);

    const std::shared_ptr<stage::Clip>& clip() const { return clip_; }
    std::int64_t duration() const;           // of a run, with its wait; that of clips inside not counted
    std::int64_t remainingDuration() const;  // from the frame that shows

private:
    // A clip inside that plays once from its first frame to its last.
    struct Inner {
        std::shared_ptr<stage::Clip> clip;
        std::vector<Inner> inside{};

        void lookInside();
        bool next();  // false when nothing in it moves any more
    };

    bool step() override;
    void finish() override;
    void show(int frame);

    std::shared_ptr<stage::Clip> clip_;
    std::vector<std::shared_ptr<stage::Clip>> children_;
    std::vector<Inner> inside_;
    int first_ = 1, last_ = 1;
    double frameTime_ = 0;
    std::int64_t next_ = 0;  // when the next frame is due; 0: the first one has not had its time
    bool complex_ = false;
};

// The clips that an owner lets play, with all that is inside them: one animation for each clip. They end with it.
class ComplexMovieClipAnimManager {
public:
    ComplexMovieClipAnimManager() = default;
    ComplexMovieClipAnimManager(const ComplexMovieClipAnimManager&) = delete;
    ComplexMovieClipAnimManager& operator=(const ComplexMovieClipAnimManager&) = delete;
    ~ComplexMovieClipAnimManager() { endAll(); }

    // Ends the one that plays on this clip. Only an animation that comes to its end calls its listener, which may begin another.
    std::shared_ptr<MovieClipAnim> make(AnimList& alist, std::shared_ptr<stage::Clip> clip, std::string_view label = {},
                                        const StepOptions& options = {}, double fps = 15);
    void endMovieClipAnim(const stage::Clip& clip);
    void endAll();
    void AnimateAll();  // a frame more than their control gives them
    std::shared_ptr<AnimList> makeAList(const frame::Services& context) const;
    bool itemHasActiveAnimation(const stage::Clip& clip) const { return find(clip) != nullptr; }

private:
    std::shared_ptr<MovieClipAnim> find(const stage::Clip& clip) const;

    std::vector<std::weak_ptr<MovieClipAnim>> anims_;
};

}  // namespace reel
