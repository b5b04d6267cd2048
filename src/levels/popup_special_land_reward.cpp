#include "levels/popup_special_land_reward.h"

#include "levels/special_land_model.h"
#include "map/hud_view.h"

namespace levels {

PopupSpecialLandReward::PopupSpecialLandReward(game::CorvaneContext& context)
    : Popup(context, {.id = "popup_special_ticket_purchase", .clip = "popup_special_land_prizes"}) {
    buttons_ = {{"btn_close", [this] { claim(); }}, {"btn_claim", [this] { claim(); }}};
}

void PopupSpecialLandReward::initEveryTime() {
    setTextField("txt_title_label", "s_special_land_completion_rewards");
    setTextField("txt_lb_dec", "s_special_land_rewards_desc");
    setTextField("btn_claim", "s_ok");
    const std::vector<std::string> reward = context_.kitchenController->feasts->landCompleteReward();
    const std::vector<stage::Clip*> places = clips::FindChild::numbered("item_win_", clip());
    for (std::size_t i = 0; i < places.size(); ++i) {
        places[i]->visible = i < reward.size();
        if (places[i]->visible)
            setupThing(*places[i], "txt_qty", "s_new_payer_deal_desc", content::ScalarUtil::splitScalarString(reward[i]));
    }
    setNextButton("btn_claim");
    context_.hudView->displayInventoryOverPopup(*clip(), false);
}

void PopupSpecialLandReward::claim() {
    context_.kitchenController->feasts->claimReward();
    slideOutThenClose();
}

}  // namespace levels
