// Purchases on a phone: its store, the game, and the game server.
#include "outside/billing.h"

#include "commands/player_values.h"
#include "commands/server_clock.h"
#include "content/energy_regeneration_model.h"
#include "content/meta_data.h"
#include "content/rows/store_rows.h"
#include "debug/level_jump.h"
#include "kitchen/kitchen_controller.h"
#include "localserver/packaged_content.h"
#include "localserver/server.h"
#include "screens/popup_system_feedback.h"
#include "services/in_app_purchase_manager_google_play.h"
#include "shell/inative_shell.h"
#include "store/popup_new_payer_deal.h"
#include "tests/outside/phone_test.h"
#include "tests/store/store_test.h"

namespace outside {
namespace {

struct BillingTest : PhoneTest {
    BillingTest() {
        startOn("android");
        platform->step(2000);
    }
    services::IInAppPurchaseManager& store() const { return *world().nativeShell->getInAppPurchaseManager(); }
    double gems() const { return values().getPlayerScalar("ps_hardCash"); }
    const content::InAppPurchaseVO& row(const char* uid) const { return world().metaData->get<content::InAppPurchaseVO>(uid); }
    double pack() const { return row("iap_gems_1").currencyAmount; }
    std::size_t openPurchases() const { return surroundings->world.kept().get("purchases").size(); }
    void buy(const char* answer, int wait = 5000) const {
        store().buyProduct("gems_1", "test");
        platform->step(200);
        ASSERT_TRUE(platform->dialogs->press(answer));
        platform->step(wait);
    }
    // The game server suffers, until the next start.
    void trouble(const localserver::Trouble& trouble) {
        server = std::make_unique<localserver::Server>(*platform->files->path(platform::Folder::storage, "server.db"),
                                                       localserver::packagedContent(*platform->files));
        platform->http->bind("http://game.invalid/batch", [this](const platform::HttpRequest& request) {
            return server->answer(request, platform->time->sinceEpoch());
        });
        server->trouble = trouble;
    }

    std::unique_ptr<localserver::Server> server;
};

// A store with a fault: one call throws, or one report is plain text.
struct FaultyStore : platform::Extension {
    FaultyStore(std::shared_ptr<Billing> store, const std::string& fault) : store_(std::move(store)), fault_(fault) {
        store_->status.add(
            [this](const std::string& code, const std::string& level) { status.call(code, code == fault_ ? "That is it." : level); });
    }
    base::Value call(std::string_view function, const base::Value::List& arguments) override {
        if (function == fault_) throw std::runtime_error("The store has crashed.");
        return store_->call(function, arguments);
    }

private:
    const std::shared_ptr<Billing> store_;
    const std::string& fault_;
};

TEST_F(BillingTest, AStoreWithAFaultKeepsNoMoneyAndSellsAtOnceWhenItIsGone) {
    std::string fault = "init";
    program.reset();
    platform->extensions.add(services::InAppPurchaseManagerGooglePlay::extension,
                             [&](auto) { return std::make_shared<FaultyStore>(std::make_shared<Billing>(surroundings->world), fault); });
    start();
    platform->step(2000);
    program->context.refreshApp();
    ASSERT_TRUE(wait("game_refresh_complete"));
    fault = "";
    store().whenProductsAreKnown({});
    platform->step(2000);
    EXPECT_TRUE(store().getProducts());

    const char *const received = "s_payment_screen_cash_received", *const failed = "s_payment_screen_purchase_failed";
    const struct {
        const char *fault, *answer, *message;
        bool isPaid;
    } cases[] = {
        {"buy", nullptr, failed, false}, {"purchaseFailed", "Not now", failed, false}, {"purchaseSucceeded", "Buy", received, true}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.fault);
        const double before = gems();
        fault = each.fault;
        store().buyProduct("gems_1", "test");
        platform->step(200);
        if (each.answer) {
            ASSERT_TRUE(platform->dialogs->press(each.answer));
        }
        const std::string message = world().metaData->getStringValue(each.message);
        const auto shows = [&] { return store::StoreTest::holds(*platform->stage, message); };
        for (int i = 0; i < 50 && !shows(); ++i) platform->step(100);
        EXPECT_TRUE(shows());
        EXPECT_EQ(gems(), before + (each.isPaid ? pack() : 0));
        fault = "";
        buy("Buy", 10000);  // and each message has had its time
        EXPECT_EQ(gems(), before + (each.isPaid ? 2 : 1) * pack());
        EXPECT_EQ(openPurchases(), 0u);
    }
}

TEST_F(BillingTest, WithoutAGameServerNobodyPays) {
    program->context.useRealServer = false;
    store().buyProduct("gems_1", "test");
    platform->step(2000);
    EXPECT_FALSE(platform->dialogs->current());
    EXPECT_TRUE(store::StoreTest::holds(*platform->stage, world().metaData->getStringValue("s_payment_screen_purchase_denied")));
}

TEST_F(BillingTest, SellsAllThatTheContentOffersThere) {
    for (const auto* const row : world().metaData->all<content::InAppPurchaseVO>())
        if (row->hasTag("gp")) {
            EXPECT_EQ(store().getPriceFormatted(row->productId), "$" + row->premiumPrice) << row->productId;
        }
    EXPECT_EQ(store().getPrice("cars"), "0.00");
}

TEST_F(BillingTest, ADealStandsAfterANo) {
    auto& deal = store::PopupNewPayerDeal::getInstance(world());
    store::PopupNewPayerDeal::show(world(), {}, true);
    platform->step(3000);
    const auto button = [this] { return debug::findVisible(*platform->stage, "popup_new_payer_deal/btn_purchase") != nullptr; };
    for (int noes = 0; noes < 2; ++noes) {
        ASSERT_TRUE(button());
        deal.selectItem("btn_purchase");
        platform->step(200);
        EXPECT_FALSE(button()) << "one purchase at a time";
        ASSERT_TRUE(platform->dialogs->press("Not now"));
        platform->step(5000);
    }
}

TEST_F(BillingTest, APurchaseIsFinishedWhenTheServerHasJudgedIt) {
    const double before = gems();
    buy("Not now");
    EXPECT_EQ(gems(), before);
    store().buyProduct("gems_1", "test");  // a tap too many
    buy("Buy");
    EXPECT_EQ(gems(), before + pack());
    EXPECT_FALSE(platform->dialogs->current());
    trouble({.status = localserver::refusedStatus, .action = "player.moneyReceipt.verify"});
    buy("Buy");
    EXPECT_EQ(gems(), before + pack());
    EXPECT_EQ(openPurchases(), 0u);
    const std::string refused = world().metaData->getStringValue("s_payment_screen_purchase_refused");
    EXPECT_TRUE(store::StoreTest::holds(*platform->stage, base::replaceFirst(refused, "{*address*}", "your store")));
}

TEST_F(BillingTest, WhoeverCooksHearsOfARefusedPurchaseOnTheMapAndATapClosesIt) {
    debug::jumpToLevel(world(), "land001_lvl0003");
    platform->step(9000);
    ASSERT_TRUE(world().kitchenController->playing());
    trouble({.status = localserver::refusedStatus, .action = "player.moneyReceipt.verify"});
    buy("Buy");
    const auto& message = screens::PopupSystemFeedback::getInstance(world());
    EXPECT_FALSE(message.isOpen()) << "the guests don't wait";
    world().kitchenController->quitToMap();
    platform->step(5000);
    ASSERT_TRUE(message.isVisible());
    platform->stage->pointerPressed({300, 300});
    platform->stage->pointerReleased({300, 300});
    platform->step(1000);
    EXPECT_FALSE(message.isOpen());
}

TEST_F(BillingTest, WhoeverHasPausedTheKitchenHearsOfARefusedPurchaseAtOnce) {
    debug::jumpToLevel(world(), "land001_lvl0003");
    platform->step(9000);
    trouble({.status = localserver::refusedStatus, .action = "player.moneyReceipt.verify"});
    world().kitchenController->pauseGame();
    platform->step(1000);
    ASSERT_TRUE(world().kitchenController->gamePaused());
    buy("Buy");
    EXPECT_TRUE(screens::PopupSystemFeedback::getInstance(world()).isVisible());
}

// The server takes its time. Whoever wants more until then is asked by the store again: nobody pays twice by a second tap.
TEST_F(BillingTest, APurchaseWithoutAVerdictKeepsNobodyFromTheNextOne) {
    const double before = gems();
    trouble({.kind = localserver::Trouble::Kind::silent, .requests = 1});
    buy("Buy", 100);
    bool mayTryAgain = false;
    store().buyProduct("gems_1", "test", false, [&] { mayTryAgain = true; });
    platform->step(200);
    ASSERT_TRUE(platform->dialogs->current());
    EXPECT_EQ(gems(), before);
    EXPECT_EQ(openPurchases(), 1u) << "he hasn't agreed";
    platform->step(50000);
    EXPECT_EQ(gems(), before + pack());
    EXPECT_FALSE(mayTryAgain) << "the store still asks about the second one";
    ASSERT_TRUE(platform->dialogs->press("Not now"));
    platform->step(1000);
    EXPECT_TRUE(mayTryAgain);
    EXPECT_EQ(gems(), before + pack());
    EXPECT_EQ(openPurchases(), 0u);
}

TEST_F(BillingTest, WhatTheGameDidntSurviveIsCreditedAtTheNextStartOnce) {
    const localserver::Trouble troubles[] = {{},
                                             {.kind = localserver::Trouble::Kind::silent, .requests = 100},
                                             {.kind = localserver::Trouble::Kind::dieAfterCommit, .requests = 100},
                                             {.status = localserver::mismatchStatus, .action = "player.moneyReceipt.verify"}};
    for (const auto& each : troubles) {
        SCOPED_TRACE(&each - troubles);
        const double before = gems();
        trouble(each);
        buy("Buy", &each == troubles ? 20 : 3000);
        EXPECT_EQ(openPurchases(), 1u);
        for (int i = 0; i < 2; ++i) {
            startAgain();
            platform->step(8000);
            EXPECT_EQ(gems(), before + pack());
            EXPECT_EQ(openPurchases(), 0u);
        }
    }
}

TEST_F(BillingTest, ANewSessionInPlaceNeitherLosesAPurchaseNorBringsItTwice) {
    for (const int wait : {0, 100, 500}) {
        SCOPED_TRACE(wait);
        const double before = gems();
        buy("Buy", wait);
        program->context.refreshApp();
        ASSERT_TRUE(this->wait("game_refresh_complete"));
        platform->step(8000);
        EXPECT_EQ(gems(), before + pack());
        EXPECT_EQ(openPurchases(), 0u);
        content::EnergyRegenerationModel& energy = *world().energyRegenerationModel;
        constexpr std::int64_t minute = 60000;
        EXPECT_EQ((energy.energyRegenBoostTimer - world().serverClock->curServerTimeMS() + minute) / minute, 60)
            << "it comes with the gems";
        energy.resetEnergyRegenFlags();
    }
}

TEST_F(BillingTest, AnOrderKeepsThePromiseOfItsSale) {
    const double before = gems();
    trouble({.status = localserver::mismatchStatus, .action = "player.moneyReceipt.verify", .requests = 100});
    for (const bool sale : {true, false}) {  // it is over, and he changes his mind
        store().buyProduct("gems_2", "test", sale);
        platform->step(200);
        ASSERT_TRUE(platform->dialogs->press(sale ? "Buy" : "Not now"));
        platform->step(61000);
    }
    startAgain();
    platform->step(8000);
    EXPECT_EQ(gems(), before + row("iap_gems_2").saleCurrencyAmount);
    EXPECT_EQ(openPurchases(), 0u);
}

TEST_F(BillingTest, TellsOfEachPurchaseThatComesLater) {
    surroundings->world.answer("buy", never());
    for (const char* const product : {"gems_1", "coins_1"}) {
        store().buyProduct(product, "test");
        platform->step(200);
        ASSERT_TRUE(platform->dialogs->press("Buy"));
        platform->step(61000);  // he tries something else
    }
    startAgain();
    for (const char* const message : {"s_payment_screen_cash_received", "s_payment_screen_coins_received"}) {
        const std::string text = world().metaData->getStringValue(message);
        const auto shows = [&] { return store::StoreTest::holds(*platform->stage, text); };
        for (int i = 0; i < 100 && !shows(); ++i) platform->step(100);
        EXPECT_TRUE(shows()) << message;
    }
}

}  // namespace
}  // namespace outside
