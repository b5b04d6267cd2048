#pragma once
#include "screens/popup.h"

namespace store {

// One thing that can be bought: its picture, what it does, and its price. The prompt itself buys nothing.
class PopupPurchasePrompt : public screens::Popup<PopupPurchasePrompt> {
public:
    struct Offer {
        std::string cost = {};  // "3*ps_hardCash"
        std::string image = {};
        std::string title = {}, description = {};  // texts or their keys
        std::string quantity = {};                 // "3"
        std::string subType = {};                  // of a power-up: "special" ones are used here instead of sold
        double owned = 0;
        bool cantPurchase = false;             // holds for "super_reward"
        bool isSpecialLandHelp = false;        // in a special land: only describes what its levels are about, and sells nothing
        base::Callback<void()> purchase = {};  // once it has closed by its button
    };

    explicit PopupPurchasePrompt(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context, Offer offer);

private:
    void initEveryTime() override;
    bool isHelp() const;
    bool canBuy() const;

    Offer offer_;
};

}  // namespace store
