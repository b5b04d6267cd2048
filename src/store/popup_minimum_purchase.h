#pragma once
#include <optional>

#include "screens/countdown.h"
#include "screens/popup.h"
#include "services/in_app_purchase_model.h"
#include "store/web_offers.h"

namespace store {

// The player wants to buy something and lacks the money for it. It suggests the first pack that holds more than what is missing, and
// leads to the bank. On the web, the page around the game has both.
class PopupMinimumPurchase : public screens::Popup<PopupMinimumPurchase> {
public:
    explicit PopupMinimumPurchase(game::CorvaneContext& context);
    // "12*ps_hardCash". Nothing happens when the player has all of it. `closed`: the popup is gone again, and the bank hasn't opened.
    static void show(game::CorvaneContext& context, const std::vector<std::string>& costs, base::Callback<void()> closed = {});

    std::vector<std::string> getAssetList() override;

private:
    struct Currency;
    void initEveryTime() override;
    void removeConnections() override { saleEnds_.stop(); }
    void fill();
    bool sells() const;  // the store of this device, or the page
    std::optional<services::InAppPurchaseItem> suggestion() const;
    const WebOffers::PricePoint* pointOnPage() const;  // for which the page sells the pack in a sale; null: it doesn't
    void showPack();
    void purchase();
    void openBank();
    void goToStore();
    void leave(const char* action);
    std::string genericImage() const;
    void log(const char* action) const;

    const Currency* currency_ = nullptr;  // that is short,
    double missing_ = 0;                  // by so much
    std::optional<services::InAppPurchaseItem> pack_;
    screens::Countdown saleEnds_;
    std::string message_;  // for the analytics
    base::Callback<void()> closed_;
};

}  // namespace store
