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
//   assetGroups->loadGroup("map", base::on<&MapView::show>(this), Spinner::scrim);
//   assetGroups->loadAssets({"img_bank_sale"}, base::on<&PopupBank::fill>(this));
//
// It calls back in a later frame, also when a picture can't be had, and while the game is paused.
class AssetGroups : public base::Object {
public:
    using Loaded = base::Callback<void()>;

    explicit AssetGroups(frame::SystemContext& context);

    void loadAssets(const std::vector<std::string>& ids, Loaded loaded = {}, Spinner spinner = Spinner::none);
    // "map", "mapNavigation", "kt" (the kitchen), "levelStartPopup", "tutorial", "story", "messageCenter"
    void loadGroup(std::string_view type, Loaded loaded = {}, Spinner spinner = Spinner::none);
    // The task takes as long as the group does.
    void addTask(reel::TaskAnim& tasks, std::string_view type, std::string hint);

    // The loading clip turns as long as somebody holds it. "land_load_screen" is the one for journeys.
    [[nodiscard]] base::Hold showSpinner(Spinner spinner = Spinner::scrim, std::string_view clip = "main_load_screen");
    void hideSpinner() { spinner_.release(); }  // whoever holds it
    bool isShowSpinner() const { return spinner_.held(); }

    // What rooms know that come after this one. Each answers for its own, once the game is built.
    struct Game {
        std::function<bool()> tutorialIsShowing = [] { return false; };
        std::function<bool()> mapIsBeingBuilt = [] { return false; };  // for the first time, behind the load bar
        using Ids = std::vector<std::string>;
        std::function<Ids()> starGateImages = [] { return Ids(); };
        std::function<Ids()> storyImages = [] { return Ids(); };  // of the story that is about to be told, to its end
        std::function<Ids()> mapImagesShown = [] { return Ids(); };
    } game;

private:
    std::vector<std::string> listFor(std::string_view type) const;
    void flush();
    void spin(bool on);

    frame::SystemContext& context_;
    base::Holds spinner_;
    std::shared_ptr<stage::Clip> spinnerClip_;
    std::deque<std::string> loaded_;  // by groups, the oldest first
};

}  // namespace assets
