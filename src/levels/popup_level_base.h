#pragma once
#include "content/rows/level_rows.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/rules/level_model.h"
#include "levels/score_panel.h"
#include "map/locations.h"
#include "screens/popup.h"

namespace levels {

// What the popups around a level share: its stars, its goals, and what it pays. They are about the level where the player stands.
class PopupLevelBase : public screens::ClipEventHandler {
public:
    PopupLevelBase(game::CorvaneContext& context, screens::PopupDescription description);
    bool selectItem(std::string_view name) override;
    void selectItemObj(stage::DisplayObject& object) override;
    void highlightButton(stage::Clip& button, bool on) override;  // with a mouse, a star tells what it takes

protected:
    const content::LevelsVO& level() const;
    std::string levelTitle() const;  // "Level 12"
    std::string text(std::string_view key) const;

    // The outer part of a star shows the record, the inner one what counts now: "none", "fail", "pass" or "high".
    struct StarLook {
        const char *outer, *inner;
        bool goal = false;  // the coins that it takes stand on it
    };
    std::vector<stage::Clip*> setupStars(const std::function<StarLook(int star)>& lookOf);  // gives those that the level has

    // Pictures with words, side by side in the middle of their row. The slots are numbered from 1; those left over hide.
    struct Slot {
        std::string image, text;
        const char* frame = "";                 // "success" or "fail", or what else the art knows
        std::optional<std::string> which = {};  // a title below it, where the art has room for one
    };
    // A `word` of the art may stand before them: "Bonus:"
    void setupSlots(const char* row, const char* slot, const char* textField, const std::vector<Slot>& shown, const char* word = "");
    std::vector<Slot> goals() const;  // "460/500": how far the player got, in coins and each order goal

    // "You earned: 1,480" and a coin, likewise, and whatever stands beside them.
    void setupCoinLine(const char* row, const char* label, const char* amountField, double amount,
                       const std::vector<stage::Clip*>& beside = {}) const;

    // Of a feast: the rounds behind the player, his own, and those to come. They have titles, unless they are to be called "Round 1".
    void setupRounds(const char* strip, double current, const std::string& called = {}) const;

    // One of the player's things, with its picture, its name and how much of it there is.
    void setupThing(stage::Clip& place, const char* name, const char* amount, const content::Scalar& thing) const;

    void showFriends();  // on their board beside the popup, until it closes

    // Closes, and opens the kitchen once nothing else `isWaited` for. Until then the map takes no taps, so that it is this level.
    void closeThenCook(std::function<bool()> isWaited = {});

    double nextCoinGoal() const;  // of the star to earn next, or of the last one

private:
    ScorePanel friends_;
    std::map<std::string, double> gaps_;  // between the slots of a row, as the art has drawn them
};

}  // namespace levels
