#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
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
struct StepOptions;
}  // namespace reel

namespace screens {

// What a popup is, at a glance.
struct PopupDescription {
    std::string id;          // on the stack of views
    std::string clip = id;   // linkage name in the art libraries
    double scrim = 0.6;      // how dark it gets behind the popup
    bool important = false;  // stands above tutorials, spinners and all other popups
    bool slides = true;      // comes in from above, or by its frames "in", "still" and "out"; else it is there at once
    bool fresh = false;      // a new clip each time, as the art has drawn it; else one that keeps what was done to it
};
struct PopupButton {
    std::string name;                   // of the clip's child
    std::function<void()> action = {};  // on a tap; without one it closes the popup
    std::function<bool()> shown = {};   // false: hidden, and only the back key presses it; always shown without
    std::string clue = {};              // for error reports, where "btn_close_click" says too little
};

// How a further button is connected.
struct ButtonOptions {
    bool isDefault = false;  // see `setDefaultButton`
    bool hover = true;       // the mouse lights it up
    bool hideImageAndCost = false;
    bool passEvent = false;                 // `selectItemObj` hears of the button itself: for many of one name
    stage::Container* container = nullptr;  // it lies in there, else anywhere in the popup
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
    void close();                                  // at once
    void afterClose(base::Callback<void()> then);  // in the next frame after it has closed, however that comes about

    // A tap on a button, by its name; the back key says "btn_close". Taps within 300 ms after another one don't count: false.
    virtual bool selectItem(std::string_view name);
    // Taps on other objects, which the popup has connected to its `control`: by the object, or by the row of content that it shows.
    virtual void selectItemObj(stage::DisplayObject& object);
    virtual void selectRowData(const content::BaseVO& row, stage::DisplayObject& object);
    virtual void highlightItem(std::string_view name, bool on);  // the mouse came or went

    // How a button looks under the mouse and under the finger
    virtual void highlightButton(stage::Clip& button, bool on);
    void pressButton(stage::Clip& button);
    void releaseButton();  // wherever the finger is by then

    // Further buttons, whose taps `selectItem` hears. Null when there is none of this name.
    stage::Clip* connectButton(std::string_view name, const ButtonOptions& options = {});
    void connectButton(stage::Clip& button, const ButtonOptions& options = {});  // of a row, say
    void disconnectButton(std::string_view name, stage::Container* container = nullptr);
    void simpleInitButtonHelper(stage::Clip& button, std::string_view label, bool resizeBackground = true);  // likewise, with its words
    PopupMouseControl& control() { return control_; }
    void pauseButtonAnim(bool pause) { pauseBtnAnim_ = pause; }  // the default button doesn't glitter meanwhile

    // The plate of a button, and how it becomes wide enough for what stands on it, with all its looks. Null when it has none.
    static stage::DisplayObject* getBg(const stage::Clip& button);
    static stage::DisplayObject* resizeBg(const stage::Clip& button, double contentWidth);

protected:
    // What a popup adds. Its clip is there, with texts and buttons, but can't be seen yet.
    virtual void initFirstTime() {}      // the clip is new
    virtual void initEveryTime() {}      // it is about to show; it may also close again
    virtual void removeConnections() {}  // it has closed, for whatever reason

    PopupDescription description_;      // may change before it opens: another clip for another world
    std::vector<PopupButton> buttons_;  // written by the constructor
    bool buttonClickEnabled_ = true;    // taps count; true again after each pause, or when a popup presses its own buttons

    stage::Clip* clip() const { return clip_.get(); }
    void addToContainer(stage::Container& layer) const;  // stands there instead; its scrim stays

    // Texts, pictures and frames of the clip's parts, at any depth; in a container only there. What isn't there is skipped.
    // A text may be a key, and belongs to a field or to the label of a button or a ribbon; long ones get smaller letters.
    void setTextField(std::string_view name, std::string_view textOrKey, stage::Container* container = nullptr) const;
    void setIcon(std::string_view name, std::string_view imageKey) const;  // in the room that the art left for it
    void addCenteredImage(std::string_view imageKey, stage::Container* container, double scale = 1) const;  // around its origin
    stage::Container* fetchImgCont(stage::Container* container = nullptr, std::string_view name = "img_container") const;
    stage::Container* fetchAndClearImgCont(stage::Container* container = nullptr, std::string_view name = "img_container") const;
    void setFrame(std::string_view name, std::string_view label, stage::Container* container = nullptr) const;

    void connectButtons();                      // those above; asks anew which ones show
    void disableButton(std::string_view name);  // grey, and dead
    // What stands on a button. The second one connects it, too; so does the third, which puts the icon first and takes the
    // button's name as the key of its label, if it is given none.
    void initButton(stage::Clip* button, const ButtonFace& face) const;
    stage::Clip* initButton2(std::string_view name, const ButtonFace& face, const ButtonOptions& options = {});
    stage::Clip* initBasicButton(std::string_view name, ButtonFace face = {}, const ButtonOptions& options = {});
    // Those that show, side by side in the middle, as far apart as the content says.
    void centerButtons(const std::vector<std::string_view>& names, std::optional<double> gap = {}) const;
    void setDefaultButton(std::string_view name) { defaultButton_ = name; }  // glitters now and then, to say what to do next
    void newButtonEffects();  // light runs over all buttons, also over those with frames of their own for the mouse

    // Tabs are buttons of which one is chosen.
    stage::Clip* connectTab(std::string_view name, bool selected = false, stage::Container* container = nullptr);
    void setTab(const stage::Clip* tab);
    void disconnectTabs();

    // How it comes and goes. Steps that a popup appends to these lists run when the movement is over.
    virtual void scaleAndPositionPopup();            // into the middle of the screen: again, when it has another size
    virtual double getXOffset() const { return 0; }  // half of it moves the popup to the right
    virtual std::shared_ptr<reel::AnimList> slideIn(std::int64_t fadeDuration = 200);
    std::shared_ptr<reel::AnimList> slideOut();  // it stays open, and takes no more taps

    game::CorvaneContext& context_;

private:
    void initClip();
    void closed();
    std::shared_ptr<reel::AnimList> makeSlide();
    void fadeScrim(double from, double to, std::int64_t wait) const;
    bool movesByFrames() const;
    void playFrames(reel::AnimList& list, const char* label, const reel::StepOptions& options) const;
    void becomeBackKeyTarget();
    void callWaiting();
    void enableClicks();
    void armIdleHint();
    void handleIdleButtonTimer();
    void armAutoClick();

    PopupMouseControl control_;
    std::shared_ptr<stage::Clip> clip_;
    std::shared_ptr<stage::Container> clipContainer_;  // scales the clip to the screen
    std::weak_ptr<clips::ControlHarness> harness_;     // of this show; none while the popup is closed
    std::shared_ptr<reel::AnimList> slide_;
    bool knowsClip_ = false;  // `initFirstTime` has been through
    bool leaving_ = false, pauseBtnAnim_ = false;
    std::weak_ptr<stage::Clip> pressed_;
    platform::Timers::Timer enableClicks_, backKey_;
    std::vector<base::Callback<void()>> afterClose_;
    std::string defaultButton_;
    int idleTimer_ = -1;
    std::vector<std::shared_ptr<stage::Clip>> tabs_;
    const stage::Clip* chosenTab_ = nullptr;
};

}  // namespace screens
