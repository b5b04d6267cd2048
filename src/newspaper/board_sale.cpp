#include "newspaper/board_sale.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "analytics/zest_bi_events.h"
#include "base/numbers.h"
#include "commands/player_loader.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/rows/rule_rows.h"
#include "content/scalar_util.h"
#include "frame/key_dispatcher.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "kitchen/rules/power_up_shop.h"
#include "map/locations.h"
#include "store/pay.h"
#include "store/popup_market_buy.h"

namespace newspaper {
namespace {

using content::PowerUpsVO;

// The price has been paid; `balance` is left of it.
struct Sale {
    game::CorvaneContext& context;
    const PowerUpsVO& item;
    bool isHard;
    int balance, highestLevel;
};

void putInPlace(const Sale& sale) {
    constexpr std::pair<std::string_view, const char*> lessons[] = {{"app_holding_plate", "ps_holding_plate_tutorial"},
                                                                    {"app_coffee_maker", "ps_coffee_pot_tutorial"},
                                                                    {"app_cheese_grater", "ps_cheese_grater_tutorial"},
                                                                    {"app_lassi_dispenser", "ps_lassi_dispenser_tutorial"}};
    content::ScalarUtil& values = *sale.context.scalarUtil;
    values.setString(sale.item.equipType, sale.item.uid, true);
    if (sale.item.equipType == "typ_supplies_storage") sale.context.dispatcher->dispatchKeyEvent("suppliesStoragePurchased");
    for (const auto& [machine, lesson] : lessons)
        if (sale.item.uid == machine) values.setScalar(lesson, 1, true);
}
void addToStock(const Sale& sale) { sale.context.scalarUtil->addScalar(sale.item.uid, sale.item.qtyPerBuy, true); }

void recordMachine(const Sale& sale) {
    const auto log =
        sale.item.upgradeSeq == 1
            ? (sale.isHard ? &analytics::ZestBIEvents::logBuyApplianceForCash : &analytics::ZestBIEvents::logBuyApplianceForCoin)
            : (sale.isHard ? &analytics::ZestBIEvents::logUpgradeApplianceForCash : &analytics::ZestBIEvents::logUpgradeApplianceForCoin);
    analytics::ZestBIEvents events(sale.context.systemContext);
    (events.*log)(sale.item.uid, sale.item.cost, sale.balance, sale.highestLevel);
}
void recordPowerUp(const Sale& sale) {
    const auto* const level = sale.context.mapLocations->findLevelBySeq(sale.highestLevel);
    analytics::ZestBIEvents(sale.context.systemContext)
        .logBuyPowerUpForCash(sale.item.uid, sale.item.cost, sale.balance, sale.highestLevel, level ? level->uid : "");
}
void recordIngredient(const Sale& sale) {
    analytics::ZestBIEvents events(sale.context.systemContext);
    if (sale.isHard)
        events.logBuyPremiumIngredientForCash(sale.item.uid, sale.item.cost, sale.balance);
    else
        events.logBuyPremiumIngredientForCoin(sale.item.uid, sale.item.cost, sale.balance, sale.highestLevel);
}

constexpr const char *machine = "app_", *powerUp = "pow_", *ingredient = "pi_";
constexpr struct Kind {
    std::string_view prefix;
    const char *type, *action;  // for the game server, and for the analytics
    void (*give)(const Sale&);
    void (*record)(const Sale&);
} kinds[] = {{machine, "Appliances", "buy_appliance", putInPlace, recordMachine},
             {powerUp, commands::PURCH_TYPE_POWERUPS, "buy_pow", addToStock, recordPowerUp},
             {ingredient, commands::PURCH_TYPE_PREM_INGS, "buy_boost", addToStock, recordIngredient}};

bool buy(game::CorvaneContext& context, const PowerUpsVO& item, const Kind& kind, const stage::DisplayObject& button) {
    context.audio->play("snd_item_purchased");
    return store::pay(context, {content::ScalarUtil::buildScalarString(item.cost, item.currency)}, &button, [&] {
        const Sale sale{context, item, item.currency == "ps_hardCash", base::toInt32(context.scalarUtil->getScalar(item.currency)),
                        context.mapLocations->highestLevel()};
        kind.give(sale);
        context.playerLoader->purchaseItem(item.uid, kind.give == putInPlace ? 1 : item.qtyPerBuy, item.currency, item.cost, kind.type);
        kind.record(sale);
        analytics::ZestBIEvents(context.systemContext).logBuyFromNewspaper(kind.action, item.uid);
    });
}

store::PopupMarketBuy::Offer describe(const game::CorvaneContext& context, const PowerUpsVO& item) {
    const std::string set = context.systemContext.text("s_set_of") + " " + std::to_string(item.qtyPerBuy);
    store::PopupMarketBuy::Offer offer{.name = item.descr,
                                       .description = item.descr2,
                                       .quantity = item.currency == "ps_hardCash" && item.equipType.empty() ? set : "",
                                       .image = item.image,
                                       .cost = {static_cast<double>(item.cost), item.currency}};
    if (item.uid.starts_with(machine) && context.webVersion) offer.image += "_icon";
    if (item.uid.starts_with(powerUp)) {
        offer.name = item.title;
        offer.description = context.systemContext.text(item.descr) + "\n" + set;
    }
    if (item.uid.starts_with(ingredient)) {
        offer.image = "img_intro_" + item.uid;
        offer.description = offer.quantity;
    }
    return offer;
}

}  // namespace

void sellFromBoard(game::CorvaneContext& context, const PowerUpsVO& item, base::Callback<void()> bought) {
    const auto* const kind = std::ranges::find_if(kinds, [&](const Kind& one) { return item.uid.starts_with(one.prefix); });
    if (kind == std::end(kinds)) {
        const auto recorded = [&context, &item, bought = std::move(bought)] {
            analytics::ZestBIEvents(context.systemContext).logBuyFromNewspaper("buy_pow", item.uid);
            bought();
        };
        return kitchen::sellPowerUp(context, item, recorded);
    }
    store::PopupMarketBuy::Offer offer = describe(context, item);
    offer.buy = [&context, &item, kind, bought = std::move(bought)](const stage::DisplayObject& button) {
        if (buy(context, item, *kind, button)) bought();
    };
    store::PopupMarketBuy::show(context, std::move(offer));
}

}  // namespace newspaper
