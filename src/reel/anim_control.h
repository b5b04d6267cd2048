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
#include "stage/text_field.h"

namespace frame {
class EnterFrameDispatcher;
class IArtObject;
class IBitmaps;
}  // namespace frame

namespace reel {

class AnimParser;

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
    const base::TimeSource& timer() const { return timer_; }
    std::int64_t time = 0;        // milliseconds; the same for all steps of a frame
    double durationModifier = 1;  // for the tweens made while it is set: 0 lets the popups of slow devices appear at once
    // Where steps and scripts get their art; null until there is any.
    frame::IArtObject* assets = nullptr;
    frame::IBitmaps* bitmapAssets = nullptr;
    AnimParser* parser = nullptr;
    stage::Picture bitmap(std::string_view key) const;   // empty when there is none
    std::function<std::string()> clueSource;             // what the game did last, for error reports
    std::function<void(std::string_view clue)> addClue;  // hears what task queues begin

    void start(frame::EnterFrameDispatcher& dispatcher);  // runs with every frame from now on

    // A new list for `dob`. It ends with its last step, unless it is kept alive.
    std::shared_ptr<AnimList> attachAnimList(Owner owner, std::shared_ptr<stage::DisplayObject> dob = nullptr, bool keepAlive = false);
    std::shared_ptr<AnimList> attachAnimList(Owner owner, stage::DisplayObject* dob, bool keepAlive = false);

    // Builds a prototype from the scene scripts, and gives the list of its object; null when nobody knows it. Effects end by
    // themselves; one that goes on for ever ends with `destroyDob()` and `destroy()` of its list. With `into` the steps of the
    // prototype animate that list's object. Without a layer it stands on the playfield.
    std::shared_ptr<AnimList> makeProto(const std::string& proto, std::shared_ptr<AnimList> into = nullptr,
                                        std::shared_ptr<stage::Container> layer = nullptr);

    [[nodiscard]] base::Hold pause() { return pauses_.hold(); }  // until the last hold is gone
    void resume() { pauses_.release(); }                         // whoever holds it
    bool isPaused() const { return pauses_.held(); }

    std::shared_ptr<AnimList> findAnimList(const stage::DisplayObject& dob) const;
    std::shared_ptr<AnimList> listOf(stage::DisplayObject* dob);  // the one it has, or a new one; null for no object
    Anim* findAnimByName(std::string_view name) const;
    template <class T>
    T* findAnimByType() const {
        for (const auto& list : alists_)
            if (T* const found = list->findAnimByType<T>()) return found;
        return nullptr;
    }

    // Objects that one step leaves for another, by the name of their group.
    std::map<std::string, std::vector<std::shared_ptr<AnimList>>> dobGroups;
    // Shows how many frames there were in the last second.
    void initFpsText(std::shared_ptr<stage::TextField> field) { fpsText_ = std::move(field); }

    void animate();   // one frame
    void clearAll();  // ends all lists
    // Logs the exception that is being handled.
    void reportError(const base::Object& source, std::string_view hint = {}) const;

private:
    friend class AnimList;
    void pauseChanged(bool paused);
    void sweep();

    void countFrame();

    const base::TimeSource& timer_;
    frame::EnterFrameDispatcher* dispatcher_ = nullptr;
    std::int64_t pausedAt_ = 0, pausedFor_ = 0;
    std::vector<std::shared_ptr<AnimList>> alists_;  // one that has ended stays until the running frame is over
    bool running_ = false;
    std::shared_ptr<stage::TextField> fpsText_;
    std::int64_t fpsTime_ = 0;
    int fpsCount_ = 0;
    base::Holds pauses_;
};

}  // namespace reel
