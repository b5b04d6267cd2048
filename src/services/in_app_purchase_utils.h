#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "base/value.h"

namespace content {
struct PowerUpsVO;
}
namespace game {
class CorvaneContext;
}

namespace services {

// What purchases with real money look like to the player, and to the analytics.
struct InAppPurchaseUtils {
    static constexpr const char* noPrice = "0.00";

    // A price of the content, in the currency of the player's locale: each has the same numbers.
    static std::string formatPrice(const game::CorvaneContext& context, double price);
    static bool isInOwnCurrency(const game::CorvaneContext& context, std::string_view price);  // so that both can stand side by side
    static std::string formatAmount(const game::CorvaneContext& context, double amount);

    // The store's word for the price of a product: the first record whose field `key` names it. `noPrice` when it has none.
    static std::string findProductPrice(const base::Value& products, std::string_view productId, std::string_view key);

    // The boost that comes with a pack. Null without one, where energy isn't needed, and on the web, whose page brings none.
    static const content::PowerUpsVO* boostThatStarts(const game::CorvaneContext& context, std::string_view rewardBoost);

    // Tells the player what he has bought, and closes where he bought it. `currencyType`: of the product. Anything that can't be
    // bought, such as "failed", says that it didn't work.
    static void showIAPResultPopup(game::CorvaneContext& context, std::string_view currencyType, std::string_view rewardBoost = {});
};

struct InAppPurchaseAnalytics {
    // `type`: IN_APP_PURCHASE while the server still looks at it, else IN_APP_PURCHASE_RECEIVED: it has, but hasn't credited it yet, so
    // that the balance is counted from what the player had. `caller`: the screen that sold it. `attribution`: the campaign that brought
    // the player hears of it, too.
    static void trackPurchase(game::CorvaneContext& context, std::string_view identifier, std::string_view productId, std::string_view type,
                              std::string_view caller, bool attribution = true);
};

}  // namespace services
