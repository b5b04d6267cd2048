#pragma once
#include "screens/popup.h"

namespace reel {
class TaskAnim;
}

namespace store {

// An announcement that the content has for the players: a picture, a few words, and a way to what it is about.
class PopupMultipurpose : public screens::Popup<PopupMultipurpose> {
public:
    static constexpr const char *GOTO_CLOSE = "goto_close", *GOTO_SALE = "goto_sale", *GOTO_BAZAAR = "goto_bazaar";

    explicit PopupMultipurpose(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context);  // the one that was chosen last

private:
    std::vector<std::string> getAssetList() override;
    void initEveryTime() override;
    void toggleBox();
    void go();
    void leave();
    void rememberChoice() const;

    bool noMore_ = false;  // the player wants to see no further ones
};

// A picture alone.
class PopupNewsAd : public screens::Popup<PopupNewsAd> {
public:
    explicit PopupNewsAd(game::CorvaneContext& context);
    using Popup<PopupNewsAd>::show;
    // For whoever has something to do first: the step that opens it. Null unless it is to open.
    static std::shared_ptr<reel::TaskAnim> show(game::CorvaneContext& context, bool showPopup);
};

}  // namespace store
