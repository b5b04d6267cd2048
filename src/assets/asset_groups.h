#pragma once
#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/callback.h"
#include "base/hold.h"
#include "base/object.h"
#include "platform/timers.h"
#include "stage/clip.h"

namespace frame {
class SystemContext;
}
namespace reel {
class TaskAnim;
}

namespace assets {

enum class Spinner { none, plain, scrim };  // with a scrim nothing below it can be tapped

// Loads the pictures of a screen before it shows. The column "load" of the content names the groups that a picture belongs to:
//
//   assetGroups->loadGroup(AssetGroups::TYPE_MAP, base::on<&MapView::show>(this), Spinner::scrim);
//   assetGroups->loadAssets({"img_bank_sale"}, base::on<&PopupBank::fill>(this));
//
// It calls back in a later frame, also when a picture can't be had, and while the game is paused.
class AssetGroups : public base::Object {
public:
    using Ids = std::vector<std::string>;
    using Loaded = base::Callback<void(const Ids& assetsToLoad)>;  // those that were missing

    // The screens. Of some the content tells no pictures; any other name is that of a single picture.
    static constexpr const char* TYPE_MAP = "map";
    static constexpr const char* TYPE_MAP_NAVIGATION = "mapNavigation";
    static constexpr const char* TYPE_KITCHEN = "kt";
    static constexpr const char* TYPE_CURRENT_LEVEL = "currLev";
    static constexpr const char* TYPE_CURRENT_LEVEL_MARKET = "currLevMarket";
    static constexpr const char* TYPE_MARKET = "market";
    static constexpr const char* TYPE_LEVEL_START_POPUP = "levelStartPopup";
    static constexpr const char* TYPE_TUTORIAL = "tutorial";
    static constexpr const char* TYPE_NUF_TUTORIAL = "nuf.tutorial.1";  // the first one of a new player
    static constexpr const char* TYPE_STORY = "story";
    static constexpr const char* TYPE_MESSAGE_CENTER_GIFTS = "messageCenter";

    explicit AssetGroups(frame::SystemContext& context);

    void loadAssets(const Ids& ids, Loaded loaded = {}, Spinner spinner = Spinner::none);
    void loadGroup(std::string_view type, Loaded loaded = {}, Spinner spinner = Spinner::none);
    // The task takes as long as the group does. Groups that are loaded this way come one after another.
    void addTask(reel::TaskAnim& tasks, std::string_view type, std::string hint);

    // The loading clip turns as long as somebody holds it. "land_load_screen" is the one for journeys.
    static constexpr const char* SPINNER = "main_load_screen";
    [[nodiscard]] base::Hold showSpinner(Spinner spinner = Spinner::scrim, std::string_view clip = SPINNER);
    [[nodiscard]] base::Hold showWayOut(const base::Callback<void()>& leave);  // a cross beside it: see `SpinnerHold`
    void hideSpinner() { spinner_.release(); }                                 // whoever holds it
    bool isShowSpinner() const { return spinner_.held(); }

    // What rooms know that come after this one. Each answers for its own, once the game is built.
    struct Game {
        std::function<bool()> tutorialIsShowing = [] { return false; };
        std::function<bool()> titleCoversMap = [] { return false; };  // which loads, or is drawn already: no spinner turns there
        std::function<Ids()> starGateImages = [] { return Ids(); };
        std::function<Ids()> storyImages = [] { return Ids(); };      // of the story that is about to be told, to its end
        std::function<Ids()> newspaperImages = [] { return Ids(); };  // of what it offers; on the web the map shows them
        std::function<Ids()> mapImagesShown = [] { return Ids(); };
    } game;

private:
    Ids prepareList(std::string_view type) const;
    Ids besideTheMap() const;
    Ids missingOf(const Ids& ids) const;
    // What `mayCome` needn't be here: it shows as soon as it is.
    void load(const Ids& ids, const Ids& mayCome, Loaded loaded, Spinner spinner);
    Ids standardAssets(std::string_view groupId) const;  // of a group that the content names
    void countAnew(int bytes) const;
    void checkFlushing();
    void spin(bool on);

    frame::SystemContext& context_;
    base::Holds spinner_;
    std::shared_ptr<stage::Clip> spinnerClip_;
    platform::Timers::Timer appears_;
    std::int64_t endedAt_ = -1000000;     // long ago
    std::deque<std::string> flushQueue_;  // what groups have loaded, the oldest first
    bool groupLoading_ = false;           // for a task
};

}  // namespace assets
