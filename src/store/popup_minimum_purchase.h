#pragma once
#include "screens/popup.h"

namespace store {

// The player wants to buy something and lacks the money for it: where more of it is to be had. There is no bank yet that sells it.
class PopupMinimumPurchase : public screens::Popup<PopupMinimumPurchase> {
public:
    explicit PopupMinimumPurchase(game::CorvaneContext& context);
    // "12*ps_hardCash". Nothing happens when the player has all of it. `closed`: the popup is gone again.
    static void show(game::CorvaneContext& context, const std::vector<std::string>& costs, base::Callback<void()> closed = {});

private:
    struct Currency;
    void initEveryTime() override;
    void leave(const char* action);

    const Currency* currency_ = nullptr;  // that is short
    base::Callback<void()> closed_;
};

}  // namespace store
