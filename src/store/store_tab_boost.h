#pragma once
#include <memory>
#include <string>
#include <vector>

#include "screens/popup.h"
#include "screens/scroll_list.h"
#include "screens/ui_tab_window_base.h"

namespace content {
struct PowerUpsVO;
}

namespace store {

// Boosts and power-ups on three shelves, of which an empty one has no door. A tap on one asks first, in the `PopupPurchasePrompt`.
class StoreTabBoost : public screens::UITabWindowBase {
public:
    explicit StoreTabBoost(screens::ClipEventHandler& store);

    std::vector<std::string> getAssetList() override;
    void selectRowData(const content::BaseVO& row, stage::DisplayObject& object) override;

private:
    enum class Shelf { boosts, powerUps, superRewards, none };
    static constexpr Shelf shelves[] = {Shelf::boosts, Shelf::powerUps, Shelf::superRewards};
    struct Item {
        const content::PowerUpsVO* row;
        std::shared_ptr<stage::Clip> clip;
    };

    void initEveryTime() override;
    void removeConnections() override;
    Shelf shelfOf(const content::PowerUpsVO& powerUp) const;
    bool isEmpty(Shelf shelf) const;
    bool canTake(const content::PowerUpsVO& powerUp) const;  // to buy it, or to use one that he has
    void show(Shelf shelf);
    void showItem(const Item& item);
    void buy(const content::PowerUpsVO& powerUp, const std::string& price);

    Shelf shown_ = Shelf::none;
    std::vector<Item> items_;  // on it
    screens::ScrollList list_;
};

// Gems for whoever brings a friend.
class StoreTabCrystal : public screens::UITabWindowBase {
public:
    using UITabWindowBase::UITabWindowBase;
    bool selectItem(std::string_view name) override;

private:
    void initEveryTime() override;
};

}  // namespace store
