#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/hold.h"
#include "base/time_source.h"
#include "frame/ilog.h"
#include "reel/anim_list.h"

namespace frame {
class EnterFrameDispatcher;
class IArtObject;
class IBitmaps;
class ISounds;
}  // namespace frame

namespace reel {

// Runs animation lists once a frame, in the order in which they were attached. Its clock stands still while it is paused, so
// that every wait and every movement goes on where it stopped. The game has two: `animControl` for nearly everything, whose
// pause freezes a kitchen level, and `pauseAnimControl` for what moves meanwhile.
class AnimControl {
public:
    AnimControl(const base::TimeSource& timer, frame::ILog* log, int viewWidth = 2048, int viewHeight = 1536);
    ~AnimControl();
    AnimControl(const AnimControl&) = delete;
    AnimControl& operator=(const AnimControl&) = delete;

    frame::ILog* const log;
    const int viewWidth, viewHeight;
    std::int64_t time = 0;        // milliseconds; the same for all steps of a frame
    double durationModifier = 1;  // for the tweens made while it is set: 0 lets the popups of slow devices appear at once
    // Where steps and scripts get their art; null until there is any.
    frame::IArtObject* assets = nullptr;
    frame::IBitmaps* bitmapAssets = nullptr;
    frame::ISounds* soundAssets = nullptr;
    std::function<std::string()> clueSource;             // what the game did last, for error reports
    std::function<void(std::string_view clue)> addClue;  // hears what task queues begin

    void start(frame::EnterFrameDispatcher& dispatcher);  // runs with every frame from now on

    // A new list for `dob`. It ends with its last step, unless it is kept alive.
    std::shared_ptr<AnimList> attachAnimList(Owner owner, std::shared_ptr<stage::DisplayObject> dob = nullptr, bool keepAlive = false);
    std::shared_ptr<AnimList> attachAnimList(Owner owner, stage::DisplayObject* dob, bool keepAlive = false);

    [[nodiscard]] base::Hold pause() { return pauses_.hold(); }  // until the last hold is gone
    void resume() { pauses_.release(); }                         // whoever holds it
    bool isPaused() const { return pauses_.held(); }

    std::shared_ptr<AnimList> findAnimList(const stage::DisplayObject& dob) const;
    Anim* findAnimByName(std::string_view name) const;
    template <class T>
    T* findAnimByType() const {
        for (const auto& list : alists_)
            if (T* const found = list->findAnimByType<T>()) return found;
        return nullptr;
    }

    void animate();  // one frame
    // Logs the exception that is being handled.
    void reportError(const base::Object& source, std::string_view hint = {}) const;

private:
    friend class AnimList;
    void pauseChanged(bool paused);
    void sweep();

    const base::TimeSource& timer_;
    frame::EnterFrameDispatcher* dispatcher_ = nullptr;
    std::int64_t pausedAt_ = 0, pausedFor_ = 0;
    std::vector<std::shared_ptr<AnimList>> alists_;  // one that has ended stays until the running frame is over
    bool running_ = false;
    base::Holds pauses_;
};

}  // namespace reel
