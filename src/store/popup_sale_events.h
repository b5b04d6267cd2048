#pragma once
#include "screens/countdown.h"
#include "screens/popup.h"

namespace store {

// Tells that there is a sale, and until when.
class PopupSaleEvents : public screens::Popup<PopupSaleEvents> {
public:
    explicit PopupSaleEvents(game::CorvaneContext& context);

private:
    void initEveryTime() override;
    void removeConnections() override { countdown_.stop(); }
    void updateTimer(const std::string& remaining) const { setTextField("txt_sale_timer", remaining); }
    void buy();

    screens::Countdown countdown_;
};

}  // namespace store
