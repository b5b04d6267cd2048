#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/callback.h"
#include "base/object.h"
#include "game/corvane_context.h"
#include "platform/timers.h"
#include "screens/popup_mouse_control.h"
#include "screens/view_master.h"
#include "stage/clip.h"

namespace content {
struct BaseVO;
}
namespace reel {
class AnimList;
}

namespace screens {

// What a popup is, at a glance.
struct PopupDescription {
    std::string id;          // on the stack of views
    std::string clip = id;   // linkage name in the art libraries
    double scrim = 0.6;      // how dark it gets behind the popup
    bool important = false;  // stands above tutorials, spinners and all other popups
    bool slides = true;      // comes in from above, or by its frames "in", "still" and "out"; else it is there at once
};
struct PopupButton {
    std::string name;                   // of the clip's child
    std::function<void()> action = {};  // on a tap; without one it closes the popup
    std::function<bool()> shown = {};   // false: hidden and dead; always shown without
};

// What stands on a button: side by side, in its middle.
struct ButtonFace {
    std::string label;                 // a text or its key
    std::string icon = {}, cost = {};  // the key of a picture, and a price
    bool iconFirst = false;
    bool plateFollows = false;  // it becomes as wide as what stands on it; else long words get smaller letters
};

// The base of all popups and of the full-screen pages that are drawn as one clip. It shows the clip that the description names, in the
// player's language, wires its buttons, slides it in and out, and lets the back key close it. A popup itself says only what is its
// own: see "How to add a popup" in ARCHITECTURE.md.
class ClipEventHandler : public base::Object {
public:
    ClipEventHandler(game::CorvaneContext& context, PopupDescription description);
    ~ClipEventHandler() override;

    void open();  // does nothing while it is open
    bool isOpen() const { return !harness_.expired(); }
    bool isVisible() const { return isOpen() && !leaving_; }  // and not on its way out
    // Slides out and closes this popup, whatever else has opened meanwhile. `then` comes in the next frame.
    void slideOutThenClose(base::Callback<void()> then = {});
    void close();  // at once

    // A tap on a button, by its name; the back key says "btn_close". Taps within 300 ms after another one don't count: false.
    virtual bool selectItem(std::string_view name);
    // Taps on other objects, which the popup has connected to its `control`: by the object, or by the row of content that it shows.
    virtual void selectItemObj(stage::DisplayObject& object);
    virtual void selectRowData(const content::BaseVO& row, stage::DisplayObject& object);
    virtual void highlightItem(std::string_view name, bool on);  // the mouse came or went

    // How a button looks under the mouse and under the finger
    void highlightButton(stage::Clip& button, bool on);
    void pressButton(stage::Clip& button);
    void releaseButton();  // wherever the finger is by then

    // Further buttons, whose taps `selectItem` hears. Null when there is none of this name.
    stage::Clip* connectButton(std::string_view name, stage::Container* container = nullptr);
    void disconnectButton(std::string_view name, stage::Container* container = nullptr);
    PopupMouseControl& control() { return control_; }

protected:
    // What a popup adds. Its clip is there, with texts and buttons, but can't be seen yet.
    virtual void initFirstTime() {}      // the clip is new
    virtual void initEveryTime() {}      // it is about to show; it may also close again
    virtual void removeConnections() {}  // it has closed, for whatever reason

    std::vector<PopupButton> buttons_;  // written by the constructor

    stage::Clip* clip() const { return clip_.get(); }
    void moveTo(stage::Container& layer) const;  // stands there instead; its scrim stays
    // A text or its key, for a field or for the label of a button or a ribbon; and a picture for the room that the art left for it.
    void setText(std::string_view name, std::string_view textOrKey) const;
    void setIcon(std::string_view name, std::string_view imageKey) const;
    void connectButtons();                      // those above; asks anew which ones show
    void disableButton(std::string_view name);  // grey, and dead
    void setFace(stage::Clip* button, const ButtonFace& face) const;
    void centerButtons(const std::vector<std::string_view>& names, double gap = 0) const;  // those that show, side by side
    void setDefaultButton(std::string_view name) { defaultButton_ = name; }                // glitters now and then, to say what to do next

    // Tabs are buttons of which one is chosen.
    stage::Clip* connectTab(std::string_view name, bool selected = false);
    void setTab(const stage::Clip* tab);
    void disconnectTabs();

    game::CorvaneContext& context_;

private:
    void initClip();
    void closed();
    void centre();
    void slideIn();
    void slideOut();
    std::shared_ptr<reel::AnimList> makeSlide();
    bool movesByFrames() const;
    void becomeBackKeyTarget();
    void callWaiting();
    void enableClicks();
    void armIdleHint();
    void giveIdleHint();
    void armAutoClick();

    const PopupDescription description_;
    PopupMouseControl control_;
    std::shared_ptr<stage::Clip> clip_;
    std::shared_ptr<stage::Container> clipContainer_;  // scales the clip to the screen
    std::weak_ptr<frame::ControlHarness> harness_;     // of this show; none while the popup is closed
    std::shared_ptr<reel::AnimList> slide_;
    bool buttonClickEnabled_ = true, leaving_ = false;
    std::weak_ptr<stage::Clip> pressed_;
    platform::Timers::Timer enableClicks_, backKey_;
    std::vector<base::Callback<void()>> afterClose_;
    std::string defaultButton_;
    int idleTimer_ = -1;
    std::vector<std::shared_ptr<stage::Clip>> tabs_;
    const stage::Clip* chosenTab_ = nullptr;
};

// `class PopupRateGame : public Popup<PopupRateGame>` can be reached from everywhere, and there is one of it in a run.
template <class T>
class Popup : public ClipEventHandler {
public:
    using ClipEventHandler::ClipEventHandler;
    static T& getInstance(game::CorvaneContext& context) { return context.viewMaster->popup<T>(); }
    static void show(game::CorvaneContext& context) { getInstance(context).open(); }
};

}  // namespace screens
