#include "levels/popup_last_chance.h"

#include <cmath>

#include "content/power_ups.h"
#include "content/rows/rule_rows.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/machines/product_factory.h"
#include "kitchen/rules/power_up_shop.h"
#include "map/hud_view.h"
#include "store/purchase.h"

namespace levels {

using analytics::ZestBIEvents;
using content::ScalarUtil;

PopupLastChance::PopupLastChance(game::CorvaneContext& context) : Popup(context, {.id = "popup_lvl_last_chance", .uncalled = true}) {
    buttons_ = {
        {"btn_close", [this] { answer(false); }},
        {"s_last_chance_no", [this] { answer(false); }},
        {"s_buy_now", [this] { buyGuests(); }},
    };
}

void PopupLastChance::show(game::CorvaneContext& context, base::Callback<void(bool taken)> answered) {
    PopupLastChance& popup = getInstance(context);
    popup.answered_ = std::move(answered);
    popup.pause_ = context.kitchenController->pause(popup.showsMoney() ? kitchen::KitchenController::Shows::noDisplay
                                                                       : kitchen::KitchenController::Shows::everything);
    popup.open();
}

const content::PowerUpsVO& PopupLastChance::guests() const { return context_.metaData->get<content::PowerUpsVO>("pu_extra_customers"); }

void PopupLastChance::initEveryTime() {
    price_ = content::priceNow(context_, guests());
    coinsToCome_ = askCoinsToCome();
    setIcon("img_container", guests().image);
    store::showPrice(context_, fetchImgCont(nullptr, "s_buy_now"), ScalarUtil::splitScalarString(price_));
    std::vector<Slot> results = goals();
    results.front().which = "";  // there is no room for it
    setupSlots("component_goal_results_last_chance", "goal_result", "txt_score", results);
    setTextField("txt_missing", missing());
    setTextField("s_last_chance_desc", worth());
    setDefaultButton(maySave() ? "s_buy_now" : "s_last_chance_no");
    context_.audio->play("snd_last_chance");
    if (showsMoney()) context_.hudView->displayInventoryOverPopup(*clip(), false, true);
    affordable_ = context_.scalarUtil->hasScalar(price_);
    logSeen(ZestBIEvents::ACTION_MODAL_SHOWN, "Last Chance Modal is Shown");
}

std::string PopupLastChance::missing() const {
    const kitchen::LevelController& result = *context_.kitchenController->kitchen()->level;
    std::vector<std::string> parts;
    for (const auto& [words, amount] :
         {std::pair<const char*, double>{"s_last_chance_coins", result.coinsMissing()}, {"s_last_chance_orders", result.ordersMissing()}})
        if (amount > 0) parts.push_back(context_.localization->amountOf(words, amount));
    return base::join(parts, " · ");
}

// What they bring, going by those who have eaten today. When nobody has, the menu tells.
double PopupLastChance::askCoinsToCome() const {
    const kitchen::Kitchen& kitchen = *context_.kitchenController->kitchen();
    const double served = kitchen.customers->customersServed(), paid = kitchen.lootDrops->getAmount("ps_softCash");
    return std::floor(guests().bonusAmt * (served > 0 ? paid / served : kitchen.products->usualPrice()));
}

// Nobody should pay for guests who can't.
bool PopupLastChance::maySave() const {
    const kitchen::LevelController& result = *context_.kitchenController->kitchen()->level;
    return coinsToCome_ >= result.coinsMissing() && guests().bonusAmt >= result.ordersMissing();
}

// Who has the coins already lacks something else.
std::string PopupLastChance::worth() const {
    const kitchen::LevelController& result = *context_.kitchenController->kitchen()->level;
    const char* const words = guests().bonusAmt < result.ordersMissing() ? "s_last_chance_hopeless"
                              : result.coinsMissing() <= 0               ? "s_last_chance_desc"
                              : maySave()                                ? "s_last_chance_worth"
                                                                         : "s_last_chance_little";
    return base::replaceFirst(base::replaceFirst(text(words), "{*guests*}", formatted(guests().bonusAmt)), "{*coins*}",
                              formatted(coinsToCome_));
}

// In place of the kitchen's own display.
bool PopupLastChance::showsMoney() const { return context_.metaData->getConstantsBoolean("c_last_chance_show_hud"); }

void PopupLastChance::buyGuests() {
    if (!kitchen::purchasePowerUp(context_, guests(), price_, false)) return;
    logPurchase();
    answer(true);
}

void PopupLastChance::answer(bool taken) {
    if (!taken) logSeen(ZestBIEvents::ACTION_MODAL_CLOSED, "Last Chance Modal is Closed");
    pause_ = nullptr;
    slideOutThenClose([this, taken] { answered_(taken); });
}

void PopupLastChance::logSeen(const char* action, const char* message) const {
    ZestBIEvents(context_.systemContext).logPopupInteraction(action, "last_chance_modal", message, affordable_ ? "true" : "false");
}

void PopupLastChance::logPurchase() const {
    const kitchen::Kitchen& kitchen = *context_.kitchenController->kitchen();
    const int coins = kitchen.lootDrops->getAmount("ps_softCash");
    const content::Scalar cost = ScalarUtil::splitScalarString(price_);
    ZestBIEvents(context_.systemContext)
        .logBuyLastChance(level().uid, cost.uid, base::toInt32(cost.amount), base::toInt32(context_.scalarUtil->getScalar(cost.uid)),
                          kitchen.level->starsEarned(),
                          {.levelSeq = level().levelSeq,
                           .score = coins,
                           .coinGoalAttained = coins,
                           .orderGoalAttained = kitchen.level->getOrderGoalAttained(),
                           .orderGoalNeeded = static_cast<int>(kitchen.level->orderGoals().size())},
                          level().limitType);
}

}  // namespace levels
