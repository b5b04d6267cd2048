#include "kitchen/customers/customer_order.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>

#include "base/encoding.h"
#include "base/has.h"
#include "base/numbers.h"
#include "base/text.h"
#include "content/rows/kitchen_rows.h"
#include "content/scalar_util.h"

namespace kitchen {
namespace {

std::string encoded(const Product* product) { return product ? base::base64Encode(base::writeJson(product->serialize())) : ""; }

}  // namespace

CustomerOrder::CustomerOrder(const OrderBonuses& bonuses, std::shared_ptr<Product> mainOrder, std::shared_ptr<Product> addOnOrder)
    : bonuses_(bonuses),
      main_{std::move(mainOrder)},
      addOn_{std::move(addOnOrder)},
      orderUID_(main_.product->productUID() + (addOn_.product ? "+" + addOn_.product->productUID() : "")),
      mystery_(main_.product->isMysteryDish()) {
    addOn_.done = !addOn_.product;
}

Product* CustomerOrder::handleOrder(const Product& delivered) {
    for (Part* const part : {&main_, &addOn_})
        if (!part->done && accepts(*part, delivered)) {
            part->done = true;
            forced_ = forced_ || isAnyKindOf(*part, delivered);
            return part->product.get();
        }
    return nullptr;
}

bool CustomerOrder::wants(const Product& offered) const {
    return std::ranges::any_of(std::array{&main_, &addOn_}, [&](const Part* part) { return !part->done && accepts(*part, offered); });
}

bool CustomerOrder::needs(const Product& carried, bool asItIs) const {
    const auto isFor = [&](const Product& dish) {
        const bool mayDiffer = !asItIs || dish.productVO().hasTag("@ignoreComp");
        const auto belongs = [&](const ProductComponent& component) {
            return dish.containsIngredientOrComponent(component.ingredientUID(), mayDiffer ? component.componentUID() : "") ||
                   base::has(dish.productVO().destroyedComponents, component.componentUID());  // it can't be seen any more
        };
        const bool staysStacked = !carried.child() || dish.child();
        return dish.isMysteryDish() || (staysStacked && std::ranges::all_of(carried.components(), belongs));
    };
    return std::ranges::any_of(std::array{&main_, &addOn_}, [&](const Part* part) { return !part->done && isFor(*part->product); });
}

// Of some dishes any kind will do: then the name is enough.
bool CustomerOrder::isAnyKindOf(const Part& part, const Product& delivered) {
    return part.product->productVO().hasTag("@ignoreComp") && delivered.productUID() == part.product->productUID();
}

bool CustomerOrder::accepts(const Part& part, const Product& delivered) {
    return isAnyKindOf(part, delivered) || delivered.equals(*part.product);
}

std::shared_ptr<Product> CustomerOrder::swapOrder(const Product* ordered, std::shared_ptr<Product> delivered, bool orderCompleted) {
    for (Part* const part : {&main_, &addOn_})
        if (ordered && part->product.get() == ordered) return change(*part, std::move(delivered), false, orderCompleted);
    return nullptr;
}

std::shared_ptr<Product> CustomerOrder::changeMainOrder(std::shared_ptr<Product> product, bool orderForced, bool orderCompleted) {
    mystery_ = product && product->isMysteryDish();
    return change(main_, std::move(product), orderForced, orderCompleted);
}

std::shared_ptr<Product> CustomerOrder::changeAddOnOrder(std::shared_ptr<Product> product, bool orderForced, bool orderCompleted) {
    return change(addOn_, std::move(product), orderForced, orderCompleted);
}

std::shared_ptr<Product> CustomerOrder::change(Part& part, std::shared_ptr<Product> product, bool orderForced, bool orderCompleted) {
    forced_ = forced_ || orderForced;
    part.done = !product || orderCompleted;
    return std::exchange(part.product, std::move(product));
}

void CustomerOrder::generateTip(const std::string& tipString, double percentage) {
    const std::size_t dash = tipString.find('-');
    if (dash == std::string::npos) {
        tipPercent_ = base::parseInt(tipString);
        return;
    }
    const double least = base::leadingReal(tipString.substr(0, dash)), most = base::leadingReal(tipString.substr(dash + 1));
    tipPercent_ = base::toInt32(std::floor(least + (std::max(most, least) - least) * std::clamp(percentage, 0.0, 1.0)));
}

int CustomerOrder::machineBonus(const Part& part) const {
    return part.product && bonuses_.getMachineCoinBonus ? bonuses_.getMachineCoinBonus(*part.product) : 0;
}

int CustomerOrder::totalOrderPrice(bool includeMachineBonus) const {
    int total = 0;
    for (const Part* const part : {&main_, &addOn_})
        if (part->product) total += part->product->price() + (includeMachineBonus ? machineBonus(*part) : 0);
    return total;
}

int CustomerOrder::tip() const { return base::toInt32(std::floor(totalOrderPrice() * tipPercent_ / 100.0)); }

int CustomerOrder::frustrationShare() const {
    return bonuses_.getFrustrationMultiplier ? base::toInt32(std::floor(totalOrderPrice(false) * bonuses_.getFrustrationMultiplier())) : 0;
}

std::vector<std::string> CustomerOrder::getProductRewards() const {
    std::vector<std::string> rewards;
    const auto addCoins = [&](double coins) {
        if (coins > 0) rewards.push_back(content::ScalarUtil::buildScalarString(coins, "ps_softCash"));
    };
    for (const Part* const part : {&main_, &addOn_}) {
        if (!part->product) continue;
        const std::vector<std::string>& own = part->product->getRewards();
        std::copy(own.begin(), own.end(), std::back_inserter(rewards));
        addCoins(machineBonus(*part));
    }
    addCoins(tip());
    if (bonuses_.getChainBonus) addCoins(bonuses_.getChainBonus(*this));
    addCoins(frustrationShare());
    return rewards;
}

base::Value CustomerOrder::serialize() const {
    base::Value all = base::Value::record({{"mainOrder", encoded(main_.product.get())},
                                           {"addOnOrder", encoded(addOn_.product.get())},
                                           {"percent", std::to_string(tipPercent_)},
                                           {"reward", base::join(getProductRewards(), ",")}});
    if (forced_) all.set("orderForced", "true");
    return all;
}

}  // namespace kitchen
