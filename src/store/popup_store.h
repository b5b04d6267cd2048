#pragma once
#include <string>
#include <string_view>
#include <utility>

#include "screens/popup.h"
#include "screens/tabbed_popup.h"

namespace store {

// Better machines and ingredients for the land that the player is in, boosts for the next levels, and energy. Its tabs are the rows of
// "tab_group_store".
class PopupStore : public screens::Popup<PopupStore, screens::TabbedPopup> {
public:
    static constexpr const char *machines = "UPGRADE_MACHINE", *ingredients = "UPGRADE_INGREDIENT", *boosts = "BOOST", *energy = "ENERGY";

    explicit PopupStore(game::CorvaneContext& context);
    // On this tab, and there on this upgrade set. Without, on the first one.
    static void show(game::CorvaneContext& context, std::string_view tab = {}, std::string_view upgradeSet = {});
    std::string takeWantedSet() { return std::exchange(wantedSet_, {}); }

private:
    void initEveryTime() override;
    void removeConnections() override;
    void showSale();

    std::string wantedSet_;
    int countdown_ = -1;  // to the end of the sale of boosts
};

}  // namespace store
