#pragma once
#include <string_view>

#include "screens/popup.h"
#include "screens/tabbed_popup.h"

namespace store {

// Better machines and ingredients for the land that the player is in, boosts for the next levels, and energy. Its tabs are the rows of
// "tab_group_store".
class PopupStore : public screens::Popup<PopupStore, screens::TabbedPopup> {
public:
    static constexpr const char *machines = "UPGRADE_MACHINE", *ingredients = "UPGRADE_INGREDIENT", *boosts = "BOOST", *energy = "ENERGY";

    explicit PopupStore(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context, std::string_view tab = {}) { getInstance(context).open(tab.empty() ? machines : tab); }

private:
    void initEveryTime() override;
    void removeConnections() override;
    void showSale();

    int countdown_ = -1;  // to the end of the sale of boosts
};

}  // namespace store
