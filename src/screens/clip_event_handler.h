#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/has.h"
#include "platform/timers.h"
#include "screens/page.h"
#include "screens/taps_behind.h"

namespace reel {
class AnimList;
struct StepOptions;
}  // namespace reel

namespace screens {

// What a popup is, at a glance.
struct PopupDescription {
    std::string id;                         // on the stack of views
    std::string clip = id;                  // linkage name in the art libraries
    double scrim = 0.6;                     // how dark it gets behind the popup
    bool important = false;                 // stands above tutorials, spinners and all other popups
    bool slides = true;                     // comes in from above, or by its frames "in", "still" and "out"; else it is there at once
    bool fresh = false;                     // a new clip each time, as the art has drawn it; else one that keeps what was done to it
    std::vector<std::string> costs = {};    // buttons that pay or give something up: they count only when a tap `isMeant`
    std::vector<std::string> mayCost = {};  // those that do so only now and then: the popup itself knows when
};
// The base of all popups and of the full-screen pages that are drawn as one clip. It shows the clip that the description names, in the
// player's language, wires its buttons, slides it in and out, and lets the back key close it. A popup itself says only what is its
// own: see "How to add a popup" in ARCHITECTURE.md.
class ClipEventHandler : public Page {
public:
    static constexpr std::int64_t toNotice = 800;  // milliseconds that a price must have shown

    ClipEventHandler(game::CorvaneContext& context, PopupDescription description);
    ~ClipEventHandler() override;

    void open();  // does nothing while it is open
    bool isOpen() const { return !harness_.expired(); }
    bool isVisible() const { return isOpen() && !leaving_; }  // and not on its way out
    // Slides out and closes this popup, whatever else has opened meanwhile.
    void slideOutThenClose(base::Callback<void()> then = {}) override;
    void close() override;
    void afterClose(base::Callback<void()> then);  // in the next frame after it has closed, however that comes about

    // The back key says "btn_close". Taps within 300 ms after another one don't count: false.
    bool selectItem(std::string_view name) override;
    bool takesTaps() const { return buttonClickEnabled_; }  // else there is a pause after a button
    void endPause() { buttonClickEnabled_ |= enableClicks_.running(); }
    void tappedNowhere();  // beside all buttons
    void selectItemObj(stage::DisplayObject& object) override;
    void selectRowData(const content::BaseVO& row, stage::DisplayObject& object) override;
    virtual void highlightItem(std::string_view name, bool on);  // the mouse came or went

    // How a button looks under the mouse and under the finger
    virtual void highlightButton(stage::Clip& button, bool on);
    void pressButton(stage::Clip& button);
    void releaseButton();  // wherever the finger is by then

    // Whoever taps again, since nothing seems to happen, hits what has just come in under his finger. Where a tap costs something, that
    // one doesn't count.
    bool isNoticed() const;  // the player can have seen it
    bool isMeant(const stage::DisplayObject& tapped) const;
    bool costs(const stage::DisplayObject& tapped) const { return base::has(description_.costs, tapped.name); }
    bool mayCost(const stage::DisplayObject& tapped) const { return costs(tapped) || base::has(description_.mayCost, tapped.name); }
    double clarity(const stage::DisplayObject& button) const;  // its opacity: below 1 as long as no tap on it counts

    PopupMouseControl& control() override { return control_; }
    void pauseButtonAnim(bool pause) { pauseBtnAnim_ = pause; }  // the default button doesn't glitter meanwhile

protected:
    virtual void initFirstTime() {}  // before `initEveryTime`, when the clip is new

    PopupDescription description_;    // may change before it opens: another clip for another world
    bool buttonClickEnabled_ = true;  // taps count; true again after each pause, or when a popup presses its own buttons

    void countAsNew();  // from now on, since the same button means something else
    bool passOver();    // such a tap, or the back key, which may try again. Always false, for `selectItem`

    void addToContainer(stage::Container& layer) const;         // stands there instead; its scrim stays
    void newButtonEffects() { control_.useNewEffects = true; }  // light runs over all buttons, also over those with frames for the mouse

    // How it comes and goes. Steps that a popup appends to these lists run when the movement is over.
    virtual void scaleAndPositionPopup();            // into the middle of the screen: again, when it has another size
    virtual double getXOffset() const { return 0; }  // half of it moves the popup to the right
    virtual std::shared_ptr<reel::AnimList> slideIn(std::int64_t fadeDuration = 200);
    std::shared_ptr<reel::AnimList> slideOut();  // it stays open, and takes no more taps

private:
    void initClip();
    void build(const std::shared_ptr<clips::ControlHarness>& harness, bool isDark);  // below it, since its pictures had to be loaded
    void comeIn();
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
    TapsBehind tapsBehind_;
    std::shared_ptr<stage::Container> clipContainer_;  // scales the clip to the screen
    std::weak_ptr<clips::ControlHarness> harness_;     // of this show; none while the popup is closed
    std::shared_ptr<reel::AnimList> slide_;
    bool knowsClip_ = false;  // `initFirstTime` has been through
    bool leaving_ = false, pauseBtnAnim_ = false;
    std::weak_ptr<stage::Clip> pressed_;
    platform::Timers::Timer enableClicks_, backKey_;
    std::vector<base::Callback<void()>> afterClose_;
    std::int64_t cameAt_ = 0, noticedAt_ = 0;
    int idleTimer_ = -1;
};

}  // namespace screens
