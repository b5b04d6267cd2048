#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <typeindex>
#include <vector>

#include "base/callback.h"
#include "base/object.h"
#include "screens/clip_texts.h"
#include "screens/screen_art.h"
#include "stage/clip.h"

namespace clips {
class ControlHarness;
}
namespace game {
class CorvaneContext;
}

namespace screens {

class ClipEventHandler;

// What is on the screen: at the bottom the base view, which is the map ("mapView") or the kitchen ("kitchenView"), above it the
// open popups, each with a scrim below it. Every view has a harness, which lets go of all that the view has hooked up when it
// closes; that of the view on top is the context's `viewHarness`.
//
// A view is known by the name of its container, "view-top-" and its id, and found by any part of that name.
class ViewMaster : public ClipTexts, public ScreenArt, public base::Object {
public:
    explicit ViewMaster(game::CorvaneContext& context);
    ~ViewMaster() override;

    // `build` fills the new view. It may close the view again at once.
    void switchView(std::string_view id, const base::Callback<void()>& build = {}, base::Callback<void()> closed = {});
    // Nothing happens when such a view is open already. One that can't be built closes again.
    void showPopup(std::string_view id, const base::Callback<void()>& build, base::Callback<void()> closed = {}, double scrimAlpha = 0.6,
                   bool important = false);
    // Closes the view on top: the base view too, unless `force` is off. With an id only if that one is on top.
    void closePopup(std::string_view id = {}, bool force = true);
    void closeView(const clips::ControlHarness& harness);  // wherever it stands
    void clearStack();
    void clearStackUntil(std::string_view id);  // until this one is on top
    void hideAllPopups() { clearStack(); }      // and the base view

    bool isViewShowing(std::string_view id, bool topOnly = false) const;
    bool isPopupShowing(std::string_view id) const { return isViewShowing(id); }
    bool popupShowing() const { return views_.size() > 1; }
    std::size_t numHarness() const { return views_.size(); }
    std::string getCurrentPopupName() const;                   // of the container on top, also of the base view; empty when there is none
    bool isCovered(const stage::DisplayObject& object) const;  // by a popup that it is no part of
    std::weak_ptr<stage::DisplayObject> pictureThatLeaves;     // of the popup that has closed last, until it is out of sight

    // Scrims beside those of the popups
    using Scrim = std::shared_ptr<stage::Container>;
    void showScrim(double alpha = 0.3, bool important = false);
    void hideScrim();  // the top one, whoever has put it there
    const std::vector<Scrim>& scrimStack() const { return scrims_; }
    Scrim scrimOf(const clips::ControlHarness& popup) const;  // null when it has none
    Scrim scrimBelow(const Scrim& scrim) const;               // that one turns clear meanwhile: two would darken twice
    void showSpinnerScrim() { showOnce(spinnerScrim_); }
    void hideSpinnerScrim() { remove(spinnerScrim_); }
    void showAdsScrim() { showOnce(adsScrim_); }
    void hideAdsScrim() { remove(adsScrim_); }

    // The popups that the back key closes, the newest last. True when one of them took it.
    void onPopupActivedHandler(ClipEventHandler& popup);
    void onPopupDeactivedHandler(ClipEventHandler& popup);
    bool onBackButtonHandler();
    const std::vector<ClipEventHandler*>& popupInstances() const { return popupInstances_; }

    // The one popup of its kind, made when it is first asked for.
    template <class T>
    T& popup() {
        std::shared_ptr<ClipEventHandler>& made = popups_[typeid(T)];
        if (!made) made = std::make_shared<T>(context_);
        return static_cast<T&>(*made);
    }

    // The bars of the map, which makes them: what the player has, above, and the ways to stores and friends, below.
    std::shared_ptr<stage::Container> topHud, bottomHud;
    void showTopHud(bool show, bool specialTokens = false, bool controls = false, double y = 0) const;
    void repositionBottomHud() const;  // to the lower edge of the screen
    void showFullScreenControls(bool show) const;
    std::shared_ptr<stage::Clip> showPracticeHud(bool show, double y = 0) const;  // instead of them, in levels that don't count

    std::string mouseOverBtn;  // the button of a popup under the pointer

    // What popups ask of rooms that come after this one. Each answers for its own, once the game is built.
    struct Game {
        std::function<bool()> isNormalWorld = [] { return true; };  // else a special one
        std::function<bool()> canClickMap = [] { return true; };
        std::function<bool()> opensByItself = [] { return false; };  // what opens now: nobody has tapped anything for it
        std::function<int()> highestLevel = [] { return 0; };
        // As soon as the map shows and rests. One of them at a time.
        std::function<void(base::Callback<void()> callback)> addMapShownCallback = [](const base::Callback<void()>& callback) {
            callback();
        };
        // The same, unless the player wants something else before.
        std::function<void(base::Callback<void()> callback)> suggestOnMap = [](const base::Callback<void()>& callback) { callback(); };
        // Friends, by their ids. A gift is remembered with its time (seconds) when it has really left.
        std::function<void(const base::Value& friendData)> loadFriendProfilePic = [](const base::Value&) {};
        std::function<double(const std::string& id)> lastGiftTime = [](const std::string&) { return 0; };
        std::function<bool(const std::string& id, const std::string& gift)> sendGift = [](auto&, auto&) { return false; };
    } game;

private:
    struct View {
        std::shared_ptr<clips::ControlHarness> harness;
        std::string name;
        Scrim scrim;  // none of the base view
    };
    std::shared_ptr<clips::ControlHarness> makeView(std::string_view id, std::shared_ptr<stage::Container> container, Scrim scrim,
                                                    base::Callback<void()> closed);
    void close(std::size_t index);
    void comeOutOfTheDark() const;  // what shows from now on
    Scrim makeScrim(stage::Container& layer, double alpha) const;
    void remove(Scrim& scrim);
    void showOnce(Scrim& scrim) const;

    game::CorvaneContext& context_;
    std::vector<View> views_;
    std::vector<Scrim> scrims_;
    Scrim spinnerScrim_, adsScrim_;
    std::vector<ClipEventHandler*> popupInstances_;
    std::map<std::type_index, std::shared_ptr<ClipEventHandler>> popups_;
};

}  // namespace screens
