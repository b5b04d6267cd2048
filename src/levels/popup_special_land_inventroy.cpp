#include "levels/popup_special_land_inventroy.h"

#include "map/map_view.h"
#include "map/worlds.h"

namespace levels {

PopupSpecialLandInventroy::PopupSpecialLandInventroy(game::CorvaneContext& context)
    : Popup(context, {.id = "popup_special_land_inventry", .clip = "popup_spl_land_inventry"}) {
    buttons_ = {{"btn_close", [this] { leave(); }}, {"s_ok", [this] { leave(); }}};
}

void PopupSpecialLandInventroy::initEveryTime() {
    setTextField("s_reward", "s_special_land_Inventory_title");
    setTextField("txt_desc", context_.worlds->isSpecialWorld() ? "s_special_land_next_quest_desc" : "s_special_land_expiry_desc");
    clips::ViewUtils::showChild(clip(), "lb_current_player", false);
    const std::vector<content::Scalar> left = things();
    const std::vector<stage::Clip*> places = clips::FindChild::numbered("component_spl_reward", clip());
    for (std::size_t i = 0; i < places.size(); ++i) {
        places[i]->visible = i < left.size();
        if (places[i]->visible) setupThing(*places[i], "txt_titel", "txt_qty", left[i]);
    }
    setNextButton("s_ok");
}

// Tickets, also when there are none, and what is left of the things that the content names.
std::vector<content::Scalar> PopupSpecialLandInventroy::things() const {
    constexpr const char* tickets = "ps_special_tokens";
    const auto has = [this](const std::string& uid) { return context_.scalarUtil->getScalar(uid); };
    std::vector<content::Scalar> left{{has(tickets), tickets}};
    for (const std::string& uid : base::split(context_.metaData->getConstantsString("c_special_land_inventory_display_items"), ","))
        if (uid != tickets && has(uid) >= 1) left.push_back({has(uid), uid});
    return left;
}

void PopupSpecialLandInventroy::leave() {
    slideOutThenClose([this] {
        if (context_.worlds->isSpecialWorld()) context_.mapView->switchWorld({});
    });
}

}  // namespace levels
