#pragma once
#include <string>

#include "base/callback.h"
#include "base/value.h"
#include "stage/geometry.h"

namespace stage {

class DisplayObject;

enum class Phase { capture = 1, target = 2, bubble = 3 };

// Everything that happens on the stage. One class for all, since listeners look at two or three fields.
struct Event {
    std::string type;
    bool bubbles = false;
    base::Value value{};  // what a sender wants to tell beside the type

    // Pointer events
    Point position{};  // on the stage
    bool buttonDown = false;
    int delta = 0;  // wheel: up is positive
    // Key events
    int keyCode = 0;         // the key, see `keys`
    char32_t character = 0;  // what it writes
    bool ctrl = false, shift = false, alt = false;

    // Set by the dispatch
    DisplayObject* target = nullptr;         // where it happened
    DisplayObject* currentTarget = nullptr;  // whose listener is being called
    Phase phase = Phase::target;

    void stopPropagation() { stopped = true; }  // the other listeners of this object still hear it
    void preventDefault() { defaultPrevented = true; }
    bool stopped = false, defaultPrevented = false;
};

using EventListener = base::Callback<void(Event&)>;

namespace events {
inline constexpr const char* mouseDown = "mouseDown";
inline constexpr const char* mouseUp = "mouseUp";
inline constexpr const char* mouseMove = "mouseMove";
inline constexpr const char* click = "click";      // press and release met the same object
inline constexpr const char* tooSoon = "tooSoon";  // a press met what doesn't count yet, see `DisplayObject::counts`
inline constexpr const char* mouseOver = "mouseOver";
inline constexpr const char* mouseOut = "mouseOut";
inline constexpr const char* rollOver = "rollOver";  // like over and out, but moving between an object's children stays inside;
inline constexpr const char* rollOut = "rollOut";    // they don't bubble
inline constexpr const char* mouseWheel = "mouseWheel";
inline constexpr const char* keyDown = "keyDown";
inline constexpr const char* keyUp = "keyUp";
inline constexpr const char* change = "change";  // a text field after typing, a scrolled text
inline constexpr const char* added = "added";    // this one and the next three reach only the object itself
inline constexpr const char* removed = "removed";
inline constexpr const char* addedToStage = "addedToStage";
inline constexpr const char* removedFromStage = "removedFromStage";
inline constexpr const char* enterFrame = "enterFrame";  // at every object on the stage that listens
inline constexpr const char* frameShown = "frameShown";  // at a clip, for each frame that it plays
inline constexpr const char* resize = "resize";
inline constexpr const char* fullScreen = "fullScreen";  // begins or ends
inline constexpr const char* activate = "activate";
inline constexpr const char* deactivate = "deactivate";
}  // namespace events

namespace keys {
inline constexpr int backspace = 8, tab = 9, enter = 13, escape = 27, space = 32, left = 37, up = 38, right = 39, down = 40, del = 46,
                     home = 36, end = 35, back = 16777238;  // the back key of a phone; Escape on a desktop
}  // namespace keys

}  // namespace stage
