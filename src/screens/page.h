#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/callback.h"
#include "base/object.h"
#include "game/corvane_context.h"
#include "screens/popup_mouse_control.h"
#include "screens/view_master.h"
#include "stage/clip.h"

namespace content {
struct BaseVO;
}

namespace screens {

struct PageButton {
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
    stage::Container* container = nullptr;  // it lies in there, else anywhere in the page
};

// What stands on a button: side by side, in its middle.
struct ButtonFace {
    std::string label;                 // a text or its key
    std::string icon = {}, cost = {};  // the key of a picture, and a price
    bool iconFirst = false;
    bool plateFollows = false;  // it becomes as wide as what stands on it; else long words get smaller letters
};

// A drawn part of the screen with buttons, texts and pictures: a popup (`ClipEventHandler`), or a panel under the tabs of one
// (`UITabWindowBase`). Both say in the same words what is to be seen there and what it does.
class Page : public base::Object {
public:
    explicit Page(game::CorvaneContext& context) : context_(context) {}
    game::CorvaneContext& context() const { return context_; }

    virtual std::vector<std::string> getAssetList() { return {}; }  // pictures that are loaded before it shows
    // The popup, and all that it shows. `then` comes in the next frame after that.
    virtual void slideOutThenClose(base::Callback<void()> then = {}) = 0;
    virtual void close() = 0;  // at once

    virtual bool selectItem(std::string_view name) = 0;  // a tap on a button; false when it didn't count, or was somebody else's
    // Taps on other objects, which the page has connected: by the object, or by the row of content that it shows.
    virtual void selectItemObj(stage::DisplayObject& object) = 0;
    virtual void selectRowData(const content::BaseVO& row, stage::DisplayObject& object) = 0;

    // Further buttons, whose taps `selectItem` hears. Null when there is none of this name.
    stage::Clip* connectButton(std::string_view name, const ButtonOptions& options = {});
    void connectButton(stage::Clip& button, const ButtonOptions& options = {});  // of a row, say
    void disconnectButton(std::string_view name, stage::Container* container = nullptr);
    void simpleInitButtonHelper(stage::Clip& button, std::string_view label, bool resizeBackground = true);  // likewise, with its words
    // A tap on the object, a button or any other, counts for the row that it shows.
    void connectRowData(stage::DisplayObject& object, const content::BaseVO& row);
    void disconnectRowData(stage::DisplayObject& object);
    virtual PopupMouseControl& control() = 0;

    // The plate of a button, and how it becomes wide enough for what stands on it, with all its looks. Null when it has none.
    static stage::DisplayObject* getBg(const stage::Clip& button);
    static stage::DisplayObject* resizeBg(const stage::Clip& button, double contentWidth);

protected:
    virtual void initEveryTime() {}      // it is about to show, with its texts and buttons, but can't be seen yet
    virtual void removeConnections() {}  // it has closed, for whatever reason

    std::vector<PageButton> buttons_;  // written by the constructor
    std::shared_ptr<stage::Clip> clip_;
    game::CorvaneContext& context_;

    stage::Clip* clip() const { return clip_.get(); }

    // Texts, pictures and frames of the clip's parts, at any depth; in a container only there. What isn't there is skipped.
    // A text may be a key, and belongs to a field or to the label of a button or a ribbon; long ones get smaller letters.
    void setTextField(std::string_view name, std::string_view textOrKey, stage::Container* container = nullptr) const;
    std::string formatted(double amount) const;  // "1,000", as the player writes it
    void setIcon(std::string_view name, std::string_view imageKey, stage::Container* container = nullptr) const;  // in the room left for it
    void addCenteredImage(std::string_view imageKey, stage::Container* container, double scale = 1) const;        // around its origin
    stage::Container* fetchImgCont(stage::Container* container = nullptr, std::string_view name = "img_container") const;
    stage::Container* fetchAndClearImgCont(stage::Container* container = nullptr, std::string_view name = "img_container") const;
    void setFrame(std::string_view name, std::string_view label, stage::Container* container = nullptr) const;

    void connectButtons();                               // those above; asks anew which ones show
    virtual bool pressOwnButton(std::string_view name);  // as a tap does; false when it is none of them
    void disableButton(std::string_view name);           // grey, and dead
    // What stands on a button. The second one connects it, too; so does the third, which puts the icon first and takes the
    // button's name as the key of its label, if it is given none.
    void initButton(stage::Clip* button, const ButtonFace& face) const;
    stage::Clip* initButton2(std::string_view name, const ButtonFace& face, const ButtonOptions& options = {});
    stage::Clip* initBasicButton(std::string_view name, ButtonFace face = {}, const ButtonOptions& options = {});
    // Those that show, side by side in the middle, as far apart as the content says.
    void centerButtons(const std::vector<std::string_view>& names, std::optional<double> gap = {}) const;
    void setDefaultButton(std::string_view name) { control().defaultButton = name; }  // glitters now and then, to say what to do next
    // Likewise, and Enter presses it, too. Only for buttons that lead on, be it into a level that takes energy: none that sells
    // something, or wants to know something.
    void setNextButton(std::string_view name) {
        setDefaultButton(name);
        control().nextButton = name;
    }

    // Tabs are buttons of which one is chosen.
    stage::Clip* connectTab(std::string_view name, bool selected = false, stage::Container* container = nullptr);
    void setTab(const stage::Clip* tab);
    void disconnectTabs();

    void disconnectAllButtons();
    void disconnectAllRowData();

private:
    void reportMissing(std::string_view what, std::string_view name, const stage::Container* container) const;

    std::vector<std::shared_ptr<stage::DisplayObject>> connected_, withRow_;  // the newest last
    std::vector<std::shared_ptr<stage::Clip>> tabs_;
    const stage::Clip* chosenTab_ = nullptr;
    mutable std::set<std::string> reported_;  // each missing part stands in the log once
};

}  // namespace screens
