#pragma once
#include "store/bank_tab_bundles.h"

namespace newspaper {

// The bundle of the bank, cut out to take along.
class NewspaperPanelBundleItems : public store::BankTabBundles {
public:
    explicit NewspaperPanelBundleItems(screens::ClipEventHandler& paper);
    bool selectItem(std::string_view name) override;

private:
    void initEveryTime() override;
    void setupProducts() override;
    std::shared_ptr<stage::Clip> makeTile() const override;
};

}  // namespace newspaper
