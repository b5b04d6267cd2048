#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/callback.h"
#include "base/hold.h"
#include "base/object.h"
#include "base/value.h"
#include "stage/clip.h"
#include "stage/tap.h"

namespace game {
class CorvaneContext;
}

namespace map {

// The bars over the map: above what the player has, below the ways to everything else. Each button shows as soon as its room has said
// where it leads:
//
//     context.hudView->lead("btn_market", {.tap = base::on<&Store::open>(this)});
//
// Amounts always show; with a way to get more they have a plus sign.
class HUDView : public base::Object {
public:
    struct Way {
        base::Callback<void()> tap{};
        std::function<bool()> open{};         // whether it shows, asked each second. Unset: always
        std::function<std::string()> text{};  // a countdown or the like that stands on it, asked each second
        std::function<int()> waiting{};       // how much waits behind it for the player: a red number on the button
        bool leads = true;                    // elsewhere: what the map shows by itself ends
    };

    enum class World { everywhere, normal, openLand, special };  // where something shows; openLand: a normal one with an open level

    explicit HUDView(game::CorvaneContext& context);
    void connect();

    void lead(std::string_view button, Way way);
    void connectHUD();  // the map shows
    void update();      // what shows, and where: at once, when something has changed
    bool foldMenus(const stage::DisplayObject* inUse = nullptr);  // but for the one to which this belongs; whether any was open

    // Null when it doesn't show yet
    stage::Clip* findChildHudTop(std::string_view name) const;
    stage::Clip* findChildHudBottom(std::string_view name) const;

    // Some of one of the player's values flies from there to its counter; at once `landed` where there is none.
    void flyToCounter(std::string_view value, const stage::DisplayObject& from, const base::Callback<void()>& landed) const;

    // Something new shows large, and flies to where it will lie: into this button, or into the one that unfolds it.
    void flyToButton(std::string_view button, const std::shared_ptr<stage::Clip>& thing, base::Hold untilThere) const;

    // Lends the amounts to a popup that deals in them, which has just opened. They stay where they are, above it, until it closes.
    // `minimal`: only coins and gems. Without `showSelectButtons` they are only to be read.
    void displayInventoryOverPopup(const stage::Container& popup, bool showSelectButtons = true, bool minimal = false);

private:
    struct Loan {
        std::weak_ptr<stage::Container> layer;  // of the popup
        bool selectButtons, minimal;
    };

    void leadToBank();
    void leadToMenus();
    void createHUD();
    void createInventory();
    void connectCounters();
    stage::Clip* add(stage::Container& bar, const char* symbol);
    stage::Clip* addAtEdge(const char* symbol, double across, double down);
    void wire(stage::Clip& button);
    void tapped(stage::Clip& button);
    bool shows(std::string_view name) const;
    void pressed(const stage::Event& event);
    bool isIn(World world) const;
    void updateTop();
    void updateCounters();
    void updateBottom();
    void layOutRow();
    std::string goalOf(const std::string& button) const;  // what it leads to
    void unfold(const char* menu);
    void layOutMenus() const;
    std::vector<stage::DisplayObject*> openIn(const stage::Clip* menu) const;  // what leads somewhere now
    int countWaiting(std::string_view name) const;
    void showText(std::string_view name, const char* field, stage::Container& button) const;
    void showLand(const std::string& key, const base::Value& land) const;
    void moveInventory();
    void popupClosed();

    game::CorvaneContext& context_;
    std::map<std::string, Way, std::less<>> ways_;
    std::shared_ptr<stage::Container> top_, bottom_;  // null until the map shows for the first time
    std::shared_ptr<stage::Clip> inventory_;
    bool special_ = false;                           // the map shows a special world
    std::vector<std::shared_ptr<stage::Clip>> row_;  // the buttons at the lower left, from the left
    std::vector<Loan> loans_;                        // the last one has it
};

}  // namespace map
