#include "map/popup_need_resources.h"

#include "map/locations.h"
#include "map/popup_toll_gate.h"
#include "map/worlds.h"
#include "store/purchase.h"

namespace map {

PopupNeedResources::PopupNeedResources(game::CorvaneContext& context)
    : Popup(context, {.id = "PopupNeedResources", .clip = "popup_shop_buyResources_hard", .costs = {"btn_buy"}}) {
    buttons_ = {
        {"btn_close", {}, {}, "toll_close_click"},
        {"btn_buy", [this] { buyTokens(); }, {}, "toll_buy_tokens_click"},
    };
}

void PopupNeedResources::show(game::CorvaneContext& context) {
    if (context.mapLocations->missingFuel().item.amount > 0) getInstance(context).open();
}

void PopupNeedResources::initEveryTime() {
    const store::Pack tokens = context_.mapLocations->missingFuel();
    clips::ViewUtils::showChild(clip(), "btn_request", false);
    setIcon("img_container", context_.scalarUtil->getImageForScalar(tokens.item.uid));
    setTextField("s_buy_item", context_.worlds->textHere("s_buy_token_title"));
    setTextField("txt_name", context_.worlds->textHere("s_buy_token_subtitle"));
    setTextField("txt_description", "s_buy_token_desc");
    setTextField("txt_quantity", context_.metaData->getStringValue("s_set_of") + " " + base::numberToText(tokens.item.amount));
    auto* const buy = clips::FindChild::byName<stage::Container>("btn_buy", clip());
    store::showPrice(context_, buy, tokens.cost);
    setTextField("txt_cost", formatted(tokens.cost.amount), buy);
    setDefaultButton("btn_buy");
}

void PopupNeedResources::buyTokens() {
    if (store::buy(context_, context_.mapLocations->missingFuel())) slideOutThenClose([this] { PopupTollGate::show(context_); });
}

}  // namespace map
