#include "store/popup_disable_ads.h"

namespace store {

PopupDisableAds::PopupDisableAds(game::CorvaneContext& context) : Popup(context, {.id = "popupDisableAds", .clip = "popup_disableAds"}) {
    const auto openBank = [this] { context_.nativeShell->showInAppProducts("HARD", description_.id); };
    buttons_ = {{"btn_close"}, {"s_disableAds_btn", [this, openBank] { slideOutThenClose(openBank); }}};
}

void PopupDisableAds::initEveryTime() {
    const int days = base::toInt32(context_.metaData->getConstantsNumber("ads_days_since_last_payment", 30));
    const std::string text =
        context_.metaData->getStringValue("s_disableAds_desc", "Disable ads for {*days*} days after ANY Bank purchase");
    setTextField("s_disableAds_desc", base::replaceFirst(text, "{*days*}", std::to_string(days)));
    setDefaultButton("s_disableAds_btn");
}

}  // namespace store
