#pragma once
#include "screens/popup.h"

namespace newspaper {

// A card that explains an item. It sells nothing.
class NewspaperItemInfoEventHandler : public screens::Popup<NewspaperItemInfoEventHandler> {
public:
    explicit NewspaperItemInfoEventHandler(game::CorvaneContext& context)
        : Popup(context, {.id = "newspaperInfoPopup", .clip = "popup_shop_itemInfo", .fresh = true}) {
        buttons_ = {{"btn_buy_for_soft"}, {"btn_close"}};
    }

private:
    void initEveryTime() override { setDefaultButton("btn_buy_for_soft"); }
};

}  // namespace newspaper
