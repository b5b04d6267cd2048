#include "store/popup_buy_star_tickets.h"

#include "content/rows/level_rows.h"
#include "kitchen/kitchen_controller.h"
#include "levels/special_land_model.h"
#include "map/hud_view.h"
#include "map/locations.h"
#include "map/worlds.h"

namespace store {

struct PopupBuyStarTickets::Goods {
    const char *value, *amountConstant, *title, *description, *unit, *ofNoUse;
};

PopupBuyStarTickets::PopupBuyStarTickets(game::CorvaneContext& context)
    : Popup(context, {.id = "popup_star_ticket_purchase", .costs = {"purchase_btn"}}) {
    buttons_ = {
        {"btn_close", [this] { slideOutThenClose(closed_); }},
        {"purchase_btn", [this] { buyPack(); }},
    };
}

void PopupBuyStarTickets::show(game::CorvaneContext& context, base::Callback<void()> closed) {
    PopupBuyStarTickets& popup = getInstance(context);
    if (closed) popup.closed_ = std::move(closed);
    popup.open();
}

bool PopupBuyStarTickets::areOfUse() const {
    if (context_.worlds->isSpecialWorld()) return context_.kitchenController->feasts->prizesAwait();
    const map::Locations& journey = *context_.mapLocations;
    return std::ranges::any_of(context_.metaData->all<content::StarGatesVO>(), [&journey](const content::StarGatesVO* gate) {
        const bool hidesLevel = journey.getLevelSeqById(gate->levelBlocked) >= 0;  // this version of the game may not know it
        return hidesLevel && journey.statusOf(gate->uid) != map::Locations::STATUS_UNLOCKED;
    });
}

const PopupBuyStarTickets::Goods& PopupBuyStarTickets::goods() const {
    static constexpr Goods tokens{"ps_star_tokens",
                                  "c_star_ticket_amount",
                                  "s_star_ticket_purchase_title",
                                  "s_star_ticket_purchase_desc",
                                  "s_star_ticket_purchase_qty",
                                  "s_star_ticket_for_later"};
    static constexpr Goods tickets{"ps_special_tokens",
                                   "c_special_ticket_amount",
                                   "s_special_token_title",
                                   "s_special_token_purchase_desc",
                                   "s_special_land_Inventory_special_tokens",
                                   "s_special_token_for_fun"};
    return context_.worlds->isNormalWorld() ? tokens : tickets;
}

Pack PopupBuyStarTickets::pack() const {
    return makePack(context_, goods().value, base::toInt32(context_.metaData->getConstantsNumber(goods().amountConstant, 15)));
}

void PopupBuyStarTickets::initEveryTime() {
    sold_ = false;
    const Pack offer = pack();
    setTextField("s_star_ticket_purchase_title", goods().title);
    setTextField("s_star_ticket_purchase_desc", areOfUse() ? goods().description : goods().ofNoUse);
    setTextField("txt_qty", context_.localization->amountOf(goods().unit, offer.item.amount));
    setIcon("star_img", context_.scalarUtil->getImageForScalar(offer.item.uid));
    showPrice(context_, fetchImgCont(nullptr, "purchase_btn"), offer.cost);
    setDefaultButton("purchase_btn");
    context_.hudView->displayInventoryOverPopup(*clip());
}

void PopupBuyStarTickets::buyPack() {
    const Pack bought = pack();
    if (sold_ || !buy(context_, bought)) return;
    sold_ = true;
    disableButton("purchase_btn");
    const auto value = [this](const content::Scalar& scalar) { return base::toInt32(context_.scalarUtil->getScalar(scalar.uid)); };
    analytics::ZestBIEvents(context_.systemContext)
        .logBuyTokensForCash(base::toInt32(bought.cost.amount), value(bought.cost), base::toInt32(bought.item.amount), value(bought.item),
                             context_.mapLocations->highestLevel());
    if (context_.worlds->isSpecialWorld()) return slideOutThenClose(closed_);
    context_.hudView->flyToCounter(bought.item.uid, *fetchImgCont(nullptr, "star_img"), [this] {
        if (sold_) slideOutThenClose();  // else it has opened again since
    });
}

}  // namespace store
