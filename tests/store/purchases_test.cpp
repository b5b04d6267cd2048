// What is on offer, and what becomes of money, in the whole game.
#include "content/energy_regeneration_model.h"
#include "services/in_app_purchase_manager_desktop.h"
#include "shell/inative_shell.h"
#include "store/sales.h"
#include "tests/store/store_test.h"

namespace store {
namespace {

using services::InAppPurchaseItem;
using services::MobileBundleIAPItem;

struct PurchasesTest : StoreTest {
    PurchasesTest() { start(); }

    Sales& sales() const { return world().room<Sales>(); }
    services::InAppPurchaseModel& catalogue() const { return *world().nativeShell->iapModel; }
    void buy(const char* product) const { world().nativeShell->getInAppPurchaseManager()->buyProduct(product, "test"); }
};

TEST_F(PurchasesTest, WhatIsPaidForArrivesOnceAndThePlayerIsTold) {
    takeOverServer();
    values().setPlayerScalar("pu_energy_regen", 1);  // the pack brings one of its own
    const char *const received = "s_payment_screen_cash_received", *const failed = "s_payment_screen_purchase_failed";
    const struct {
        int status;  // of the server's first answer
        double gems;
        const char* message;
    } cases[] = {{0, 80, received}, {924, 0, failed}, {914, 80, received}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.status);
        const double before = has("ps_hardCash");
        if (each.status) server->trouble = {.status = each.status, .action = "player.moneyReceipt.verify"};
        for (int taps = 0; taps < 3; ++taps) buy("gems_1");
        const std::string message = world().metaData->getStringValue(each.message);
        for (int i = 0; i < 100 && !shows(message); ++i) platform->step(100);
        EXPECT_TRUE(shows(message));
        platform->step(5000);
        EXPECT_EQ(has("ps_hardCash") - before, each.gems);
    }
    EXPECT_EQ(has("pu_energy_regen"), 1);
}

TEST_F(PurchasesTest, OneThatTheGameDidntSurviveIsCreditedAtTheNextStart) {
    const double before = has("ps_hardCash");
    buy("gems_1");
    startAgain();
    EXPECT_EQ(has("ps_hardCash"), before + 80);
    startAgain();
    EXPECT_EQ(has("ps_hardCash"), before + 80);
}

TEST_F(PurchasesTest, WhatBecameOfItIsToldAtTheNextStartOnce) {
    const auto boostEnds = [this] { return world().energyRegenerationModel->energyRegenBoostTimer; };
    const auto tells = [this](const char* message) {
        const std::string text = world().metaData->getStringValue(message);
        for (int i = 0; i < 50 && !shows(text); ++i) platform->step(100);
        return shows(text);
    };
    buy("gems_3");
    startAgain();
    EXPECT_TRUE(tells("s_payment_screen_cash_received"));
    const std::int64_t end = boostEnds();
    EXPECT_GT(end, 0);
    dynamic_cast<services::InAppPurchaseManagerDesktop&>(*world().nativeShell->getInAppPurchaseManager()).buyProductInvalidId("gems_3");
    startAgain();
    EXPECT_TRUE(tells("s_payment_screen_purchase_failed"));
    EXPECT_NEAR(static_cast<double>(boostEnds()), static_cast<double>(end), 2000);
    startAgain();
    EXPECT_FALSE(tells("s_payment_screen_purchase_failed"));
}

TEST_F(PurchasesTest, APackHoldsWhatItsButtonHasPromised) {
    const double before = has("ps_hardCash");
    buy("gems_2");
    platform->step(3000);
    EXPECT_EQ(has("ps_hardCash"), before + pack("iap_gems_2").currencyAmount);
    world().nativeShell->getInAppPurchaseManager()->buyProduct("gems_2", "test", true);
    startAgain();
    EXPECT_EQ(has("ps_hardCash"), before + pack("iap_gems_2").currencyAmount + pack("iap_gems_2").saleCurrencyAmount)
        << "the sale is over by now";
}

TEST_F(PurchasesTest, ABundleIsSoldOnceAlsoWhenTheGameDidntSurviveIt) {
    const double wands = has("pu_magic_wand");
    buy("bundle_snack");
    startAgain();
    EXPECT_EQ(has("pu_magic_wand"), wands + 2);
    EXPECT_EQ(values().getPlayerString("bundles_purchased_mobile"), "bundle_snack");
}

TEST_F(PurchasesTest, ABundleBringsWhatItPromisedAlsoWhenItIsOverByNow) {
    const double coins = has("ps_softCash"), wands = has("pu_magic_wand");
    read(R"("MobileBundles": [{"uid": "bundle_snack", "reward": ["100*ps_hardCash", "4000*ps_softCash", "2*pu_magic_wand"],
                               "start_date_time": "2020/01/01", "end_date_time": "2020/01/02"}])");
    buy("bundle_snack");
    platform->step(3000);
    EXPECT_EQ(has("ps_softCash"), coins + 4000);
    EXPECT_EQ(has("pu_magic_wand"), wands + 2);
}

// The stepped time begins with 2030.
TEST_F(PurchasesTest, TheSaleRunsInItsStoresAndRemembersWhoBoughtInIt) {
    world().viewMaster->game.highestLevel = [] { return 3; };
    const auto saleIs = [this](const char* window, const char* stores = "i-a-z") {
        read(R"("Constants": [{"uid": "c_mobile_sale_start_end_time", "value": ")" + std::string(window) +
             R"("}, {"uid": "c_mobile_sale_enabled_for_device", "value": ")" + stores + R"("}])");
    };
    const struct {
        const char *window, *stores;
        bool runs;
    } cases[] = {{"2029/12/31-2030/01/04", "i-a-z", true},         {"2029/12/31-2030/01/04", "A", true},
                 {"2029/12/31-2030/01/04", "i-z", false},          {"2029/12/30-2029/12/31", "a", false},
                 {"2029/12/31-2030/01/04-2030/01/05", "a", false}, {"2029/11/30-2029/12/03 every 32 days", "a", true}};
    for (const auto& each : cases) {
        saleIs(each.window, each.stores);
        EXPECT_EQ(sales().hasCurrencySale(), each.runs) << each.window << " " << each.stores;
    }
    EXPECT_FALSE(sales().hasPurchasedMobileSaleItem());
    buy("gems_1");
    platform->step(3000);
    EXPECT_FALSE(sales().hasPurchasedMobileSaleItem()) << "this one wasn't on sale";
    buy("gems_2");
    platform->step(3000);
    EXPECT_TRUE(sales().hasPurchasedMobileSaleItem());
    saleIs("2029/12/31-2030/01/09");
    EXPECT_FALSE(sales().hasPurchasedMobileSaleItem()) << "another sale";
    world().viewMaster->game.highestLevel = [] { return 2; };
    EXPECT_FALSE(sales().hasCurrencySale());
}

TEST_F(PurchasesTest, BundlesGoByTheMoneyThatSomebodyHasSpent) {
    const struct {
        const char* qualifier;
        double spent;
        bool current;
    } cases[] = {
        {R"(["nonpayer"])", 0, true},
        {R"(["nonpayer"])", 5, false},
        {R"(["spend=10|50"])", 10, false},
        {R"(["spend=10|50"])", 10.01, true},
        {R"(["spend=10|50"])", 50, true},
        {R"(["spend=10|50"])", 50.01, false},
        {R"(["low=0|10", "high=10"])", 25, true},
        {R"(["low=0|20", "nonpayer"])", 0, true},
        {R"(["low=1|2|3"])", 2, false},
        {R"([])", 7, true},
    };
    for (const auto& each : cases) {
        read(R"("InAppPurchase": [{"uid": "iap_test", "reward": ["1*bundle_test"]}], "MobileBundles": [{"uid": "bundle_test",
                 "start_date_time": "\"2029/12/31\"", "end_date_time": "2030/01/04", "qualifier": )" +
             std::string(each.qualifier) + "}]");
        EXPECT_EQ(MobileBundleIAPItem(world(), *catalogue().getItem("iap_test")->rowData).isCurrentBundle(each.spent), each.current)
            << each.qualifier << " " << each.spent;
    }
    // The first one that fits, for those who are far enough and haven't bought it.
    read(R"("InAppPurchase": [{"uid": "iap_late", "reward": ["1*bundle_test"], "sort_order": "2", "tags": ["bundle", "gp", "mock", "dev"]},
                              {"uid": "iap_early", "reward": ["1*bundle_test"], "sort_order": "1", "tags": ["bundle", "gp", "mock", "dev"]}])");
    EXPECT_EQ(sales().getCurrentMobileBundle()->rowData->uid, "iap_early");
    world().viewMaster->game.highestLevel = [] { return 10; };
    EXPECT_FALSE(sales().isMobileBundleAvailable());
    world().viewMaster->game.highestLevel = [] { return 11; };
    EXPECT_TRUE(sales().isMobileBundleAvailable());
    values().setPlayerString("bundles_purchased_mobile", "other,bundle_test");
    EXPECT_FALSE(sales().isMobileBundleAvailable());
}

TEST_F(PurchasesTest, TheDealIsForThoseWhoHaveNeverPaid) {
    const auto session = [this](int id) {
        world().sessionId = id;
        bus().dispatchKeyEvent("meta.data.ready");
        return sales().hasMobileNewPayerDeal();
    };
    world().viewMaster->game.highestLevel = [] { return 20; };
    EXPECT_TRUE(session(8));
    EXPECT_FALSE(session(9));
    EXPECT_TRUE(session(0));
    world().nativeShell->getInAppPurchaseManager();
    ASSERT_TRUE(sales().getNewPayerDealMobileBundleItem());
    EXPECT_EQ(sales().getNewPayerDealMobileBundleItem()->rowData->uid, "npd_mock_dev");
    buy("deal_tasting");
    platform->step(3000);
    EXPECT_FALSE(sales().hasMobileNewPayerDeal());
}

}  // namespace
}  // namespace store
