#pragma once
#include "screens/popup.h"
#include "screens/tabbed_popup.h"

namespace store {

// Gems, coins and bundles for real money. Its tabs are the rows of "tab_group_iap".
class PopupBank : public screens::Popup<PopupBank, screens::TabbedPopup> {
public:
    static constexpr const char *TAB_TYPE_HARD = "HARD", *TAB_TYPE_SOFT = "SOFT", *TAB_TYPE_BUNDLES = "BUNDLE";

    explicit PopupBank(game::CorvaneContext& context);
    // Opens on this tab, or goes there. What is bought there carries the name of the caller.
    static void show(game::CorvaneContext& context, std::string_view currencyType, std::string_view locationCaller = {});

    std::string logLocationCaller;

private:
    void initEveryTime() override;
};

}  // namespace store
