#pragma once
#include <cstdint>
#include <limits>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "assets/spinner_hold.h"
#include "base/has.h"
#include "platform/timers.h"
#include "screens/page.h"
#include "stage/tap.h"

namespace reel {
class AnimList;
struct StepOptions;
}  // namespace reel

namespace screens {

// What a popup is, at a glance.
struct PopupDescription {
    std::string id;                       // on the stack of views
    std::string clip = id;                // linkage name in the art libraries
    double scrim = 0.6;                   // how dark it gets behind the popup
    bool important = false;               // stands above tutorials, spinners and all other popups
    bool slides = true;                   // comes in from above, or by its frames "in", "still" and "out"; else it is there at once
    bool fresh = false;                   // a new clip each time, as the art has drawn it; else one that keeps what was done to it
    std::vector<std::string> costs = {};  // buttons that pay or give something up: they count once the player can have seen them
    bool uncalled = false;                // comes while he does something else: so does all of it
};

// The base of all popups and of the full-screen pages that are drawn as one clip. It shows the clip that the description names, in the
// player's language, wires its buttons, slides it in and out, and lets the back key close it. A popup itself says only what is its
// own: see "How to add a popup" in ARCHITECTURE.md.
class ClipEventHandler : public Page {
public:
    ClipEventHandler(game::CorvaneContext& context, PopupDescription description);
    ~ClipEventHandler() override;

    void open();  // does nothing while it is open
    bool isOpen() const { return !harness_.expired(); }
    bool isVisible() const { return isOpen() && !leaving_; }  // and not about to close
    // Closes this popup, whatever else has opened meanwhile, and begins what follows: both in the next frame. Only its picture slides out,
    // and nobody has to wait for that.
    void slideOutThenClose(base::Callback<void()> then = {}) override;
    void close() override;
    void afterClose(base::Callback<void()> then);  // as soon as it has closed, however that comes about

    bool selectItem(std::string_view name) override;  // the back key says "btn_close"
    void selectItemObj(stage::DisplayObject& object) override;
    void selectRowData(const content::BaseVO& row, stage::DisplayObject& object) override;
    virtual void highlightItem(std::string_view name, bool on);  // the mouse came or went

    // How a button looks under the mouse and under the finger
    virtual void highlightButton(stage::Clip& button, bool on);
    void pressButton(stage::Clip& button);
    void releaseButton();  // wherever the finger is by then

    // What the player can't have seen yet doesn't count, see `PopupDescription::costs`.
    // From now on: the same button means something else, say, or another popup has covered it. `time`: until he can have seen that.
    void countAsNew(std::int64_t time = stage::toNotice);
    void tappedTooSoon();    // he hasn't looked yet
    bool isNoticed() const;  // long enough ago
    bool isStill() const;    // it doesn't come in any more
    // The map has led here by itself. Until that can be seen, taps reach the map, and what he wants there takes its place. But not the
    // place of a lesson.
    void offer() {
        offered_ = isOpen();
        control_.showWhatCounts();
    }
    bool givesWay() const;
    void makeCost(std::string_view button) {
        if (!countsLate(button)) description_.costs.emplace_back(button);
    }
    bool isAllNew() const { return description_.uncalled; }  // also its cross, and what lies beside its buttons
    bool countsLate(std::string_view button) const {
        return isAllNew() || (greets_ && button != "btn_close") || base::has(description_.costs, button);
    }

    PopupMouseControl& control() override { return control_; }
    void pauseButtonAnim(bool pause) { pauseBtnAnim_ = pause; }  // the default button doesn't glitter meanwhile

protected:
    virtual void initFirstTime() {}  // before `initEveryTime`, when the clip is new

    PopupDescription description_;  // may change before it opens: another clip for another world

    void addToContainer(stage::Container& layer) const;         // stands there instead; its scrim stays
    void newButtonEffects() { control_.useNewEffects = true; }  // light runs over all buttons, also over those with frames for the mouse

    // How it comes and goes. Steps that a popup appends to these lists run when the movement is over.
    virtual void scaleAndPositionPopup();            // into the middle of the screen: again, when it has another size
    virtual double getXOffset() const { return 0; }  // half of it moves the popup to the right
    virtual std::shared_ptr<reel::AnimList> slideIn(std::int64_t fadeDuration = 200);

private:
    void initClip();
    void showWaiting();
    void endWaiting();
    bool hasCome() const { return cameAt_ != notYet; }
    void build(const std::shared_ptr<clips::ControlHarness>& harness, bool isDark);  // below it, since its pictures had to be loaded
    void comeIn();
    void closed();
    void leave();
    void showLeaving(clips::ControlHarness& harness) const;
    std::shared_ptr<reel::AnimList> makeSlide();
    void darken(double from) const;
    bool movesByFrames() const;
    void playFrames(reel::AnimList& list, const char* label, const reel::StepOptions& options) const;
    void becomeBackKeyTarget();
    void callWaiting();
    void armIdleHint();
    void handleIdleButtonTimer();
    void armAutoClick();

    PopupMouseControl control_;
    std::shared_ptr<stage::Container> clipContainer_;  // scales the clip to the screen
    std::weak_ptr<clips::ControlHarness> harness_;     // of this show; none while the popup is closed
    std::shared_ptr<reel::AnimList> slide_;
    bool knowsClip_ = false;  // `initFirstTime` has been through
    bool leaving_ = false, pauseBtnAnim_ = false;
    bool greets_ = false;   // the map has opened it by itself
    bool offered_ = false;  // only to go on with
    std::weak_ptr<stage::Clip> pressed_;
    platform::Timers::Timer release_, backKey_;
    std::vector<base::Callback<void()>> afterClose_;
    static constexpr std::int64_t notYet = std::numeric_limits<std::int64_t>::max();
    std::int64_t cameAt_ = 0, newSince_ = 0;
    platform::Timers::Timer late_;
    assets::SpinnerHold spinner_;  // until it has come
    int idleTimer_ = -1;
};

}  // namespace screens
