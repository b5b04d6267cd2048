#pragma once
#include <optional>

#include "screens/popup.h"
#include "services/in_app_purchase_model.h"

namespace store {

// Several things for little money, for somebody who has never paid.
class PopupNewPayerDeal : public screens::Popup<PopupNewPayerDeal> {
public:
    static constexpr const char* POPUP_ID = "popupNPD";

    explicit PopupNewPayerDeal(game::CorvaneContext& context);
    // Nothing happens while there is no such deal, unless it is forced.
    static void show(game::CorvaneContext& context, base::Callback<void()> closed = {}, bool force = false);

private:
    std::vector<std::string> getAssetList() override;
    void initEveryTime() override;
    void fill();
    void purchase();
    void purchaseOnPage();

    std::optional<services::MobileBundleIAPItem> deal_;
};

}  // namespace store
