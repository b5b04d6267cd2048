#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "screens/popup.h"
#include "screens/scroll_list.h"
#include "screens/ui_tab_window_base.h"
#include "store/pay.h"

namespace content {
struct UpgradeSetVO;
struct UpgradeVO;
}  // namespace content

namespace store {

class PopupStore;
class StoreItemsNewStatusViewList;

// The upgrade sets of the land in a list, and beside it what the next step of the chosen one brings and costs.
class StoreTabUpgradeBase : public screens::UITabWindowBase {
public:
    // `type` of the sets, and the symbol of a row in the list
    StoreTabUpgradeBase(PopupStore& store, const char* type, const char* row);
    ~StoreTabUpgradeBase() override;

    std::vector<std::string> getAssetList() override;
    bool selectItem(std::string_view name) override;

protected:
    void initEveryTime() override;
    void removeConnections() override;
    virtual bool hasBaseItems(const content::UpgradeSetVO& set) const = 0;  // its first light stands for what the player begins with
    const std::vector<const content::UpgradeSetVO*>& sets() const { return sets_; }
    PopupStore& store_;

private:
    void buildUpgradeList();
    void showRow(std::size_t row);
    void countView(std::size_t row);
    void choose(std::size_t row);
    void showInfo();
    void showLook(const content::UpgradeVO& upgrade, stage::Clip& info);
    void showPrices(const content::UpgradeVO& upgrade, stage::Clip& info);
    void buy(std::size_t price);
    const stage::DisplayObject* whereNumbersRise() const;
    void celebrate(const content::UpgradeVO& bought);
    void goOn();

    const std::string type_, rowSymbol_;
    std::vector<const content::UpgradeSetVO*> sets_;
    std::vector<std::shared_ptr<stage::Clip>> rows_;  // one for each set
    std::vector<bool> isNew_;                         // likewise
    std::size_t chosen_ = 0;
    platform::Timers::Timer celebration_;
    std::unique_ptr<StoreItemsNewStatusViewList> newItems_;
    screens::ScrollList list_;
};

// Each step takes the place of the machine before it.
class StoreTabUpgradeMachine : public StoreTabUpgradeBase {
public:
    explicit StoreTabUpgradeMachine(PopupStore& store);

private:
    void initEveryTime() override;
    bool hasBaseItems(const content::UpgradeSetVO& set) const override;

    bool hasJustOpened_ = true;
};

class StoreTabUpgradeIngredient : public StoreTabUpgradeBase {
public:
    explicit StoreTabUpgradeIngredient(PopupStore& store) : StoreTabUpgradeBase(store, "INGREDIENT", "component_upgrade_item_ingredient") {}

private:
    bool hasBaseItems(const content::UpgradeSetVO&) const override { return true; }
};

// These two show only what is drawn for them.
class StoreTabFeatured : public StoreTabUpgradeBase {
public:
    explicit StoreTabFeatured(PopupStore& store) : StoreTabUpgradeBase(store, "", "") {}

private:
    bool hasBaseItems(const content::UpgradeSetVO&) const override { return false; }
};
using StoreTabCurrency = screens::UITabWindowBase;

}  // namespace store
