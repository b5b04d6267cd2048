// What guests order: the part of the product factory that draws by weights.
#include <algorithm>

#include "base/has.h"
#include "base/numbers.h"
#include "base/text.h"
#include "base/weighted_table.h"
#include "content/meta_data.h"
#include "content/rows/customer_rows.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/level_rows.h"
#include "game/corvane_context.h"
#include "kitchen/machines/product_factory.h"

namespace kitchen {
namespace {

using Uids = std::vector<std::string>;
using Products = std::vector<std::unique_ptr<Product>>;

template <class Weights>
Weights readWeights(const std::vector<content::WeightedUid>& entries) {
    Weights weights;
    for (const auto& [uid, weight] : entries) weights[uid] = base::toInt32(weight);
    return weights;
}

int weightOf(const base::OrderedMap<int>& weights, std::string_view uid) {
    const int* const weight = weights.find(uid);
    return weight ? *weight : -1;
}

// A guest who likes "a+b" orders it also where the level has only a and b. A level forbids that with a weight of 0 for "a+b", "a+*"
// or "*+b".
void preferPair(base::OrderedMap<int>& orders, const std::string& pair, const Uids& parts, int weight) {
    const int known[] = {weightOf(orders, pair), weightOf(orders, parts[0] + "+*"), weightOf(orders, "*+" + parts[1])};
    if (std::find(std::begin(known), std::end(known), 0) != std::end(known)) return;
    if (!orders.contains(parts[0]) || !orders.contains(parts[1])) return;
    orders[pair] = weight > 0 ? weight + std::max(0, *std::max_element(std::begin(known), std::end(known))) : 0;
}

bool likes(const content::CustomerVO& customer, const Product& product) {
    return std::none_of(customer.orderPref.begin(), customer.orderPref.end(), [&](const content::WeightedUid& each) {
        return each.weight == 0 && (each.uid == product.productUID() || product.containsIngredientOrComponent(each.uid));
    });
}

}  // namespace

ProductFactory::Choice ProductFactory::levelChoice() const {
    return {readWeights<Weights>(level_.orders), readWeights<Weights>(level_.ingredients)};
}

void ProductFactory::applyPreferences(const content::CustomerVO& customer, Choice& choice) const {
    const auto warn = [&](const std::string& what) {
        context_.log->warning("._parseCustomerPreferences found unsupported " + what + " for customerUID " + customer.uid,
                              "ProductFactory");
    };
    for (const auto& [uid, preference] : customer.orderPref) {
        const int weight = base::toInt32(preference);
        if (const Uids parts = base::split(uid, "+"); parts.size() == 2) {
            if (metaData_.find(parts[0]) && metaData_.find(parts[1]))
                preferPair(choice.orders, uid, parts, weight);
            else
                warn("addOn " + uid);
            continue;
        }
        const bool isProduct = metaData_.find<content::ProductVO>(uid), isIngredient = metaData_.find<content::IngredientVO>(uid);
        if (!isProduct && !isIngredient) warn("preference " + uid);
        // Nobody brings along what the level hasn't got.
        if (int* const present = (isProduct ? choice.orders : choice.ingredients).find(uid))
            *present = weight > 0 && *present >= 0 ? *present + weight : 0;
    }
}

Products ProductFactory::chooseProducts(const content::CustomerVO& customer, const Uids& ignoredOrders, Choice& choice) const {
    base::Random& random = *context_.platform->random;
    base::WeightedTable left;
    for (const auto& [uid, weight] : choice.orders) left.addItem(uid, weight);
    std::string order = left.getRandomItem(random);
    const auto drawAnother = [&] {
        left.removeItem(order);
        order = left.getRandomItem(random);
    };
    while (left.items().size() > 1 && base::has(ignoredOrders, order)) drawAnother();

    Products products;
    for (; !left.items().empty() && products.empty(); drawAnother()) {
        const Uids parts = base::split(order, "+");
        if (metaData_.get<content::ProductVO>(parts.front()).hasTag("@ignoreComp")) choice = levelChoice();
        try {
            for (const std::string& part : parts) {
                say("_createCustomerFinalProduct() about to build product " + part);
                auto product = buildProduct(part, choice.ingredients);
                if (!product) break;
                say("_createCustomerFinalProduct() " + customer.uid + (products.empty() ? " main order = " : " addon order = ") +
                    product->productUID());
                products.push_back(std::move(product));
            }
        } catch (const NoComponentError& error) {
            context_.log->warning(".createCustomerFinalProduct warning: " + std::string(error.what()) + ", trying new product",
                                  "ProductFactory");
        }
    }
    return products;
}

std::unique_ptr<CustomerOrder> ProductFactory::createCustomerOrders(const std::string& customerUID, const Uids& ignoredOrders) const {
    say("createCustomerOrders() attempting to create product for customer " + customerUID);
    const auto* const customer = metaData_.find<content::CustomerVO>(customerUID);
    if (!customer) throw std::invalid_argument("ProductFactory.createCustomerFinalProduct Customer " + customerUID + " does not exist");
    if (level_.orders.empty() || level_.ingredients.empty())
        throw std::invalid_argument("ProductFactory.createCustomerFinalProduct Level orders/ingredients not found for level " + level_.uid);

    Choice choice = levelChoice();
    applyPreferences(*customer, choice);
    Products products = chooseProducts(*customer, ignoredOrders, choice);
    if (products.empty())
        throw std::invalid_argument("ProductFactory.createCustomerFinalProduct Cannot generate any product for customer " + customerUID +
                                    " for level " + level_.uid);
    auto order =
        std::make_unique<CustomerOrder>(bonuses, std::move(products.front()), products.size() > 1 ? std::move(products[1]) : nullptr);
    takeFromHoldingPlate(*customer, ignoredOrders, choice, *order);
    return order;
}

// A dish that waits on a plate is what the guest wants, if he is lucky and it is on the card.
void ProductFactory::takeFromHoldingPlate(const content::CustomerVO& customer, const Uids& ignoredOrders, const Choice& choice,
                                          CustomerOrder& order) const {
    const bool force = metaData_.getConstantsBoolean("c_holding_plate_force_order");
    for (IHoldingPlate* const plate : holdingPlates ? holdingPlates() : std::vector<IHoldingPlate*>()) {
        const Product* const product = plate->freeProduct();
        if (!product || base::has(ignoredOrders, product->productUID())) continue;
        if (context_.platform->random->next() > plate->orderProbability()) continue;
        if (weightOf(choice.orders, product->productUID()) <= 0 || !(force || likes(customer, *product))) continue;
        order.changeMainOrder(product->clone());
        plate->orderProduct();
        say("createCustomerOrders() customer " + customer.uid + " ordered what is in the holding plate");
        return;
    }
}

Uids ProductFactory::getProductsContainingIngredients(const Uids& ingredientUIDs) const {
    Uids found;
    int best = 0;
    for (const auto& [order, weight] : level_.orders) {
        if (!(weight >= 1)) continue;
        int matches = 0;
        for (const std::string& ingredient : ingredientUIDs)
            for (const std::string& product : base::split(order, "+"))
                matches += containsComponent(product, metaData_.get<content::IngredientVO>(ingredient).component);
        if (matches == 0) continue;
        found.insert(matches >= best ? found.begin() : found.end(), order);
        best = std::max(best, matches);
    }
    return found;
}

Products ProductFactory::createProductFromIngredients(const std::string& orderUID, const Uids& ingredientUIDs) const {
    const auto componentOf = [this](const std::string& uid) { return metaData_.get<content::IngredientVO>(uid).component; };
    Weights ingredients;
    for (const auto& [uid, weight] : levelChoice().ingredients) {
        const bool wanted = base::has(ingredientUIDs, uid);
        const bool replaced = std::any_of(ingredientUIDs.begin(), ingredientUIDs.end(),
                                          [&, &uid = uid](const std::string& other) { return componentOf(other) == componentOf(uid); });
        if (wanted || !replaced) ingredients[uid] = weight;
    }
    Products products;
    try {
        for (const std::string& part : base::split(orderUID, "+")) {
            say("createProductFromIngredients() about to build product " + part);
            auto product = buildProduct(part, ingredients);
            if (!product) break;
            products.push_back(std::move(product));
        }
    } catch (const NoComponentError& error) {
        say("createProductFromIngredients() " + std::string(error.what()));
    }
    return products;
}

double ProductFactory::usualPrice() const {
    double coins = 0, orders = 0;
    for (const auto& [order, weight] : levelChoice().orders) {
        for (const auto& dish : createProductFromIngredients(order, {})) coins += weight * dish->price();
        orders += weight;
    }
    return orders > 0 ? coins / orders : 0;
}

}  // namespace kitchen
