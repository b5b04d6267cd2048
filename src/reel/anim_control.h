#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <set>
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

class AnimBackground;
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

    std::int64_t time = 0;        // milliseconds; the same for all steps of a frame
    double durationModifier = 1;  // for the tweens made while it is set: 0 lets the popups of slow devices appear at once

    // A new list for `dob`. It ends with its last step, unless it is kept alive; `destroy(this)` ends it before.
    std::shared_ptr<AnimList> attachAnimList(Owner owner, std::shared_ptr<stage::DisplayObject> dob = nullptr, bool keepAlive = false);
    std::shared_ptr<AnimList> attachAnimList(Owner owner, stage::DisplayObject* dob, bool keepAlive = false);
    void addAnimList(std::shared_ptr<AnimList> alist);             // that somebody has made himself
    void removeAnimList(AnimList& alist) { alist.destroy(this); }  // whoever owns it
    void clearAll(bool destroyDobs = false);                       // ends all lists, with their display objects or without

    // Builds a prototype from the scene scripts, and gives the list of its object; null when nobody knows it. Effects end by
    // themselves; one that goes on for ever ends with `destroyDob()` and `destroy()` of its list. With `into` the steps of the
    // prototype animate that list's object. Without a layer it stands in the scene.
    std::shared_ptr<AnimList> makeProto(const std::string& proto, std::shared_ptr<AnimList> into = nullptr,
                                        std::shared_ptr<stage::Container> layer = nullptr);
    std::shared_ptr<AnimList> createAnimList(const std::string& proto, int amt = 1);  // so many of them; gives the list of the last one
    // What the scripts know under this name is made by code instead.
    using AnimListCreator = std::function<std::shared_ptr<AnimList>(const std::string& name)>;
    void addAnimListCreator(const std::string& name, AnimListCreator creator) { alistCreators_[name] = std::move(creator); }
    // Says where an emitter with `place="name:parms"` puts its next instance, beside the emitter's own object.
    using Placer = std::function<stage::Point(const stage::DisplayObject& emitter, const std::string& parms)>;
    void addPlacer(const std::string& name, Placer placer) { placers_[name] = std::move(placer); }
    Placer getPlacer(const std::string& name) const;  // none when nobody knows the name

    // Nothing runs as long as anybody keeps a hold: `pause_ = control.pause();` and later `pause_ = nullptr;`
    [[nodiscard]] base::Hold pause() { return pauses_.hold(); }
    bool isPaused() const { return pauses_.held(); }
    void resume() { pauses_.release(); }  // whoever holds it

    // The first one that runs, also in nested lists; null when there is none.
    std::shared_ptr<AnimList> findAnimList(const stage::DisplayObject& dob) const;
    std::shared_ptr<AnimList> listOf(stage::DisplayObject* dob);  // or a new one; null for no object
    Anim* findAnimByName(std::string_view name) const;
    template <class T>
    T* findAnimByType() const {
        for (const auto& list : alists_)
            if (T* const found = list->findAnimByType<T>()) return found;
        return nullptr;
    }

    // What it is made with
    const base::TimeSource& timer;
    frame::ILog* const log;
    const int viewWidth, viewHeight;
    frame::IArtObject* assets = nullptr;  // the art for steps and scripts; null until there is any
    frame::IBitmaps* bitmapAssets = nullptr;
    stage::Picture bitmap(std::string_view key) const;  // empty when there is none
    AnimParser* parser = nullptr;
    std::shared_ptr<stage::Container> scene;              // where prototypes stand; null: on the playfield
    void start(frame::EnterFrameDispatcher& dispatcher);  // runs with every frame from now on
    void animate();                                       // one frame
    std::size_t count() const { return alists_.size(); }  // of lists
    std::string report() const;                           // how many lists it has had

    // When something goes wrong, the log tells what the game did last.
    std::function<void(std::string_view clue)> addClue;  // hears what task queues begin
    std::function<std::string()> clueSource;
    void reportError(const base::Object& source, std::string_view hint = {}) const;  // the exception that is being handled
    void initFpsText(std::shared_ptr<stage::TextField> field);                       // shows the frames of each second
    bool alwaysVerbose = false;                                                      // task queues tell what they do

    // Objects that one step leaves for another, by the name of their group.
    std::map<std::string, std::vector<std::shared_ptr<AnimList>>> dobGroups;
    std::set<std::string> sheetNames;    // of the sprite sheets that scripts have cut, so that each is cut once
    std::shared_ptr<AnimBackground> bg;  // behind its scenes; null until one asks for it

private:
    friend class AnimList;
    void pauseChanged(bool paused);
    void sweep();
    void countFrame();

    frame::EnterFrameDispatcher* dispatcher_ = nullptr;
    std::int64_t pausedAt_ = 0, pausedFor_ = 0;
    std::vector<std::shared_ptr<AnimList>> alists_;  // one that has ended stays until the running frame is over
    bool running_ = false;
    int makes_ = 0, destroys_ = 0;  // of lists, also nested ones
    std::map<std::string, AnimListCreator> alistCreators_;
    std::map<std::string, Placer> placers_;
    std::shared_ptr<stage::TextField> fpsText_;
    std::int64_t fpsTime_ = 0;
    int fpsCount_ = 0;
    base::Holds pauses_;
};

}  // namespace reel
