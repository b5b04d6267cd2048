#include "base/text.h"
#include "tests/kitchen/kitchen_models_fixture.h"

namespace kitchen {
namespace {

using testing::ElementsAre;

struct SnackBar : KitchenModelsTest {
    SnackBar() {
        read(R"({
            "Component": [{"uid": "c_bun"}, {"uid": "c_drink"}, {"uid": "c_scoop"}],
            "Ingredient": [{"uid": "i_bun", "component": "c_bun"}, {"uid": "i_rye", "component": "c_bun"},
                           {"uid": "i_cola", "component": "c_drink"}, {"uid": "i_vanilla", "component": "c_scoop"}],
            "Product": [{"uid": "p_roll", "default_wait": "30", "reward": ["40*ps_softCash"]},
                        {"uid": "p_any_roll", "reward": ["40*ps_softCash"], "tags": ["@ignoreComp"]},
                        {"uid": "p_cola", "reward": ["10*ps_softCash"]}, {"uid": "p_MYSTERY_DISH"},
                        {"uid": "p_scoop"}, {"uid": "p_sundae"}, {"uid": "p_float", "destroyed_components": ["c_scoop"]}]
        })");
    }
};

struct CustomerOrderTest : SnackBar {
    OrderBonuses bonuses;
    CustomerOrder meal{bonuses, dish("p_roll", {"i_bun"}), dish("p_cola", {"i_cola"})};
};

TEST_F(CustomerOrderTest, TheChefBringsTheDishesOneByOne) {
    EXPECT_EQ(meal.handleOrder(*dish("p_roll", {"i_rye"})), nullptr);
    const Product* const cola = meal.handleOrder(*dish("p_cola", {"i_cola"}));
    EXPECT_EQ(cola, meal.addOnOrder());
    EXPECT_EQ(meal.handleOrder(*dish("p_cola", {"i_cola"})), nullptr);  // nobody wants two
    EXPECT_FALSE(meal.allOrdersCompleted());

    // The delivered one takes its place, so that the server hears who cooked it.
    const auto replaced = meal.swapOrder(cola, dish("p_cola", {"i_cola"}), true);
    EXPECT_EQ(replaced.get(), cola);
    EXPECT_TRUE(meal.addOnOrderDone());
    EXPECT_EQ(meal.swapOrder(cola, dish("p_cola", {"i_cola"})), nullptr);

    EXPECT_EQ(meal.handleOrder(*dish("p_roll", {"i_bun"})), meal.mainOrder());
    EXPECT_TRUE(meal.allOrdersCompleted());
    EXPECT_EQ(meal.serialize()["orderForced"], base::Value());
}

TEST_F(CustomerOrderTest, AChangedOrderKeepsItsNameAndIsForced) {
    EXPECT_EQ(meal.changeMainOrder(dish("p_any_roll", {"i_bun"}), false)->productUID(), "p_roll");
    EXPECT_EQ(meal.orderUID(), "p_roll+p_cola");
    EXPECT_FALSE(meal.orderForced());
    EXPECT_EQ(meal.handleOrder(*dish("p_any_roll", {"i_rye"})), meal.mainOrder());  // any kind will do
    EXPECT_EQ(meal.serialize()["orderForced"], base::Value("true"));
    meal.changeAddOnOrder(nullptr);
    EXPECT_TRUE(meal.allOrdersCompleted());
}

TEST_F(CustomerOrderTest, AMysteryOrderStaysOneWhenItIsServed) {
    CustomerOrder order(bonuses, dish("p_MYSTERY_DISH", {}));
    auto roll = dish("p_roll", {"i_rye"});
    const Product* const wanted = order.handleOrder(*roll);
    ASSERT_EQ(wanted, order.mainOrder());
    order.swapOrder(wanted, std::move(roll), true);
    EXPECT_TRUE(order.isMysteryOrder());
    order.changeMainOrder(dish("p_roll", {"i_bun"}));
    EXPECT_FALSE(order.isMysteryOrder());
}

TEST_F(CustomerOrderTest, AScoopIsNeededWhereItIsStirredInAndASundaeIsNot) {
    const CustomerOrder order(bonuses, dish("p_float", {"i_cola"}));
    EXPECT_TRUE(order.needs(*dish("p_scoop", {"i_vanilla"})));
    EXPECT_FALSE(order.needs(*dish("p_roll", {"i_bun"})));
    EXPECT_FALSE(order.needs(*dish("p_sundae", {"i_vanilla"}, dish("p_scoop", {"i_vanilla"}))));
}

TEST_F(CustomerOrderTest, TipsFollowTheHeartsThatAreLeft) {
    const struct {
        const char* tip;
        double hearts;
        int percent;
    } cases[] = {{"10-20", 0, 10}, {"10-20", 0.5, 15}, {"10-20", 2 / 3.0, 16}, {"10-20", 7, 20}, {"20-10", 1, 20},
                 {"15", 0.1, 15},  {"", 1, 0},         {"-5", 1, 0},           {"5-x", 1, 0}};
    for (const auto& [tip, hearts, percent] : cases) {
        meal.generateTip(tip, hearts);
        EXPECT_EQ(meal.tipPercent(), percent) << tip;
    }
}

TEST_F(CustomerOrderTest, WhatAnOrderBringsIsWrittenDownItemByItem) {
    bonuses.getMachineCoinBonus = [](const Product& product) { return product.productUID() == "p_cola" ? 3 : 0; };
    bonuses.getChainBonus = [](const CustomerOrder&) { return 4; };
    bonuses.getFrustrationMultiplier = [] { return 0.25; };
    meal.generateTip("15", 1);
    EXPECT_EQ(meal.totalOrderPrice(), 53);
    EXPECT_EQ(meal.totalOrderPrice(false), 50);
    EXPECT_THAT(meal.getProductRewards(),
                ElementsAre("40*ps_softCash", "10*ps_softCash", "3*ps_softCash", "7*ps_softCash", "4*ps_softCash", "12*ps_softCash"));

    const base::Value sent = meal.serialize();
    EXPECT_EQ(sent["percent"], base::Value("15"));
    EXPECT_EQ(sent["reward"].text(), base::join(meal.getProductRewards(), ","));
    EXPECT_EQ(base::base64Decode(sent["mainOrder"].text()), R"({"productUID":"p_roll","components":["i_bun"],"machineUIDs":[null]})");
    EXPECT_EQ(CustomerOrder(bonuses, dish("p_cola", {})).serialize()["addOnOrder"], base::Value(""));
}

}  // namespace
}  // namespace kitchen
