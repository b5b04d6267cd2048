#include "store/popup_minimum_purchase.h"

#include "content/scalar_util.h"
#include "game/corvane_context.h"
#include "screens/popup_notice.h"

namespace store {

// There is no bank yet that sells the rest: this tells how to earn it.
void PopupMinimumPurchase::show(game::CorvaneContext& context, const std::vector<std::string>& costs) {
    if (!context.scalarUtil->getScalarsCostDifference(costs).empty())
        screens::PopupNotice::show(
            context, {.title = "s_minimum_purchase_title", .body = "s_minimum_purchase_free", .button = "s_minimum_purchase_earn"});
}

}  // namespace store
