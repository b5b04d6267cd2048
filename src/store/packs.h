#pragma once
#include <string>

#include "services/in_app_purchase_model.h"

namespace content {
struct PowerUpsVO;
}
namespace stage {
class Clip;
class Container;
}  // namespace stage

namespace store {

// How packs and bundles look, wherever they are sold.

double moreInSale(const content::InAppPurchaseVO& pack);                                             // percent
std::string salePercent(const game::CorvaneContext& context, const content::InAppPurchaseVO& pack);  // "25%"

// Some packs bring a power-up for the energy. The parts that tell so are hidden with all others.
void showEnergyBoost(const game::CorvaneContext& context, const stage::Container& tile, const content::InAppPurchaseVO& pack);

// The title of a bundle, its things in a hamper, and their names. False, and nothing happens, with less than two of them.
bool showBundle(const game::CorvaneContext& context, stage::Clip& tile, const content::MobileBundlesVO& bundle);
std::string describeReward(const game::CorvaneContext& context, const content::MobileBundlesVO& bundle, std::size_t index);  // "500 gems"

// What a bundle costs otherwise, crossed out beside its price, if its row says so and the price is in the same money.
void showNormalPrice(const game::CorvaneContext& context, stage::Container& tile, const content::InAppPurchaseVO& pack,
                     std::string_view price);

// Power-ups: how many a purchase brings, "x3" or "2 h", and on the button what it costs: in a sale, what it did before, too.
std::string describeQuantity(const game::CorvaneContext& context, const content::PowerUpsVO& powerUp);
void showPrice(const game::CorvaneContext& context, const content::PowerUpsVO& powerUp, stage::Container* button);

}  // namespace store
