// Purchases in the page around the game: its dialog, the game, and the game server.
#include "base/encoding.h"
#include "base/time_window.h"
#include "commands/player_values.h"
#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/rows/store_rows.h"
#include "debug/level_jump.h"
#include "localserver/packaged_content.h"
#include "localserver/server.h"
#include "map/locations.h"
#include "screens/popup.h"
#include "social/klv_services.h"
#include "store/popup_currency_sale.h"
#include "store/popup_new_payer_deal.h"
#include "store/sales.h"
#include "tests/outside/phone_test.h"

namespace outside {
namespace {

struct PaymentsTest : PhoneTest {
    PaymentsTest() {
        startOn("web");
        arrive();
    }
    void arrive() {
        world().viewMaster->game.highestLevel = [] { return 20; };
        platform->step(5000);
    }
    void waitForNextDeal() {
        static_cast<base::SteppedTime&>(*platform->time).sleep(std::int64_t{14} * 24 * 3600 * 1000);
        startAgain();
        arrive();
    }
    store::Sales& sales() const { return world().room<store::Sales>(); }
    std::vector<double> purse() const {
        std::vector<double> amounts;
        for (const char* const value : {"ps_hardCash", "ps_softCash", "ps_supplies"}) amounts.push_back(values().getPlayerScalar(value));
        return amounts;
    }
    void buyDeal(const char* answer, int wait = 12000) const {
        store::PopupNewPayerDeal::show(world());
        platform->step(2000);
        store::PopupNewPayerDeal::getInstance(world()).selectItem("btn_purchase");
        platform->step(1000);
        ASSERT_TRUE(platform->dialogs->press(answer));
        platform->step(wait);
    }
};

TEST_F(PaymentsTest, GameAndPageNameTheSamePrice) {
    for (const auto& [language, price] : {std::pair{"fr-FR", "2,99\u00a0€"}, {"es-MX", "USD\u00a02.99"}}) {
        platform->device.speak(language);
        waitForNextDeal();
        store::PopupNewPayerDeal::show(world());
        platform->step(2000);
        EXPECT_EQ(clips::FindChild::byName<stage::TextField>("txt_amount", world().popupLayer.get())->text(), price);
        store::PopupNewPayerDeal::getInstance(world()).selectItem("btn_purchase");
        platform->step(1000);
        ASSERT_TRUE(platform->dialogs->current());
        EXPECT_TRUE(platform->dialogs->current()->text.starts_with(price)) << platform->dialogs->current()->text;
    }
}

TEST_F(PaymentsTest, WhatWasPaidComesOnce) {
    const std::vector<double> before = purse();
    buyDeal("Not now");
    EXPECT_EQ(purse(), before);
    platform->page->callGame("gamedatachange", {});  // a friend has answered
    platform->step(1000);
    ASSERT_TRUE(sales().hasNewPlayerDeal());
    buyDeal("Buy");
    const std::vector<double> after = {before[0] + 100, before[1] + 5000, before[2] + 30};
    EXPECT_EQ(purse(), after);
    for (int starts = 0; starts < 2; ++starts) {
        EXPECT_FALSE(sales().hasNewPlayerDeal()) << "he has paid once";
        startAgain();
        arrive();
        EXPECT_EQ(purse(), after);
    }
}

TEST_F(PaymentsTest, WhoReloadsThePageWhileHePaysHasItAllTheSame) {
    for (const int wait : {20, 300, 1000, 3500}) {
        SCOPED_TRACE(wait);
        waitForNextDeal();
        values().setPlayerString("mostRecentMonetizationDate", "", true);
        const std::vector<double> before = purse();
        buyDeal("Buy", wait);
        for (int starts = 0; starts < 2; ++starts) {
            startAgain();
            arrive();
            EXPECT_EQ(purse(), (std::vector<double>{before[0] + 100, before[1] + 5000, before[2] + 30}));
        }
    }
}

TEST_F(PaymentsTest, ADealGreetsOnceADayAndItsButtonStaysOnItsDays) {
    for (const auto& [days, isOn, greets] : {std::tuple{0, true, true}, {0, true, false}, {1, true, true}, {5, false, false}}) {
        static_cast<base::SteppedTime&>(*platform->time).sleep(std::int64_t{days} * 24 * 3600 * 1000);
        startAgain();
        arrive();
        EXPECT_EQ(sales().hasNewPlayerDeal(), isOn) << days;
        for (const int won : {0, 1}) values().setPlayerScalar("tut_level_won", won);
        int deals = 0;
        for (int popups = 0; popups < 4; ++popups, platform->step(3000)) {
            deals += store::PopupNewPayerDeal::getInstance(world()).isOpen();
            world().viewMaster->closePopup({}, false);
        }
        EXPECT_EQ(deals, greets ? 1 : 0) << days;
    }
}

TEST_F(PaymentsTest, WhoPaysOnceTheGameHasBegunAnewSeesItAtOnce) {
    const std::vector<double> before = purse();
    store::PopupNewPayerDeal::show(world());
    platform->step(2000);
    store::PopupNewPayerDeal::getInstance(world()).selectItem("btn_purchase");
    platform->step(1000);
    program.reset();
    start();
    arrive();
    ASSERT_TRUE(platform->dialogs->press("Buy"));
    platform->step(12000);
    EXPECT_EQ(purse(), (std::vector<double>{before[0] + 100, before[1] + 5000, before[2] + 30}));
}

TEST_F(PaymentsTest, OnlyTheServerGivesWhatWasPaid) {
    const std::vector<double> before = purse();
    store::PopupNewPayerDeal::show(world());
    platform->step(2000);
    store::PopupNewPayerDeal::getInstance(world()).selectItem("btn_purchase");
    platform->page->callGame("openPaymentDialogCallback", {base::Value::record({{"payment_id", "made up"}})});
    platform->step(12000);
    EXPECT_EQ(purse(), before);
}

TEST_F(PaymentsTest, AServerThatSellsNothingCostsNothing) {
    const std::vector<double> before = purse();
    localserver::Server server(*platform->files->path(platform::Folder::storage, "server.db"),
                               localserver::packagedContent(*platform->files));
    server.playsWorld = false;
    platform->http->bind("http://game.invalid/batch",
                         [&](const platform::HttpRequest& request) { return server.answer(request, platform->time->sinceEpoch()); });
    buyDeal("Buy");
    EXPECT_TRUE(platform->dialogs->press("Close")) << "the player is told";
    EXPECT_EQ(purse(), before);
    EXPECT_TRUE(sales().hasNewPlayerDeal());
    program.reset();
}

TEST_F(PaymentsTest, ThePageHasAShelfOfItsOwn) {
    const std::vector<double> before = purse();
    world().nativeShell->showInAppProducts("SOFT");
    platform->step(500);
    ASSERT_TRUE(press("iap_coins_1"));
    ASSERT_TRUE(platform->dialogs->press("Buy"));
    platform->step(12000);
    EXPECT_EQ(purse(),
              (std::vector<double>{before[0], before[1] + world().metaData->get<content::InAppPurchaseVO>("iap_coins_1").currencyAmount,
                                   before[2]}));
    EXPECT_TRUE(platform->dialogs->press("Close")) << "thanks";
    EXPECT_FALSE(press("Close")) << "the shelf has gone, and shows what has come";
    EXPECT_FALSE(sales().hasNewPlayerDeal()) << "he has paid";
}

TEST_F(PaymentsTest, TheShelfTakesPartInTheSaleWithGemsOnly) {
    const struct {
        const char *currency, *pack;
        bool opened, tapped, paid;  // while the sale runs
        bool bringsMore;
        const char* why;
    } purchases[] = {
        {"hard", "iap_gems_2", true, true, true, true, "the sale runs"},
        {"soft", "iap_coins_2", true, true, true, false, "it is about gems"},
        {"hard", "iap_gems_2", true, true, false, true, "it has ended since, and was promised"},
        {"hard", "iap_gems_2", false, false, false, false, "it is over"},
        {"hard", "iap_gems_2", false, true, true, true, "it has come back while the shelf was open"},
        {"hard", "iap_gems_2", true, false, false, false, "it has ended while the shelf was open"},
    };
    const std::string sale = world().metaData->getConstantsString("c_web_sale_start_end_time");
    const auto waitUntil = [&](bool runs) {
        for (int days = 0; days < 100 && base::runs(sale, world().serverClock->curServerTimeMS()) != runs; ++days) {
            static_cast<base::SteppedTime&>(*platform->time).sleep(std::int64_t{24 * 3600 * 1000});
            platform->step(500);
        }
    };
    for (const auto& one : purchases) {
        SCOPED_TRACE(one.why);
        const std::string money = "ps_" + std::string(one.currency) + "Cash";
        const auto& pack = world().metaData->get<content::InAppPurchaseVO>(one.pack);
        waitUntil(one.opened);
        const double before = values().getPlayerScalar(money);
        world().room<social::KLVServices>().showMonetization(one.currency);
        waitUntil(one.tapped);
        ASSERT_TRUE(press(one.pack));
        waitUntil(one.paid);
        ASSERT_TRUE(platform->dialogs->press("Buy"));
        platform->step(12000);
        EXPECT_EQ(values().getPlayerScalar(money) - before, one.bringsMore ? pack.saleCurrencyAmount : pack.currencyAmount);
        ASSERT_TRUE(platform->dialogs->press("Close"));
    }
}

TEST_F(PaymentsTest, ASaleGreetsOnceADay) {
    const auto greets = [&](const char* event = "high_score_img_loaded") {
        sales().web.currencySale = {.available = true, .pricePoints = {{"0", "4.99", "300", "250"}}};
        for (int times = 0; times < 2; ++times) world().dispatcher->dispatchKeyEvent(event);
        platform->step(3000);
        auto& popup = store::PopupCurrencySale::getInstance(world());
        const bool shows = popup.isVisible();
        popup.close();
        platform->step(1000);
        return shows;
    };
    const std::string sale = R"({"content": {"objects": {"Constants": [
        {"uid": "c_web_sale_start_end_time", "value": "2029/12/31-2030/01/09"}]}}})";
    world().metaData->read({{"test", base::parseJson(sale)}});
    world().viewMaster->game.highestLevel = [] { return 11; };
    EXPECT_FALSE(greets()) << "beginners have other things to do";
    world().viewMaster->game.highestLevel = [] { return 20; };
    EXPECT_TRUE(greets("friends_loaded")) << "he may have none";
    EXPECT_FALSE(greets());
    static_cast<base::SteppedTime&>(*platform->time).sleep(24 * 3600 * 1000);
    EXPECT_TRUE(greets());
}

TEST_F(PaymentsTest, OnlyASafePictureComesOverTheMap) {
    const std::string picture = *platform->files->read(platform::Folder::package, "deploy_ipad1/images/img_offer_icon.png");
    const std::pair<const char*, bool> answers[] = {
        {"no json", false},
        {R"({"type": "noInventory"})", false},
        {R"({"type": "art", "url": "https://payments.invalid/program"})", false},
        {R"({"type": "art", "url": "btn_sale"})", true},
        {R"({"type": "imageAndLink", "image": "http://payments.invalid/icon", "link": "monetizationPage"})", false},
        {R"({"type": "imageAndLink", "image": "https://payments.invalid/icon", "link": "monetizationPage"})", true},
    };
    for (const auto& [answer, shows] : answers) {
        const auto tell = [&](const platform::HttpRequest& request) {
            const bool asks = request.address.find("adunit") != std::string::npos;
            return platform::Http::LocalAnswer{{.status = 200, .body = asks ? answer : picture}};
        };
        for (const char* const road : {"http://payments.invalid/", "https://payments.invalid/"}) platform->http->bind(road, tell);
        sales().icon.ask();
        platform->step(2000);
        EXPECT_EQ(debug::findVisible(*platform->stage, "offer_icon") != nullptr, shows) << answer;
    }
}

}  // namespace
}  // namespace outside
