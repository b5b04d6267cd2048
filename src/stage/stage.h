#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "stage/container.h"
#include "stage/text_field.h"

namespace stage {

// The top of the tree. The platform layer tells it what people do and lets time pass; it finds out whom that concerns.
class Stage : public Container {
public:
    static constexpr double standardWidth = 2048;
    // The height follows the window's shape when the game starts and stays: 1152 (16:9) to 1536 (4:3).
    static std::shared_ptr<Stage> make(double width = standardWidth, double height = 1536);

    double stageWidth() const { return stageWidth_; }
    double stageHeight() const { return stageHeight_; }
    double dotsPerInch = 160;  // in units of the stage
    double frameRate = 60;
    bool fullScreen() const { return fullScreen_; }  // else in a window
    void setFullScreen(bool fullScreen);
    bool fingers = false;  // they press, not a mouse, see `meantAt`

    // Pointer, in units of the stage. A press clears what hovering left behind, so that a mouse behaves as a finger does.
    //
    // What a finger does belongs to the thing on which it comes down. It means nothing where nobody can have meant that thing: since it
    // doesn't count yet (`DisplayObject::counts`), or has come there with the last tap. Who taps twice in one place means it once.
    void pointerMoved(Point finger);
    void pointerPressed(Point finger);
    void pointerReleased(Point finger);
    void tap(Point position) {
        pointerPressed(position);
        pointerReleased(position);
    }
    std::function<Point(Point)> aim;                           // where a finger wants to go that comes down there. Unset: right there
    bool repeatsTap() const { return press_ == Press::same; }  // the second half of a double tap
    void goOnFrom(const Stage& other);                         // it lay above this one, or below, and has closed with its last tap
    void wheelTurned(Point position, int delta);
    Point pointer() const { return pointer_; }
    bool pointerDown() const { return pointerDown_; }
    std::int64_t sincePress() const { return now_ - pressedThen_; }                 // milliseconds. A tap is as old as its press
    Point pressedAt() const { return pressedAt_; }                                  // where it last went down, whoever has heard of that
    std::shared_ptr<DisplayObject> pressedOn() const { return pressedOn_.lock(); }  // what lay there, though a button nearby was meant
    bool handCursor() const { return handCursor_; }                                 // whether a hand should show there

    // Keys go to the object that has the focus, else to the stage. False when a listener prevented the default.
    bool keyPressed(int keyCode, char32_t character, bool ctrl = false, bool shift = false, bool alt = false);
    bool keyReleased(int keyCode, char32_t character, bool ctrl = false, bool shift = false, bool alt = false);
    void textTyped(std::string_view text);
    void setFocus(std::shared_ptr<DisplayObject> object);
    std::shared_ptr<DisplayObject> focus() const;

    // The topmost object that takes the mouse here, by what is drawn; null for none.
    std::shared_ptr<DisplayObject> objectAt(Point position);
    // Who hears of a press there; the stage itself where there is nobody. A finger that meets nothing to tap means what it nearly meets.
    std::shared_ptr<DisplayObject> meantAt(Point position);
    bool isDeafAt(Point position);  // something drags a list and holds the pointer, and what lies there isn't `alwaysHears`

    // One frame: playing clips go on, then everybody who listens hears "enterFrame".
    void advance(double milliseconds);

private:
    Stage() = default;

    std::shared_ptr<DisplayObject> targetAt(Point position);  // the stage itself where there is nobody
    std::shared_ptr<DisplayObject> metAt(Point position);     // likewise, by a finger or the mouse
    bool wantsTaps(const DisplayObject& object) const;
    enum class Press { other, same, tooSoon };  // another one than the last, the same, or on what has come there since
    Press compare(const std::shared_ptr<DisplayObject>& thing, Point position);
    void sendPointer(DisplayObject& target, std::string_view type, int delta = 0);
    void hover(std::shared_ptr<DisplayObject> object);
    bool sendKey(std::string_view type, int keyCode, char32_t character, bool ctrl, bool shift, bool alt);

    double stageWidth_ = standardWidth, stageHeight_ = 1536;
    Point pointer_, pressedAt_;
    Point aside_;  // from where the finger is to where it wants to be
    bool pointerDown_ = false;
    std::int64_t pressedThen_ = 0;
    Press press_ = Press::other;
    struct {
        std::weak_ptr<DisplayObject> thing;  // what the last tap meant,
        Point place;                         // there,
        std::int64_t counted = -doubleTap;   // then (milliseconds),
        std::int64_t touched = -doubleTap;   // and when a finger was last there, also to repeat it
    } last_;
    std::int64_t now_ = 0;
    std::weak_ptr<DisplayObject> pressed_, takes_, pressedOn_, hovered_, focus_;
    bool handCursor_ = false, fullScreen_ = false;
    std::vector<std::shared_ptr<DisplayObject>> awake_;  // kept, so that a frame needs no memory
};

}  // namespace stage
