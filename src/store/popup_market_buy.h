#pragma once
#include "screens/popup.h"

namespace store {

// One thing from the bulletin board or the calendar of presents, and its price. The popup itself takes no money.
class PopupMarketBuy : public screens::Popup<PopupMarketBuy> {
public:
    struct Offer {
        std::string name, description = {}, quantity = {};  // texts or their keys
        std::string image = {};
        content::Scalar cost = {};
        base::Callback<void(const stage::DisplayObject& button)> buy = {};  // then it closes, whether the player could pay or not
    };

    explicit PopupMarketBuy(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context, Offer offer);
    std::vector<std::string> getAssetList() override { return {offer_.image}; }

private:
    void initEveryTime() override;
    void buy();

    Offer offer_;
};

}  // namespace store
