#pragma once
#include "screens/countdown.h"
#include "screens/popup.h"
#include "store/web_offers.h"

namespace store {

// Up to three packs with more in them, on the web. The page around the game has the dialog in which they are paid.
class PopupCurrencySale : public screens::Popup<PopupCurrencySale> {
public:
    explicit PopupCurrencySale(game::CorvaneContext& context);

private:
    std::vector<std::string> getAssetList() override;
    void initEveryTime() override;
    std::string pictureOf(const WebOffers::PricePoint& point) const;
    void removeConnections() override { countdown_.stop(); }
    void updateTimer(const std::string& remaining) const { setTextField("txt_sale_timer", remaining); }
    void purchase(std::size_t index);

    screens::Countdown countdown_;
};

}  // namespace store
