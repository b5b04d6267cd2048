#include <algorithm>
#include <set>

#include "base/text.h"
#include "tests/kitchen/kitchen_models_fixture.h"

namespace kitchen {
namespace {

using testing::ElementsAre;
using ProductPtr = std::unique_ptr<Product>;

// A bar with ice cream, fruit and sauce.
const char* const bar = R"json({
    "Component": [{"uid": "c_ice", "machine": "typ_ice", "order": "2"}, {"uid": "c_fruit", "machine": "typ_fruit", "order": "1"},
                  {"uid": "c_sauce", "machine": "typ_sauce", "order": "3"}],
    "Ingredient": [{"uid": "i_lemon", "component": "c_ice"}, {"uid": "i_mint", "component": "c_ice"},
                   {"uid": "i_fig", "component": "c_fruit", "reward_group": ["1*ps_softCash", "5*ps_softCash"]},
                   {"uid": "i_fudge", "component": "c_sauce"}],
    "Product": [{"uid": "p_ice", "component": "c_ice"}, {"uid": "p_fruit", "component": "c_fruit", "reward": ["10*ps_softCash"]},
                {"uid": "p_bowl", "base_product": ["combine(p_ice:p_fruit)"], "default_wait": "20", "reward": ["20*ps_softCash"]
},
                {"uid": "p_dry_bowl", "component": "c_sauce", "base_product": ["p_bowl"], "hidden_components": ["c_fruit"]},
                {"uid": "p_tower", "base_product": ["layer(p_ice:p_any)"]},
                {"uid": "p_sweet_tower", "component": "c_sauce", "base_product": ["p_tower"]},
                {"uid": "p_special", "component": "c_ice", "tags": ["@ignoreComp"]}, {"uid": "p_MYSTERY_DISH"}],
    "ProductAlias": [{"uid": "p_any", "product_list": ["p_ice", "p_fruit"]}],
    "Customer": [{"uid": "cust_plain"}, {"uid": "cust_figs", "order_pref": ["p_fruit|5", "p_ice|0"]},
                 {"uid": "cust_both", "order_pref": ["p_fruit+p_ice|4", "p_ice|0", "p_fruit|0"]}, {"uid": "cust_none", "order_pref": ["i_fig|0"]}],
    "Levels": [{"uid": "lvl", "orders": ["p_ice|1", "p_fruit|0"], "ingredients": ["i_lemon|1", "i_mint|0", "i_fig|1", "i_fudge|1"]},
               {"uid": "lvl_full", "orders": ["p_sweet_tower|1", "p_bowl|1", "p_any|1"], "ingredients": ["i_lemon|1", "i_mint|1", "i_fig|1", "i_fudge|1"]}]
})json";

struct ProductsTest : KitchenModelsTest {
    ProductsTest() { read(bar); }
    ProductFactory factory(const char* level = "lvl") const { return {game, content.get<content::LevelsVO>(level)}; }
};

TEST_F(ProductsTest, AServedDishIsComparedWithTheOrderAndNotTheOtherWayRound) {
    ProductPtr older = dish("p_ice", {"i_lemon"});
    read(R"({"Component": [{"uid": "c_ice", "machine": "typ_ice", "order": "2", "tags": ["@cold"]}],
             "Ingredient": [{"uid": "i_lemon", "component": "c_ice", "tags": ["@sour"]}]})");
    const struct {
        ProductPtr served, ordered;
        bool equal, softly;
    } cases[] = {
        {dish("p_bowl", {"i_lemon", "i_fig"}), dish("p_bowl", {"i_fig", "i_lemon"}), true, true},
        {dish("p_bowl", {"i_lemon", "i_lemon"}), dish("p_bowl", {"i_lemon", "i_mint"}), true, true},
        {dish("p_bowl", {"i_lemon", "i_mint"}), dish("p_bowl", {"i_lemon", "i_lemon"}), false, true},
        {dish("p_bowl", {"i_lemon"}), dish("p_bowl", {"i_lemon", "i_fig"}), false, false},
        {std::move(older), dish("p_ice", {"i_lemon"}), true, true},  // new content has come meanwhile
        {dish("p_ice", {"i_lemon"}), dish("p_special", {"i_mint"}), false, true},
        {dish("p_tower", {"i_lemon"}, dish("p_ice", {"i_mint"})), dish("p_tower", {"i_lemon"}), false, false},
        {dish("p_tower", {"i_lemon"}, dish("p_ice", {"i_mint"})), dish("p_tower", {"i_lemon"}, dish("p_ice", {"i_lemon"})), false, true},
        {dish("p_bowl", {"i_lemon"}), dish("p_MYSTERY_DISH", {}), true, true},   // could be ordered itself
        {dish("p_fruit", {"i_fig"}), dish("p_MYSTERY_DISH", {}), false, false},  // couldn't
        {dish("p_MYSTERY_DISH", {}), dish("p_MYSTERY_DISH", {}), true, true},
    };
    for (const auto& [served, ordered, equal, softly] : cases) {
        const std::string what = served->productLog() + "\nfor " + ordered->productLog();
        EXPECT_EQ(served->equals(*ordered), equal) << what;
        EXPECT_EQ(served->equals(*ordered, true), softly) << what;
    }
}

TEST_F(ProductsTest, SauceOnAStackReachesAllLayersThatHaveNone) {
    const ProductPtr tower = dish("p_sweet_tower", {"i_fudge", "i_mint"}, dish("p_ice", {"i_lemon"}));
    ASSERT_EQ(tower->child()->components().size(), 2u);
    EXPECT_EQ(tower->child()->components()[0].ingredientUID(), "i_lemon");
    EXPECT_EQ(tower->child()->components()[1].ingredientUID(), "i_fudge");
}

TEST_F(ProductsTest, HidingAComponentInOneDishHidesItInNoOther) {
    const ProductFactory kitchen = factory();
    const Product::Components& offered = kitchen.getProductComponentsByLevel();
    const ProductPtr bowl = kitchen.createProduct("p_bowl", {offered[0], offered[2]});
    Product::Components more = bowl->components();
    more.push_back(offered[3]);
    EXPECT_TRUE(kitchen.createProduct("p_dry_bowl", more)->components()[0].isHidden);
    EXPECT_FALSE(bowl->components()[0].isHidden);
    EXPECT_FALSE(offered[2].isHidden);
}

TEST_F(ProductsTest, ADishOfTwoFillingsOfOneKindKeepsThemApart) {
    const ProductFactory kitchen = factory();
    const auto fillings = [&](const std::vector<const char*>& ingredients) {
        Product::Components components;
        for (const char* each : ingredients) components.push_back(component(each));
        std::vector<std::string> left;
        const ProductPtr made = kitchen.createProduct("p_ice", components);
        for (const ProductComponent& each : made->components()) left.push_back(each.ingredientUID());
        return left;
    };
    EXPECT_THAT(fillings({"i_lemon", "i_mint", "i_mint"}), ElementsAre("i_lemon", "i_mint"));
    EXPECT_THAT(fillings({"i_mint", "i_mint", "i_lemon"}), ElementsAre("i_mint", "i_mint", "i_lemon"));
    EXPECT_THROW(fillings({"i_fig"}), std::invalid_argument);
}

TEST_F(ProductsTest, StacksAreFoundByTheirFewestLayersAndThroughAliases) {
    const ProductFactory kitchen = factory();
    const auto* const tower = content.find<content::ProductVO>("p_tower");
    EXPECT_THAT(kitchen.findStackedProductVOs({"p_ice", "p_fruit", "p_ice"}), ElementsAre(tower));
    EXPECT_THAT(kitchen.findStackedProductVOs({"p_ice", "p_ice"}), ElementsAre(tower));
    EXPECT_TRUE(kitchen.findStackedProductVOs({"p_ice"}).empty());

    const auto layers = [&](const std::vector<const char*>& uids) {
        std::vector<ProductPtr> made;
        for (const char* uid : uids) made.push_back(dish(uid, {"i_lemon"}));
        return made;
    };
    const ProductPtr stacked = kitchen.createStackedProduct(layers({"p_ice", "p_fruit"}));
    EXPECT_EQ(stacked->productUID(), "p_tower");
    EXPECT_EQ(stacked->child()->productUID(), "p_ice");
    EXPECT_THROW(kitchen.createStackedProduct(layers({"p_ice"})), std::invalid_argument);
    EXPECT_THROW(kitchen.createStackedProduct(layers({"p_fruit", "p_ice"})), std::invalid_argument);
}

TEST_F(ProductsTest, UpgradedIngredientsBringMoreUntilTheirLastLevel) {
    for (const auto& [level, price] : {std::pair(0, 11), {1, 15}, {2, 10}}) {
        scalars.setScalar("i_fig", level);
        EXPECT_EQ(dish("p_fruit", {"i_fig"})->price(), price);
    }
}

TEST_F(ProductsTest, GuestsOrderByTheirTasteButOnlyWhatTheLevelHas) {
    const ProductFactory kitchen = factory();
    const auto order = [&](const char* customer) { return kitchen.createCustomerOrders(customer)->orderUID(); };
    EXPECT_EQ(order("cust_plain"), "p_ice");
    EXPECT_EQ(order("cust_figs"), "p_fruit");
    EXPECT_EQ(order("cust_both"), "p_fruit+p_ice");
    EXPECT_EQ(kitchen.createCustomerOrders("cust_plain", {"p_ice"})->orderUID(), "p_ice");  // there is nothing else
    EXPECT_THROW(factory("lvl_full").createCustomerOrders("cust_nobody"), std::invalid_argument);
}

TEST_F(ProductsTest, AGuestTakesWhatWaitsOnAPlateIfItIsOnTheCard) {
    struct Plate : IHoldingPlate {
        ProductPtr product;
        bool promised = false;
        const Product* freeProduct() const override { return promised ? nullptr : product.get(); }
        double orderProbability() const override { return 1; }
        void orderProduct() override { promised = true; }
    } fig, lemon;
    fig.product = dish("p_fruit", {"i_fig"});
    lemon.product = dish("p_ice", {"i_mint"});
    ProductFactory kitchen = factory();
    kitchen.holdingPlates = [&] { return std::vector<IHoldingPlate*>{&fig, &lemon}; };
    const auto order = kitchen.createCustomerOrders("cust_plain");
    EXPECT_TRUE(order->orderForced());
    EXPECT_TRUE(order->mainOrder()->containsIngredientOrComponent("i_mint"));
    EXPECT_FALSE(fig.promised);
    EXPECT_FALSE(kitchen.createCustomerOrders("cust_plain")->orderForced());  // it is promised
}

TEST_F(ProductsTest, AnOrderCanBeMadeOfCertainIngredients) {
    const ProductFactory kitchen = factory("lvl_full");
    EXPECT_THAT(kitchen.getProductsContainingIngredients({"i_mint", "i_fig"}),
                ElementsAre("p_bowl", "p_sweet_tower"));  // the best one first
    for (int i = 0; i < 20; ++i) {
        const auto made = kitchen.createProductFromIngredients("p_bowl", {"i_mint"});
        ASSERT_EQ(made.size(), 1u);
        EXPECT_TRUE(made.front()->containsIngredientOrComponent("i_mint"));
    }
    EXPECT_TRUE(factory().createProductFromIngredients("p_ice", {"i_mint"}).empty());  // its weight is 0 there
}

// The orders of the game, made as the machines make them.
struct CookingTest : KitchenModelsTest {
    CookingTest() { readPackage(); }

    // Cooks what is ordered: each machine adds what it adds, and nothing is known of the order but its ingredients.
    ProductPtr cook(const ProductFactory& kitchen, const std::string& uid, const Product& ordered) const {
        const auto& row = content.get<content::ProductVO>(uid);
        Product::Components components;
        ProductPtr child;
        if (!row.baseProduct.empty()) {
            const std::string& recipe = row.baseProduct.front();
            const std::size_t open = recipe.find('(');
            const std::vector<std::string> parts =
                base::split(open == std::string::npos ? recipe : recipe.substr(open + 1, recipe.size() - open - 2), ":");
            std::vector<ProductPtr> made;
            for (std::size_t i = 0; i < parts.size(); ++i) {
                const Product* layer = &ordered;
                if (recipe.starts_with("layer"))
                    for (std::size_t above = parts.size() - 1; above > i; --above) layer = layer->child();
                made.push_back(cook(kitchen, parts[i], *layer));
            }
            if (recipe.starts_with("layer")) return kitchen.createStackedProduct(std::move(made), &row);
            for (const ProductPtr& part : made) {
                components.insert(components.end(), part->components().begin(), part->components().end());
                if (part->child()) child = part->child()->clone();
            }
        }
        const auto addFrom = [&](const Product::Components& choices) {
            const auto fits = [&](const ProductComponent& each) { return each.componentUID() == row.component; };
            const auto found = std::find_if(choices.begin(), choices.end(), fits);
            if (found != choices.end()) components.push_back(*found);
            return found != choices.end();
        };
        if (!addFrom(ordered.components())) addFrom(kitchen.getProductComponentsByLevel());  // no matter which: a shake's ice cream
        return kitchen.createProduct(uid, components, std::move(child));
    }
};

TEST_F(CookingTest, EveryOrderOfEveryLevelCanBeCooked) {
    for (const auto* level : content.all<content::LevelsVO>()) {
        ProductFactory kitchen(game, *level);
        std::set<std::string> ordered;
        for (const content::WeightedUid& customer : level->customers)
            for (int guest = 0; guest < 60; ++guest) {
                const auto order = kitchen.createCustomerOrders(customer.uid);
                ordered.insert(order->orderUID());
                for (Product* const product : {order->mainOrder(), order->addOnOrder()}) {
                    if (!product) continue;
                    const ProductPtr cooked = cook(kitchen, product->productUID(), *product);
                    EXPECT_TRUE(cooked->equals(*product))
                        << level->uid << ": " << cooked->productLog() << "\nfor " << product->productLog();
                    EXPECT_GT(product->price(), 0) << product->productUID();
                }
            }
        EXPECT_GE(ordered.size(), level->orders.size()) << level->uid;
    }
}

}  // namespace
}  // namespace kitchen
