#include "store/pay.h"

#include "base/numbers.h"
#include "base/ordered_map.h"
#include "content/scalar_util.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "screens/scalar_display.h"
#include "store/popup_buy_star_tickets.h"
#include "store/popup_minimum_purchase.h"

namespace store {
namespace {

using content::ScalarUtil;

// Several prices of one currency count together.
Cost summed(const Cost& cost) {
    base::OrderedMap<double> sums;
    for (const std::string& text : cost) {
        const content::Scalar one = ScalarUtil::splitScalarString(text);
        sums[one.uid] += one.amount;
    }
    Cost result;
    for (const auto& [uid, amount] : sums) result.push_back(ScalarUtil::buildScalarString(amount, uid));
    return result;
}

}  // namespace

bool canPay(game::CorvaneContext& context, const Cost& cost, base::Callback<void()> left) {
    const Cost missing = context.scalarUtil->getScalarsCostDifference(summed(cost));
    if (missing.empty()) return true;
    context.audio->play("snd_error");
    const std::string uid = ScalarUtil::splitScalarString(missing.back()).uid;
    if (uid == "ps_star_tokens" || uid == "ps_special_tokens")
        PopupBuyStarTickets::show(context, std::move(left));
    else
        PopupMinimumPurchase::show(context, summed(cost), std::move(left));
    return false;
}

// Each rises a second after the one before it.
void take(game::CorvaneContext& context, const Cost& cost, const stage::DisplayObject* source) {
    constexpr std::int64_t between = 1000;
    std::int64_t wait = 0;
    for (const std::string& text : summed(cost)) {
        const content::Scalar one = ScalarUtil::splitScalarString(text);
        const int change = -base::toInt32(one.amount);
        if (change == 0) continue;
        context.scalarDisplay->changeScalar(one.uid, change, source, 0, false);
        context.scalarDisplay->updateTextField(one.uid, {}, {change, screens::ScalarDisplay::getResourceImageId(one.uid), source, wait});
        wait += between;
    }
}

bool pay(game::CorvaneContext& context, const Cost& cost, const stage::DisplayObject* source, const base::Callback<void()>& paid) {
    if (!canPay(context, cost)) return false;
    take(context, cost, source);
    paid();
    return true;
}

}  // namespace store
