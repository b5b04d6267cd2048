#include "store/packs.h"

#include <cmath>

#include "assets/simple_assets.h"
#include "base/numbers.h"
#include "clips/find_child.h"
#include "clips/view_utils.h"
#include "content/energy_regeneration_model.h"
#include "content/meta_data.h"
#include "content/power_ups.h"
#include "content/rows/rule_rows.h"
#include "content/scalar_util.h"
#include "frame/localization_utils.h"
#include "game/corvane_context.h"
#include "screens/view_master.h"
#include "services/in_app_purchase_utils.h"

namespace store {

using clips::FindChild::byName;
using clips::ViewUtils::replaceImgContainerIcon;
using screens::ScreenArt;

namespace {

std::string describeHours(const game::CorvaneContext& context, const content::PowerUpsVO& powerUp) {
    constexpr double hour = 3600;
    return context.localization->amountOf("s_bazaar_energy_boost_desc", powerUp.duration / hour, 2);
}

}  // namespace

double moreInSale(const content::InAppPurchaseVO& pack) {
    return static_cast<double>(pack.saleCurrencyAmount) / pack.currencyAmount * 100 - 100;
}

std::string salePercent(const game::CorvaneContext& context, const content::InAppPurchaseVO& pack) {
    return context.viewMaster->getNumberFormatter().percent(std::floor(moreInSale(pack) + 0.5));
}

void showEnergyBoost(const game::CorvaneContext& context, const stage::Container& tile, const content::InAppPurchaseVO& pack) {
    const auto* const boost = services::InAppPurchaseUtils::boostThatStarts(context, pack.rewardBoost);
    for (const char* part : {"bg_boost", "img_container_boost", "txt_qty_boost"}) ScreenArt::showDob(byName(part, &tile), boost);
    if (!boost) return;
    replaceImgContainerIcon(byName<stage::Container>("img_container_boost", &tile), boost->image, *context.assetHash);
    context.viewMaster->setText(byName<stage::TextField>("txt_qty_boost", &tile), describeHours(context, *boost), true);
}

std::string describeReward(const game::CorvaneContext& context, const content::MobileBundlesVO& bundle, std::size_t index) {
    const std::string name = index < bundle.rewardStrings.size() ? bundle.rewardStrings[index] : "";
    return context.localization->amountOf(name, content::ScalarUtil::splitScalarString(bundle.reward[index]).amount);
}

bool showBundle(const game::CorvaneContext& context, stage::Clip& tile, const content::MobileBundlesVO& bundle) {
    const std::size_t count = bundle.reward.size();
    if (count < 2 || !tile.gotoAndStop("bundle_" + std::to_string(count) + "item")) return false;
    std::string list;
    for (std::size_t i = 0; i < count; ++i) {
        list += (i > 0 ? "\n" : "") + describeReward(context, bundle, i);
        auto* const place = byName<stage::Container>("item" + std::to_string(i + 1), &tile);
        const bool hasPicture = i < bundle.images.size();
        ScreenArt::showDob(place, hasPicture);
        if (hasPicture) replaceImgContainerIcon(place, bundle.images[i], *context.assetHash);
    }
    context.viewMaster->setTextField("txt_package", bundle.descr, &tile, true);
    context.viewMaster->setTextField("txt_package_item_list", list, &tile, true);
    return true;
}

void showNormalPrice(const game::CorvaneContext& context, stage::Container& tile, const content::InAppPurchaseVO& pack,
                     std::string_view price) {
    const double normal = base::wholeNumber(pack.normalPrice);
    ScreenArt::showDob(byName("price_old", &tile), normal > 0 && services::InAppPurchaseUtils::isInOwnCurrency(context, price));
    context.viewMaster->setTextField("txt_price_old", services::InAppPurchaseUtils::formatPrice(context, normal), &tile, true);
}

std::string describeQuantity(const game::CorvaneContext& context, const content::PowerUpsVO& powerUp) {
    return powerUp.subType == "special" ? describeHours(context, powerUp) : "x" + content::getRewardQuantity(powerUp, *context.scalarUtil);
}

void showPrice(const game::CorvaneContext& context, const content::PowerUpsVO& powerUp, stage::Container* button) {
    const std::string& price = content::priceNow(context, powerUp);
    const bool isReduced = price != powerUp.purchaseCost;
    const auto amountOf = [&](const std::string& cost) {
        return context.viewMaster->getNumberFormatter().number(content::ScalarUtil::splitScalarString(cost).amount);
    };
    ScreenArt::showDob(byName("btn_primary_monetization_sale_strike", button), isReduced);
    context.viewMaster->setTextField("txt_amount_old", isReduced ? amountOf(powerUp.purchaseCost) : "", button, true);
    context.viewMaster->setTextField("txt_amount", amountOf(price), button, true);
    replaceImgContainerIcon(byName<stage::Container>("img_container", button),
                            context.scalarUtil->getImageForScalar(content::ScalarUtil::splitScalarString(price).uid), *context.assetHash);
}

}  // namespace store
