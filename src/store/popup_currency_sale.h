#pragma once
#include "screens/countdown.h"
#include "screens/popup.h"

namespace store {

// Up to three packs with more in them, on the web. The page around the game has the dialog in which they are paid.
class PopupCurrencySale : public screens::Popup<PopupCurrencySale> {
public:
    explicit PopupCurrencySale(game::CorvaneContext& context);

private:
    void initEveryTime() override;
    void removeConnections() override { countdown_.stop(); }
    void updateTimer(const std::string& remaining) const { setTextField("txt_sale_timer", remaining); }
    void purchase(std::size_t index);

    screens::Countdown countdown_;
};

}  // namespace store
