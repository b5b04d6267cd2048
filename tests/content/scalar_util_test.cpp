#include "content/scalar_util.h"

#include <cmath>

#include "commands/player_values.h"
#include "frame/key_dispatcher.h"
#include "tests/content/content_fixture.h"

namespace content {
namespace {

struct ScalarUtilTest : ContentTest {
    frame::KeyDispatcher dispatcher;
    commands::PlayerValues values{dispatcher};
    ScalarUtil scalars{metaData, values};
};

TEST_F(ScalarUtilTest, RequirementsCompareThePlayersValueWithTheirAmount) {
    const struct {
        double value;
        const char* requirement;
        bool holds;
    } cases[] = {
        {4, "5<ps_x", true},  {5, "5<ps_x", false},   {5, "5<=ps_x", true},    {6, "5<=ps_x", false},    {6, "5>ps_x", true},
        {5, "5>ps_x", false}, {5.9, "5>=ps_x", true}, {4.9, "5>=ps_x", false}, {5, "5!=ps_x", false},    {4, "5!=ps_x", true},
        {5, "5=ps_x", true},  {2.9, "2*ps_x", true},  {1.99, "2*ps_x", false}, {0.7, "0.5*ps_x", false}, {0, "ps_x", true},
        {-1, "ps_x", false},  {3e9, "5*ps_x", true},  {0, "", true},           {9, "many*ps_x", false},
    };
    for (const auto& each : cases) {
        scalars.setScalar("ps_x", each.value);
        EXPECT_EQ(scalars.hasScalar(each.requirement), each.holds) << each.value << " " << each.requirement;
    }
    EXPECT_TRUE(scalars.hasScalars({}));
    EXPECT_FALSE(scalars.hasScalars({"ps_y", "1*ps_y"}));
    EXPECT_THROW(scalars.hasScalar("1*2*ps_x"), std::invalid_argument);
}

TEST_F(ScalarUtilTest, SpendingTakesAllOrNothing) {
    scalars.setScalar("ps_softCash", 20);
    scalars.setScalar("ps_hardCash", 3);
    EXPECT_FALSE(scalars.spendScalars({"10*ps_softCash", "5*ps_hardCash"}));
    EXPECT_FALSE(scalars.spendScalars({"15*ps_softCash", "15*ps_softCash"})) << "two costs of one currency count together";
    EXPECT_FALSE(scalars.spendScalars({"10*ps_softCash", "few*ps_hardCash"}));
    EXPECT_EQ(scalars.getScalar("ps_softCash"), 20);
    EXPECT_TRUE(scalars.spendScalars({"15*ps_softCash", "3*ps_hardCash", "5*ps_softCash"}));
    EXPECT_EQ(scalars.getScalar("ps_softCash"), 0);
    EXPECT_EQ(scalars.getScalar("ps_hardCash"), 0);
    EXPECT_EQ(scalars.getScalarsCostDifference({"10*ps_softCash", "ps_hardCash"}), (std::vector<std::string>{"10*ps_softCash"}));
}

TEST_F(ScalarUtilTest, APriceThatCantBeReadIsNeverFree) {
    scalars.setScalar("ps_hardCash", 20);
    for (const char* price : {"5 ps_hardCash", "5ps_hardCash", "few*ps_hardCash"}) {
        EXPECT_FALSE(scalars.hasScalar(price)) << price;
        EXPECT_FALSE(scalars.spendScalar(price)) << price;
        EXPECT_EQ(scalars.getScalarCostDifference(price), price);
        scalars.purchaseScalar("1*pu_magic_wand", price);
        EXPECT_EQ(scalars.getScalar("pu_magic_wand"), 0) << price;
    }
}

TEST_F(ScalarUtilTest, AnUnreadableRewardLeavesTheBalance) {
    scalars.setScalar("ps_softCash", 20);
    scalars.rewardScalars({"lots*ps_softCash", "5*ps_softCash"});
    EXPECT_EQ(scalars.getScalar("ps_softCash"), 25);
}

TEST_F(ScalarUtilTest, TotalsLookIntoRewardGroups) {
    read(
        R"({"RewardGroup": [{"uid": "rg_a", "reward": ["4*ps_softCash", "rg_b"]}, {"uid": "rg_b", "reward": ["rg_b", "1*ps_softCash"]}]})");
    EXPECT_EQ(scalars.getScalarTotals({"10*ps_softCash", "5*ps_softCash", "3*ps_hardCash"}, "ps_softCash"), 15);
    EXPECT_EQ(scalars.getScalarTotals({"ps_softCash", "7*ps_softCash|2*ps_hardCash"}, "ps_softCash"), 7) << "a choice of two prices";
    EXPECT_EQ(scalars.getScalarTotals({"2*rg_a", "1*ps_softCash"}, "ps_softCash"), 1) << "only a group's own name counts";
    EXPECT_GE(scalars.getScalarTotals({"rg_a"}, "ps_softCash"), 5) << "a group that contains itself must come to an end";
}

TEST_F(ScalarUtilTest, APurchaseNeverLeavesADebt) {
    std::string told;
    scalars.tellPurchase = [&](const Scalar& item, const Scalar& cost, bool) {
        told = ScalarUtil::buildScalarString(item.amount, item.uid) + " for " + ScalarUtil::buildScalarString(cost.amount, cost.uid);
    };
    scalars.setScalar("ps_hardCash", 5);
    scalars.purchaseScalar("10*ps_supplies", "7*ps_hardCash");
    EXPECT_EQ(scalars.getScalar("ps_hardCash"), 0);
    EXPECT_EQ(scalars.getScalar("ps_supplies"), 10);
    EXPECT_EQ(told, "10*ps_supplies for 7*ps_hardCash");
}

}  // namespace
}  // namespace content
