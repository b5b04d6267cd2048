#pragma once
#include "screens/popup.h"
#include "screens/tabbed_popup.h"

namespace store {

// Gems, coins and bundles for real money. Its tabs are the rows of "tab_group_iap".
class PopupBank : public screens::Popup<PopupBank, screens::TabbedPopup> {
public:
    explicit PopupBank(game::CorvaneContext& context);
    // "HARD", "SOFT" or "BUNDLE", in any case. What is bought there carries the name of the caller.
    static void show(game::CorvaneContext& context, std::string_view currencyType, std::string_view locationCaller = {});

    std::string logLocationCaller;

private:
    void initEveryTime() override;
};

}  // namespace store
