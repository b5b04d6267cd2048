#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace game {
class CorvaneContext;
}

namespace store {

// Marks upgrade sets as new that the player has seen locked and may buy from now on, the first few times that they show. Kept as
// "2*up_grill|0*up_fryer": how often each was marked.
class StoreItemsNewStatusViewList {
public:
    explicit StoreItemsNewStatusViewList(const game::CorvaneContext& context);

    bool isItemNew(std::string_view set);                            // counts this time
    void addItemToCurrentStoreList(std::string_view set);            // it is locked
    void removeUpgradedItemFromNewStatusList(std::string_view set);  // and keeps that
    void saveStoreItemsNewStatusViewList() const;                    // what isn't empty

private:
    struct Item {
        int views;
        std::string set;
    };
    const game::CorvaneContext& context_;
    const int most_;
    std::vector<Item> items_;
};

}  // namespace store
