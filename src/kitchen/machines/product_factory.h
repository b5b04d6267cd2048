#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/ordered_map.h"
#include "kitchen/customers/customer_order.h"
#include "kitchen/machines/product.h"

namespace content {
struct CustomerVO;
struct LevelsVO;
}  // namespace content

namespace kitchen {

// One way to make a product: of another one, of several that are put together or of several that are put on each other.
struct Recipe {
    enum class Kind { plain, combine, layer };
    Kind kind = Kind::plain;
    std::vector<std::string> parts;  // of a stack the lowest first

    explicit Recipe(const std::string& text);
};

// A plate where a finished dish waits for a guest who wants it.
class IHoldingPlate {
public:
    virtual ~IHoldingPlate() = default;
    virtual const Product* freeProduct() const = 0;  // null: the plate is empty, or its dish is promised to somebody
    virtual double orderProbability() const = 0;     // that the next guest takes it, from 0 to 1
    virtual void orderProduct() = 0;                 // promises it
};

// Knows the recipes and what the level offers: makes the dishes for the machines, and decides what each guest orders. One for each level.
class ProductFactory {
public:
    using Rows = std::vector<const content::ProductVO*>;
    using Components = Product::Components;

    // Throws when a recipe can't be read.
    ProductFactory(const game::CorvaneContext& context, const content::LevelsVO& level);

    // Recipes
    const Rows& getProductsMadeFromComponent(std::string_view componentUID) const;                // those that it finishes
    Rows getProductsMadeOf(const content::ProductVO& base, std::string_view componentUID) const;  // with this on it
    // Those of the level's menu that have it below what the dish was finished with
    Rows getProductsInOtherOrder(const content::ProductVO& dish, std::string_view componentUID) const;
    const Rows& getLayeredProductList() const { return layered_; }
    const Rows& getCombineProductList() const { return combined_; }
    // What these make as a stack, the lowest first. The fewest that make something count, so a stack of three is ready at its second.
    const Rows& findStackedProductVOs(const std::vector<std::string>& productUIDs) const;
    bool isValidStackedProduct(const content::ProductVO& finalProduct, const std::vector<std::string>& productUIDs) const;
    bool isOnMenu(std::string_view productUID) const;  // guests of this level may order it

    // What the level offers, in its order: all of it, or what goes into machines of one type, whose buttons stand for these.
    const Components& getProductComponentsByLevel() const { return components_; }
    Components getProductComponentsByLevel(std::string_view machineType) const;

    // Makes a dish of these components. An alias stands for its first product. Throws when the recipe wants another component.
    std::unique_ptr<Product> createProduct(std::string_view productUID, Components components,
                                           std::unique_ptr<Product> child = nullptr) const;
    // Puts them on each other, the lowest first. Without a row it becomes what they make. Throws when that is nothing.
    std::unique_ptr<Product> createStackedProduct(std::vector<std::unique_ptr<Product>> products,
                                                  const content::ProductVO* finalProduct = nullptr) const;

    // What a guest orders, by the weights of the level and his own taste. The ignored orders come only when there is nothing else.
    std::unique_ptr<CustomerOrder> createCustomerOrders(const std::string& customerUID,
                                                        const std::vector<std::string>& ignoredOrders = {}) const;
    // The level's orders with these ingredients or others of their kind, the best one first.
    std::vector<std::string> getProductsContainingIngredients(const std::vector<std::string>& ingredientUIDs) const;
    // An order with these ingredients: the dish, and what comes with it if anything does. Nothing when it can't be made of them.
    std::vector<std::unique_ptr<Product>> createProductFromIngredients(const std::string& orderUID,
                                                                       const std::vector<std::string>& ingredientUIDs) const;
    double usualPrice() const;  // of an order, by the weights of the level

    std::vector<std::string> getProductAssets() const;  // all pictures that the dishes of this level can need

    // Filled in by the parts of the kitchen that know it. Unset: there are none.
    OrderBonuses bonuses;
    std::function<std::vector<IHoldingPlate*>()> holdingPlates;

private:
    using Weights = base::OrderedMap<int>;  // by uid
    struct Choice {
        Weights orders, ingredients;
    };
    class Builder;

    void readRecipes(const content::ProductVO& product);
    // Of ingredients that are drawn by their weights. Null when no recipe works; throws NoComponentError when something is missing.
    std::unique_ptr<Product> buildProduct(const std::string& productUID, const Weights& ingredients) const;

    Choice levelChoice() const;
    void applyPreferences(const content::CustomerVO& customer, Choice& choice) const;
    std::vector<std::unique_ptr<Product>> chooseProducts(const content::CustomerVO& customer, const std::vector<std::string>& ignoredOrders,
                                                         Choice& choice) const;
    void takeFromHoldingPlate(const content::CustomerVO& customer, const std::vector<std::string>& ignoredOrders, const Choice& choice,
                              CustomerOrder& order) const;
    bool containsComponent(const std::string& productUID, const std::string& componentUID) const;
    void say(const std::string& what) const;  // into the log

    const game::CorvaneContext& context_;
    const content::MetaData& metaData_;
    const content::LevelsVO& level_;
    Components components_;
    base::OrderedMap<Rows> byComponent_, byStack_;  // the uids of a stack, joined with ":"
    Rows layered_, combined_;
};

}  // namespace kitchen
