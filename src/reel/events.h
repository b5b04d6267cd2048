#pragma once
#include <string>

#include "base/value.h"
#include "frame/system_context.h"
#include "reel/anim_list.h"

// Steps that tell and hear what happens in the game.
namespace reel {

// A click on the list's display object, which becomes a button while somebody waits for it.
class AwaitedClick {
public:
    // True once for each click; never without an object.
    bool heard(const std::shared_ptr<stage::DisplayObject>& dob);
    void stop();

private:
    void click() { clicked_ = true; }

    std::shared_ptr<stage::DisplayObject> dob_;
    bool clicked_ = false;
};

// Something that happens under a name, with a value.
class EventStep : public AnimBase {
public:
    enum Type {
        TYPE_EVENT,         // a key event
        TYPE_STATE,         // a text in the game state, which tells who listens to it
        TYPE_SETTING,       // a text in the configuration
        TYPE_NATIVE_EVENT,  // an event of the stage
    };
    EventStep(const frame::Services& context, Type type, std::string key, base::Value value)
        : context_(context), type_(type), key_(std::move(key)), value_(std::move(value)) {}

protected:
    const frame::Services& context_;
    const Type type_;
    const std::string key_;
    const base::Value value_;
};

// Lets it happen:
//
//     Dispatch::makeEvent(*alist, context, "map.init", {}, {.wait = 500});
class Dispatch : public EventStep {
public:
    using EventStep::EventStep;
    bool onclick = false;  // not before somebody clicks on the list's object; with `loop` each time

    static std::shared_ptr<Dispatch> make(AnimList& alist, const frame::Services& context, Type type, std::string key,
                                          base::Value value = {}, const StepOptions& options = {});
    static std::shared_ptr<Dispatch> makeEvent(AnimList& alist, const frame::Services& context, std::string key, base::Value value = {},
                                               const StepOptions& options = {}) {
        return make(alist, context, TYPE_EVENT, std::move(key), std::move(value), options);
    }
    // On a list of its own.
    static std::shared_ptr<Dispatch> makeEvent(const frame::Services& context, std::string key, base::Value value = {},
                                               const StepOptions& options = {});

private:
    bool step() override;
    void finish() override { click_.stop(); }

    AwaitedClick click_;
};

// Waits until it happens. What happens before its first frame has passed by.
class Listen : public EventStep {
public:
    using EventStep::EventStep;
    static std::shared_ptr<Listen> make(AnimList& alist, const frame::Services& context, Type type, std::string key, base::Value value = {},
                                        const StepOptions& options = {});  // no value: any

private:
    void start() override;
    bool step() override;
    void finish() override;
    void hear(const std::string& key, const base::Value& value);
    void hearStage() { heard_ = true; }

    bool heard_ = false;
};

// Raises a key event when it has heard another one often enough. A text field shows the count.
class Counter : public AnimBase {
public:
    int inc = 1, max = 10, count = 0;

    static std::shared_ptr<Counter> make(AnimList& alist, const frame::Services& context, std::string trigger, std::string key,
                                         base::Value value = {}, int inc = 1, int max = 10, const StepOptions& options = {});

private:
    void start() override;
    bool animate() override { return count >= max || AnimBase::animate(); }  // also while it waits
    void finish() override;
    void hear();

    const frame::Services* context_ = nullptr;
    std::string trigger_, key_;
    base::Value value_;
};

// Builds a prototype when somebody clicks on the list's display object.
class OnClick : public AnimBase {
public:
    static std::shared_ptr<OnClick> make(AnimList& alist, const frame::Services& context, std::string proto, std::string target = {},
                                         const StepOptions& options = {});  // for an object of that name on the playfield

private:
    bool step() override;
    void finish() override { click_.stop(); }

    const frame::Services* context_ = nullptr;
    std::string proto_, target_;
    AwaitedClick click_;
};

// Changes one property of the list's display object, or of another one:
//
//     x y alpha visible        what they say
//     image text color         of a picture or a text, or of the first child of a container
//     anchor                   "center" or "dx,dy": where that child lies; "dx,dy,x,y" moves the container, too
//     pause                    "true" stops the list of the object, everything else lets it go on
//     seq                      steers the frames that its list shows: pause, continue, destroy, a frame, or "walk_,1,4,400"
class Set : public AnimBase {
public:
    // A target that begins with "~" lies inside the list's object.
    static std::shared_ptr<Set> make(AnimList& alist, std::string key, std::string value, const StepOptions& options = {},
                                     std::string target = {});

private:
    bool step() override;
    void steerFrames();
    std::shared_ptr<stage::DisplayObject> object() const;

    std::string key_, value_, target_;
};

// Sets a variable of the scene scripts. Its type is "int", "float" or text.
class Var : public AnimBase {
public:
    static std::shared_ptr<Var> make(AnimList& alist, const frame::Services& context, std::string key, std::string value,
                                     std::string type = {}, const StepOptions& options = {});

private:
    bool step() override;

    frame::Hashtable* variables_ = nullptr;
    std::string key_, value_, type_;
};

}  // namespace reel
