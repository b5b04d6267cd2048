#pragma once
#include <memory>
#include <string>
#include <vector>

#include "screens/scroll_list.h"
#include "services/in_app_purchase_model.h"
#include "store/bank_tab_base.h"

namespace store {

// Packs of gems or coins. While there is a sale, some of them hold more.
class BankTabCurrencyBase : public BankTabBase {
public:
    BankTabCurrencyBase(PopupBank& bank, std::string currency, std::string tile)
        : BankTabBase(bank), currency_(std::move(currency)), tile_(std::move(tile)) {}

    void selectRowData(const content::BaseVO& row, stage::DisplayObject& object) override;
    std::vector<std::string> getAssetList() override;

protected:
    using Item = services::InAppPurchaseItem;
    virtual void addSigns(stage::Clip&, const Item&) const {}  // while there is no sale

    stage::Clip* addSign(stage::Clip& tile, const char* symbol) const;

private:
    void setupProducts() override;
    void removeConnections() override;
    std::vector<Item> products() const;
    std::shared_ptr<stage::Clip> makeTile(const Item& item) const;

    const std::string currency_, tile_;
    screens::ScrollList list_;
    bool onSale_ = false;  // some packs show that they hold more
};

class BankTabSoftCurrency : public BankTabCurrencyBase {
public:
    explicit BankTabSoftCurrency(PopupBank& bank) : BankTabCurrencyBase(bank, "ps_softCash", "component_bank_item_soft") {}
};

class BankTabHardCurrency : public BankTabCurrencyBase {
public:
    explicit BankTabHardCurrency(PopupBank& bank) : BankTabCurrencyBase(bank, "ps_hardCash", "component_bank_item_hard") {}

private:
    void addSigns(stage::Clip& tile, const Item& item) const override;
};

}  // namespace store
