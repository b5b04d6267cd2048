#pragma once
#include <string>
#include <type_traits>

#include "base/object.h"

// Everything that takes time. A step (`AnimBase`) is called once a frame until it has finished; steps stand in a list
// (`AnimList`) that belongs to one display object; a control (`AnimControl`) runs the lists on a clock that can be paused.
//
//     const auto alist = context.animControl->attachAnimList(this, popup);
//     Fade::make(*alist, 0, 1, {.dur = 300, .block = true});
//     TaskAnim::make(*alist)->addTask(base::on<&Popup::opened>(this));
namespace clips {
class ControlHarness;
}
namespace reel {

class AnimControl;
class AnimList;

// Who made a list. Pass `this`; what counts is which object it is, through whichever of its classes.
class Owner {
public:
    Owner() = default;
    Owner(std::nullptr_t) {}
    template <class T>
    Owner(const T* object)
        : object_(object),
          trusted_(std::is_same_v<T, AnimControl> || std::is_same_v<T, AnimList> || std::is_same_v<T, clips::ControlHarness>) {
        if constexpr (std::is_polymorphic_v<T>) whole_ = dynamic_cast<const void*>(object);
    }

    explicit operator bool() const { return object_ != nullptr; }
    bool mayDestroyAll() const { return trusted_; }
    // In a destructor only the first address is still the one that it was.
    friend bool operator==(const Owner& a, const Owner& b) { return a.object_ == b.object_ || (a.whole_ && a.whole_ == b.whole_); }

private:
    const void* object_ = nullptr;
    const void* whole_ = nullptr;
    bool trusted_ = false;
};

// What can be mirrored: `Facing` turns its whole list this way.
class IHflip {
public:
    virtual ~IHflip() = default;
    virtual void hflip() = 0;
};

// What stands in a list: a step or another list. Whoever keeps one may call it at any time; once it has ended, nothing happens.
class Anim : public base::Object {
public:
    std::string name;           // for `findAnimByName`
    AnimList* alist = nullptr;  // the list it stands in; none once it has ended

    bool ended() const { return ended_; }

    // One frame. True when it has finished.
    virtual bool animate() = 0;
    // Ends it at once. It leaves its list, and a list that this leaves empty ends too.
    virtual void destroy(Owner destroyer = {}) = 0;

protected:
    friend class AnimList;
    enum class Then { next, hold, endList };  // what its list does after its turn
    virtual Then turn() = 0;
    void leaveList();

    bool ended_ = false;
};

}  // namespace reel
