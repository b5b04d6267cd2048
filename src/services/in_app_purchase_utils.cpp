#include "services/in_app_purchase_utils.h"

#include <algorithm>

#include "analytics/in_game_bi_tracking.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/player_values.h"
#include "content/energy_regeneration_model.h"
#include "content/meta_data.h"
#include "content/rows/rule_rows.h"
#include "frame/localization_utils.h"
#include "frame/mobile_context.h"
#include "game/corvane_context.h"
#include "map/hud_view.h"
#include "map/worlds.h"
#include "screens/popup_system_feedback.h"
#include "services/adjust_controller.h"
#include "services/in_app_purchase_model.h"
#include "shell/inative_shell.h"
#include "store/sales.h"

namespace services {
namespace {

using analytics::InGameBITracking;
using screens::PopupSystemFeedback;

struct Outcome {
    bool (*fits)(std::string_view currencyType);
    const char *message, *icon, *soldBy;  // a popup
    bool bringsBoost = false;
};
constexpr Outcome outcomes[] = {
    {[](std::string_view type) { return type == "ps_softCash"; }, PopupSystemFeedback::PBC_COINS_RECEIVED, "img_tab_coin", "PopupBank",
     true},
    {[](std::string_view type) { return type == "ps_hardCash"; }, PopupSystemFeedback::PBC_CASH_RECEIVED, "img_tab_cash", "PopupBank",
     true},
    {[](std::string_view type) { return base::contains(type, "c_mobile_bundle"); }, PopupSystemFeedback::PBC_BUNDLE_RECEIVED,
     "img_tab_bundle", "PopupNewPayerDeal"},
    {[](std::string_view type) { return base::contains(type, "bundle"); }, PopupSystemFeedback::PBC_BUNDLE_RECEIVED, "img_tab_bundle",
     "PopupBank"},
};

void leave(const game::CorvaneContext& context, std::string_view popupClass) {
    for (screens::ClipEventHandler* popup : std::vector(context.viewMaster->popupInstances()))
        if (base::className(*popup) == popupClass) popup->slideOutThenClose();
}

}  // namespace

std::string InAppPurchaseUtils::formatPrice(const game::CorvaneContext& context, double price) {
    return context.viewMaster->getNumberFormatter().price(price);
}

bool InAppPurchaseUtils::isInOwnCurrency(const game::CorvaneContext& context, std::string_view price) {
    const auto currencyOf = [](std::string_view text) {
        std::string sign(text);
        for (const char* const blank : {"\u00a0", "\u202f"}) sign = base::replaceAll(sign, blank, "");
        std::erase_if(sign, [](char c) { return std::string_view("0123456789.,' ").find(c) != std::string_view::npos; });
        return sign;
    };
    return currencyOf(price) == currencyOf(formatPrice(context, 1));
}

std::string InAppPurchaseUtils::formatAmount(const game::CorvaneContext& context, double amount) {
    return context.viewMaster->getNumberFormatter().number(amount);
}

std::string InAppPurchaseUtils::findProductPrice(const base::Value& products, std::string_view productId, std::string_view key) {
    const base::Value::List& list = products.items();
    const auto found = std::find_if(list.begin(), list.end(), [&](const base::Value& product) { return product[key].text() == productId; });
    const std::string price = found == list.end() || productId.empty() ? "" : (*found)["price"].text();
    return price.empty() ? noPrice : price;
}

const content::PowerUpsVO* InAppPurchaseUtils::boostThatStarts(const game::CorvaneContext& context, std::string_view rewardBoost) {
    const bool starts =
        !context.webVersion && context.energyRegenerationModel->isEnergyRegenerationAvailable() && context.worlds->isNormalWorld();
    return starts ? context.metaData->find<content::PowerUpsVO>(rewardBoost) : nullptr;
}

void InAppPurchaseUtils::showIAPResultPopup(game::CorvaneContext& context, std::string_view currencyType, std::string_view rewardBoost) {
    context.log->info("showIAPResultPopup");
    context.room<store::Sales>().getMoneySpent();
    const auto* const outcome = std::ranges::find_if(outcomes, [currencyType](const Outcome& one) { return one.fits(currencyType); });
    if (outcome == std::end(outcomes)) return PopupSystemFeedback::showInTurn(context, PopupSystemFeedback::PBC_PURCHASE_FAILED);
    leave(context, outcome->soldBy);
    PopupSystemFeedback::showInTurn(context, outcome->message, outcome->icon);
    if (outcome->bringsBoost) context.energyRegenerationModel->activateBoost(boostThatStarts(context, rewardBoost));
    context.hudView->update();  // an offer may be gone
}

void InAppPurchaseAnalytics::trackPurchase(game::CorvaneContext& context, std::string_view identifier, std::string_view productId,
                                           std::string_view type, std::string_view caller, bool attribution) {
    const auto item = context.nativeShell->iapModel->getItemByProductID(productId);
    if (!item) return;
    const bool isReceived = type == InGameBITracking::IN_APP_PURCHASE_RECEIVED;
    const bool holdsMore = item->isValidSaleItem() && (isReceived || context.room<store::Sales>().mobileSaleValid());
    const std::int32_t amount = holdsMore ? item->rowData->saleCurrencyAmount : item->rowData->currencyAmount;
    const std::int32_t before = base::toInt32(context.playerDataPersistence->getPlayerScalar(item->getCurrencyUID()));
    const analytics::Money money{.subtype = std::string(productId),
                                 .currency = item->getCurrencyUID(),
                                 .amount = amount,
                                 .balance = isReceived ? before + amount : before};
    InGameBITracking tracking(context.systemContext);
    isReceived ? tracking.trackMobilePayment(money, caller) : tracking.trackMobilePurchase(money, caller);
    if (!attribution) return;
    const std::string token = context.systemContext.mobileContext->config["adjust"]["iapEvent"].text();
    context.room<AdjustController>().trackCurrencyEvent(token, identifier, base::Value(item->rowData->premiumPrice).number());
}

}  // namespace services
