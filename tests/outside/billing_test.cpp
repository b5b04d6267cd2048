// Purchases on a phone: its store, the game, and the game server.
#include "commands/player_values.h"
#include "content/meta_data.h"
#include "content/rows/store_rows.h"
#include "localserver/packaged_content.h"
#include "localserver/server.h"
#include "services/iin_app_purchase_manager.h"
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
    EXPECT_EQ(gems(), before + 80);
    EXPECT_FALSE(platform->dialogs->current());
    trouble({.status = localserver::refusedStatus, .action = "player.moneyReceipt.verify"});
    buy("Buy");
    EXPECT_EQ(gems(), before + 80);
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
            EXPECT_EQ(gems(), before + 80);
            EXPECT_EQ(openPurchases(), 0u);
        }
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
    EXPECT_EQ(gems(), before + 300);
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
