#pragma once
#include <functional>
#include <memory>
#include <string_view>
#include <vector>

#include "reel/anim_base.h"
#include "stage/display_object.h"

namespace reel {

// Steps that belong to one display object. Each frame they run in the order in which they were added, side by side, until one
// with `block` holds back the rest. What is added during a frame runs in it. The list ends when a frame has left it without steps.
class AnimList : public Anim, public IHflip {
public:
    static std::shared_ptr<AnimList> make(Owner owner, std::shared_ptr<stage::DisplayObject> dob, AnimControl& control);
    ~AnimList() override;

    AnimControl* control = nullptr;             // whose clock the steps read
    std::shared_ptr<stage::DisplayObject> dob;  // what the steps move, fade or change; none once the list has ended
    Owner owner;                                // only the owner ends the list, besides lists and controls; none: anybody
    bool keepAlive = false;                     // stays when it has no steps
    bool paused = false;                        // the clock goes on meanwhile

    // What is added to a list that has ended ends at once.
    template <class T>
    std::shared_ptr<T> add(std::shared_ptr<T> anim) {
        append(anim);
        return anim;
    }
    template <class T>
    std::shared_ptr<T> add(std::shared_ptr<T> step, const StepOptions& options) {
        static_cast<StepOptions&>(*step) = options;
        return add(std::move(step));
    }
    // A list inside this one, which ends with it: for another object, or for steps that may end together before. It stays when it is empty.
    std::shared_ptr<AnimList> addNested(std::shared_ptr<stage::DisplayObject> dob = nullptr);
    std::size_t countAnims() const { return alive_; }
    void clearAnims(bool clearLists = false);  // ends the steps; nested lists are emptied, or end too
    void tryDestroy();                         // ends it when nothing is left in it, unless it is to be kept

    bool animate() override;
    void destroy(Owner destroyer = {}) override;  // throws, and changes nothing, when a stranger calls it
    void destroyDob();                            // takes the display object from the stage
    void hflip() override;                        // all that stands in it and can be mirrored

    // What stands in this list and in its nested lists, the first one first; null when there is none.
    std::shared_ptr<AnimList> findAnimList(const stage::DisplayObject& dob) const;
    Anim* findAnimByName(std::string_view name) const;
    template <class T>
    T* findAnimByType() const {
        return dynamic_cast<T*>(find([](const Anim& anim) { return dynamic_cast<const T*>(&anim) != nullptr; }));
    }

private:
    friend class Anim;
    AnimList() = default;
    Then turn() override;
    void append(std::shared_ptr<Anim> anim);
    Anim* find(const std::function<bool(const Anim&)>& wanted) const;

    // An entry that has ended stays until the running frame is over.
    std::vector<std::shared_ptr<Anim>> list_;
    std::size_t alive_ = 0;  // of them
    int depth_ = 0;
};

}  // namespace reel
