#pragma once
#include <optional>

#include "screens/countdown.h"
#include "screens/popup.h"
#include "services/in_app_purchase_model.h"

namespace store {

// The bundle of the day, on the web.
class PopupFBBundleSale : public screens::Popup<PopupFBBundleSale> {
public:
    explicit PopupFBBundleSale(game::CorvaneContext& context);

private:
    std::vector<std::string> getAssetList() override;
    void initEveryTime() override;
    void removeConnections() override { countdown_.stop(); }
    void updateTimer(const std::string& remaining) const { setTextField("txt_sale_timer", remaining); }
    void purchase();

    std::optional<services::MobileBundleIAPItem> bundle_;
    screens::Countdown countdown_;
};

}  // namespace store
