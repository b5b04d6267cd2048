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

struct PopupButton {
    std::string name;                   // of the clip's child
    std::function<void()> action = {};  // on a tap; without one it closes the popup
    std::function<bool()> shown = {};   // false: hidden and dead; always shown without
    bool isDefault = false;             // sparkles now and then, to say what to do next
};

// What a popup is, at a glance. Each popup begins with it.
struct PopupDescription {
    std::string id;    // on the stack of views
    std::string clip;  // linkage name in the art libraries
    std::vector<PopupButton> buttons = {};
    double scrim = 0.6;      // how dark it gets behind the popup
    bool important = false;  // stands above tutorials, spinners and all other popups
    bool slides = true;      // comes in from above; else it is there at once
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
    // Slides out and closes this popup, whatever else has opened meanwhile. `then` comes in the next frame.
    void slideOutThenClose(base::Callback<void()> then = {});
    void close();  // at once

    // A tap on a button, by its name; the back key says "btn_close". Between two taps lie 300 ms, or the second one doesn't count
    // and the answer is false.
    virtual bool selectItem(std::string_view name);
    virtual void selectItemObj(stage::DisplayObject& object);  // on an object that was connected with `passEvent`
    virtual void selectRowData(const content::BaseVO& row, stage::DisplayObject& object);  // on an object that shows this row
    virtual void highlightItem(std::string_view name, bool on);
    void highlightButton(stage::Clip& button, bool on);
    void pressButton(stage::Clip& button);

protected:
    // What a popup adds. The clip is there, its texts and buttons too; what these write stands from the first moment on.
    virtual void initFirstTime() {}      // when the clip is new
    virtual void initEveryTime() {}      // each time before it shows. It may close the popup again
    virtual void removeConnections() {}  // it has closed, for whatever reason

    stage::Clip* clip() const { return clip_.get(); }
    void connectButtons();  // asks again which buttons show

    game::CorvaneContext& context_;

private:
    void initClip();
    void closed();
    void centre();
    void slideIn();
    void slideOut();
    std::shared_ptr<reel::AnimList> makeSlide();
    void becomeBackKeyTarget();
    void callWaiting();

    const PopupDescription description_;
    PopupMouseControl control_;
    std::shared_ptr<stage::Clip> clip_;
    std::shared_ptr<stage::Container> clipContainer_;  // scales the clip to the screen
    std::weak_ptr<frame::ControlHarness> harness_;     // of this show; none while the popup is closed
    std::shared_ptr<reel::AnimList> slide_;
    bool buttonClickEnabled_ = true, leaving_ = false;
    platform::Timers::Timer enableClicks_, backKey_;
    std::vector<base::Callback<void()>> afterClose_;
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
