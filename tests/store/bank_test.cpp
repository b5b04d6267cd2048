#include "assets/ui_factory.h"
#include "base/time_source.h"
#include "clips/find_child.h"
#include "content/rows/popup_rows.h"
#include "debug/tree.h"
#include "frame/mobile_context.h"
#include "map/hud_view.h"
#include "platform/http.h"
#include "screens/multi_purpose_popup_model.h"
#include "screens/popup_mobile_settings.h"
#include "services/iin_app_purchase_manager.h"
#include "services/in_app_purchase_utils.h"
#include "shell/inative_shell.h"
#include "social/klv_services.h"
#include "store/popup_bank.h"
#include "store/popup_currency_sale.h"
#include "store/popup_minimum_purchase.h"
#include "store/popup_multipurpose.h"
#include "store/popup_new_payer_deal.h"
#include "store/popup_store.h"
#include "store/sales.h"
#include "tests/store/store_test.h"

namespace store {
namespace {

using clips::FindChild::byName;

// A store that answers when the test wants it to.
struct SlowStore : services::IInAppPurchaseManager {
    using IInAppPurchaseManager::IInAppPurchaseManager;
    const std::vector<std::string>* getProducts() const override { return known ? &ids : nullptr; }
    void loadProducts() override {}
    bool isPaid() const override { return true; }
    std::string getPrice(std::string_view) const override { return known ? "1" : services::InAppPurchaseUtils::noPrice; }
    std::string getPriceFormatted(std::string_view) const override { return "one dollar"; }
    void purchase(const std::string&) override {}
    void answer() {
        known = true;
        productsReceived();
    }
    bool known = false;
    std::vector<std::string> ids{"gems_1"};
};

struct BankTest : StoreTest {
    BankTest() {
        start();
        platform->step(5000);
        world().viewMaster->game.highestLevel = [] { return 5; };
    }

    PopupBank& bank() const { return PopupBank::getInstance(world()); }
    stage::Clip& clip(const char* name = "popup_bank") const { return *world().uiFactory->getMovieClip(name); }
    void open(const char* tab) {
        PopupBank::show(world(), tab);
        platform->step(2000);
    }
    void tap(const char* name, const stage::Container& container) const {
        const auto* const button = byName<stage::Clip>(name, &container);
        ASSERT_TRUE(button && button->stage()) << name;
        const stage::Rect place = button->bounds(*platform->stage);
        platform->stage->pointerPressed({place.x + place.width / 2, place.y + place.height / 2});
        platform->stage->pointerReleased({place.x + place.width / 2, place.y + place.height / 2});
    }
    const stage::Container* tile(const char* uid) const { return byName<stage::Container>(uid, &clip()); }
    std::string text(const char* name, const stage::Container& container) const {
        const auto* const field = byName<stage::TextField>(name, &container);
        return field && field->visible ? field->text() : "";
    }
    double amount(const char* name, const char* uid) const {  // "1,500"
        std::string written = text(name, *tile(uid));
        std::erase(written, ',');
        return base::wholeNumber(written);
    }
};

TEST_F(BankTest, SellsWhatItShowsOnce) {
    read(R"("PowerUps": [{"uid": "pu_energy_regen_1h", "type": "boost", "duration": "5400"}])");
    open("HARD");
    EXPECT_THAT(text("txt_qty_boost", *tile("iap_gems_1")), testing::HasSubstr("1.5 "));
    bank().close();
    const double coins = has("ps_softCash");
    const stage::DisplayObject* const money = byName("hud_map_inventory", world().viewMaster->topHud.get());
    ASSERT_TRUE(money);
    const stage::Rect place = money->bounds(*platform->stage);
    open("soft");
    EXPECT_TRUE(clip().parent()->contains(*money)) << "the money shows above the bank";
    ASSERT_TRUE(tile("iap_coins_1") && tile("iap_coins_6"));
    EXPECT_FALSE(tile("iap_gems_1"));
    EXPECT_EQ(amount("txt_qty", "iap_coins_1"), pack("iap_coins_1").currencyAmount);
    for (int taps = 0; taps < 3; ++taps) tap("btn_purchase", *tile("iap_coins_1"));
    platform->step(5000);
    EXPECT_EQ(has("ps_softCash"), coins + pack("iap_coins_1").currencyAmount);
    EXPECT_FALSE(bank().isOpen());
    EXPECT_TRUE(world().viewMaster->topHud->contains(*money));
    EXPECT_EQ(money->bounds(*platform->stage), place);
}

TEST_F(BankTest, WhoDragsTheListByAPriceBuysNothing) {
    platform->stage->dotsPerInch = 450;  // a phone: the finger hardly moves
    open("HARD");
    const double gems = has("ps_hardCash");
    const stage::Rect price = byName("btn_purchase", tile("iap_gems_1"))->bounds(*platform->stage);
    const stage::Point finger{price.x + price.width / 2, price.y + price.height / 2};
    for (const std::vector<double>& way : {std::vector{12.0, 24.0, 34.0}, {60.0, 120.0, 60.0, 0.85}}) {
        platform->stage->pointerPressed(finger);
        for (const double up : way) {
            platform->stage->pointerMoved({finger.x, finger.y - up});
            platform->step(17);
        }
        platform->stage->pointerReleased({finger.x, finger.y - way.back()});
        platform->step(5000);
        EXPECT_EQ(has("ps_hardCash"), gems);
        ASSERT_TRUE(bank().isOpen());
    }
}

TEST_F(BankTest, TheMoneyStaysAboveAStoreThatWasBuiltWhenAnotherPopupHadOpened) {
    const stage::DisplayObject* const money = byName("hud_map_inventory", world().viewMaster->topHud.get());
    ASSERT_TRUE(money);
    auto& settings = screens::PopupMobileSettings::getInstance(world());
    PopupStore::show(world());  // its pictures are still to be loaded
    settings.open();
    platform->step(2000);
    const auto isAboveTheStore = [&] { return !world().viewMaster->topHud->contains(*money) && money->stage(); };
    EXPECT_TRUE(isAboveTheStore());
    settings.close();
    EXPECT_TRUE(isAboveTheStore());
    PopupStore::getInstance(world()).close();
    EXPECT_TRUE(world().viewMaster->topHud->contains(*money));
}

TEST_F(BankTest, PacksHoldMoreDuringASaleAndTheBankClosesWhenItEnds) {
    Sales& sales = world().room<Sales>();
    constexpr std::int64_t day = 24 * 60 * 60 * 1000;
    const auto sleep = [this] {
        static_cast<base::SteppedTime&>(*platform->time).sleep(day);
        platform->step(2000);
    };
    for (int days = 0; days < 30 && !sales.hasCurrencySale(); ++days) sleep();
    const double gems = has("ps_hardCash");
    open("HARD");
    ASSERT_TRUE(tile("iap_gems_2"));
    const int usual = pack("iap_gems_2").currencyAmount, onSale = pack("iap_gems_2").saleCurrencyAmount;
    EXPECT_EQ(amount("txt_qty_old", "iap_gems_2"), usual);
    EXPECT_EQ(amount("txt_qty_new", "iap_gems_2"), onSale);
    EXPECT_EQ(text("txt_percent", *tile("iap_gems_2")), std::to_string(100 * (onSale - usual) / usual) + "%");
    EXPECT_EQ(amount("txt_qty", "iap_gems_1"), pack("iap_gems_1").currencyAmount);
    EXPECT_THAT(text("s_mobile_sale_popup_description", clip()), testing::HasSubstr("%"));
    EXPECT_TRUE(byName("component_anim_burst_sale_sm", byName<stage::Container>("btn_tab1", &clip())));
    tap("btn_purchase", *tile("iap_gems_2"));
    platform->step(5000);
    EXPECT_EQ(has("ps_hardCash"), gems + onSale);

    PopupMinimumPurchase::show(world(), {std::to_string(gems + 500) + "*ps_hardCash"});  // 200 are missing
    platform->step(2000);
    EXPECT_THAT(text("txt_qty_new", clip("popup_minimum_purchase")), testing::StartsWith(std::to_string(onSale)));
    open("HARD");
    for (int days = 0; days < 3; ++days) sleep();
    EXPECT_FALSE(bank().isOpen());
    EXPECT_THAT(text("txt_qty", clip("popup_minimum_purchase")), testing::StartsWith(std::to_string(usual)));
    PopupMinimumPurchase::getInstance(world()).close();
    open("HARD");
    EXPECT_EQ(amount("txt_qty", "iap_gems_2"), usual);
    EXPECT_FALSE(byName("component_anim_burst_sale_sm", byName<stage::Container>("btn_tab1", &clip())));
}

TEST_F(BankTest, AStoreThatDoesntAnswerCanBeLeft) {
    SlowStore store(world());
    world().nativeShell->iapManager = &store;
    const std::string message = world().metaData->getStringValue("s_bank_no_products");
    open("HARD");
    EXPECT_FALSE(shows(message));
    tap("btn_tab2", clip());  // whoever waits there can still go elsewhere
    platform->step(11000);
    EXPECT_TRUE(shows(message));
    tap("btn_close", clip());
    platform->step(2000);
    EXPECT_FALSE(bank().isOpen());

    open("HARD");
    store.answer();
    EXPECT_TRUE(tile("iap_gems_1"));
    EXPECT_FALSE(shows(message));
    bank().close();
    world().nativeShell->iapManager = nullptr;
}

const char* const snack =
    R"("MobileBundles": [{"uid": "bundle_snack", "descr": "s_bundle_snack", "reward": ["100*ps_hardCash", "4000*ps_softCash", "2*pu_magic_wand"],
          "reward_strings": ["s_unit_gems", "s_unit_coins", "s_unit_wands"], "images": ["img_hamper_gems"],
          "start_date_time": "2029/12/31", "end_date_time": "2030/01/04"}],
        "Constants": [{"uid": "c_bundle_minimum_level", "value": "3"}])";

TEST_F(BankTest, ABundleIsSoldAsSoonAsTheStoreHasNamedItsPrice) {
    SlowStore store(world());
    world().nativeShell->iapManager = &store;
    read(snack);
    open("BUNDLE");
    platform->step(11000);
    EXPECT_FALSE(byName("btn_purchase", &clip()));
    for (const char* const tab : {"btn_tab2", "btn_tab3", "btn_tab2", "btn_tab3"}) {
        tap(tab, clip());
        platform->step(1000);
    }
    store.answer();
    ASSERT_TRUE(byName("btn_purchase", &clip()));
    tap("btn_tab2", clip());
    platform->step(1000);
    EXPECT_FALSE(byName("component_bank_item_bundle2", &clip())) << "it was there twice";
    bank().close();
    world().nativeShell->iapManager = nullptr;
}

TEST_F(BankTest, ABundleIsAPanelOfItsOwnAsLongAsThereIsOne) {
    for (const auto* const shipped : world().metaData->all<content::MobileBundlesVO>())
        const_cast<content::MobileBundlesVO*>(shipped)->endDateTime = shipped->startDateTime;
    open("BUNDLE");
    EXPECT_FALSE(byName("btn_tab3", &clip())->visible);
    bank().close();
    read(snack);
    const double gems = has("ps_hardCash"), coins = has("ps_softCash");
    open("BUNDLE");
    EXPECT_TRUE(byName("btn_tab3", &clip())->visible);
    const auto word = [this](const char* uid) { return world().metaData->getStringValue(uid); };
    EXPECT_EQ(text("txt_package_item_list", clip()),
              "100 " + word("s_unit_gems") + "\n4,000 " + word("s_unit_coins") + "\n2 " + word("s_unit_wands"));
    tap("btn_purchase", clip());
    platform->step(400);
    EXPECT_FALSE(byName("btn_purchase", &clip())->visible);
    platform->step(5000);
    EXPECT_EQ(has("ps_hardCash"), gems + 100);
    EXPECT_EQ(has("ps_softCash"), coins + 4000);
    EXPECT_FALSE(world().room<Sales>().isMobileBundleAvailable());
}

TEST_F(BankTest, ADealPromisesOnlyWhatItHolds) {
    read(R"("MobileBundles": [{"uid": "c_mobile_bundle_tasting", "reward": ["100*ps_hardCash", "5000*ps_softCash"],
            "reward_strings": ["s_unit_gems", "s_unit_coins"], "images": ["img_hamper_gems", "img_hamper_coins"]}])");
    PopupNewPayerDeal::show(world(), {}, true);
    platform->step(2000);
    const stage::Clip& deal = clip("popup_new_payer_deal");
    EXPECT_EQ(text("s_new_payer_deal_desc_2", deal), "5,000 " + world().metaData->getStringValue("s_unit_coins"));
    EXPECT_EQ(text("s_new_payer_deal_desc_3", deal), "");
}

TEST_F(BankTest, WhoLacksMoneyIsOfferedTheFirstPackThatHoldsMore) {
    values().setPlayerScalar("ps_hardCash", 0);
    const std::string asMuchAsTheFirst = std::to_string(pack("iap_gems_1").currencyAmount) + "*ps_hardCash";
    const struct {
        std::string missing;
        const char *level, *pack;
    } cases[] = {{"1*ps_hardCash", "0", "iap_gems_1"},
                 {asMuchAsTheFirst, "0", "iap_gems_2"},
                 {asMuchAsTheFirst, "1", "iap_gems_3"},
                 {"1000000*ps_hardCash", "0", "iap_gems_6"},
                 {"1000000*ps_softCash", "0", "iap_coins_6"}};
    for (const auto& each : cases) {
        read(R"("Constants": [{"uid": "c_mobile_sale_start_end_time", "value": ""},
                              {"uid": "c_minimum_purchase_suggestion_level", "value": ")" +
             std::string(each.level) + R"("}])");
        PopupMinimumPurchase::show(world(), {each.missing});
        platform->step(2000);
        std::string shown = text("txt_qty", clip("popup_minimum_purchase"));
        std::erase(shown, ',');
        EXPECT_EQ(std::atoi(shown.c_str()), pack(each.pack).currencyAmount) << each.missing;
        PopupMinimumPurchase::getInstance(world()).close();
    }
    PopupMinimumPurchase::show(world(), {"50*ps_hardCash"});
    platform->step(2000);
    tap("s_more_options", clip("popup_minimum_purchase"));
    platform->step(2000);
    EXPECT_TRUE(bank().isOpen());
    EXPECT_EQ(bank().logLocationCaller, "popupMinimumPurchase");
}

TEST_F(BankTest, WhoWantsNoMoreNewsGetsNone) {
    auto& news = world().room<screens::MultiPurposePopupModel>();
    read(
        R"("MultipurposePopup": [{"uid": "news", "button_redirect": "goto_sale", "visibility": "true", "start_end_date": "2029/12/31-2030/01/04"}])");
    ASSERT_TRUE(news.canPopupBeShown(news.getMultiPurposeShownItem()));
    PopupMultipurpose::show(world());
    platform->step(2000);
    for (int taps = 0; taps < 3; ++taps) {
        tap("btn_checkmark", clip("popup_multipurpose"));
        platform->step(400);
    }
    tap("s_buy", clip("popup_multipurpose"));
    platform->step(2000);
    EXPECT_TRUE(bank().isOpen());
    EXPECT_FALSE(news.canPopupBeShown(news.getMultiPurposeShownItem()));
}

// ---- On the web

struct WebSaleTest : StoreTest {
    struct Page : platform::HostPage {
        bool available() const override { return true; }
        bool has(std::string_view) const override { return hasShop; }
        base::Value call(std::string_view function, const base::Value::List& arguments) override {
            if (!sells) throw std::runtime_error("The page has no function " + std::string(function) + ".");
            if (function == "KLV.monetizationOpenPaymentDialog") paying = arguments[0].text();
            if (function == "PAGE.showMonetization") shelf = arguments[0].text();
            return {};
        }
        std::string paying, shelf;
        bool sells = true, hasShop = true;
    };
    Page* page = nullptr;
    std::vector<std::string> asked;
    std::string answer;

    WebSaleTest() {
        platform->device = *platform::DeviceProfile::named("web");
        auto own = std::make_unique<Page>();
        page = own.get();
        platform->page = std::move(own);
        start();
        platform->step(5000);
        platform->http->bind("http://payment.invalid/", [this](const platform::HttpRequest& request) {
            asked.push_back(request.address);
            return platform::Http::LocalAnswer{{.status = 200, .body = answer}};
        });
        program->context.mobileContext->config.set(
            "SystemConfiguration", base::Value::record({{"CURRENCY_SALE_URL", "http://payment.invalid/monetization/payment/v1?"}}));
        world().viewMaster->game.highestLevel = [] { return 5; };
        read(R"("Constants": [{"uid": "c_web_sale_start_end_time", "value": "2029/12/31-2030/01/04"}])");
    }
    WebOffers& offers() const { return world().room<Sales>().web; }
    void ask(const char* text) {
        answer = text;
        offers().ask();
        platform->step(3000);
    }
};

TEST_F(WebSaleTest, TheSaleGreetsThePlayerAlsoWhenThePaymentServiceAnswersLast) {
    world().viewMaster->game.highestLevel = [] { return 17; };
    ask(R"({"result": "success", "available": true, "price_points": [{"id": 7, "price": 4.99, "points": 300, "original_points": 250}]})");
    EXPECT_TRUE(PopupCurrencySale::getInstance(world()).isVisible());
}

TEST_F(WebSaleTest, ThePageSellsWhatThePaymentServiceOffers) {
    for (const char* nothing : {"no json", R"({"result": "failure", "available": true})", R"({"result": "success", "available": false})"}) {
        ask(nothing);
        EXPECT_FALSE(offers().currencySale.available) << nothing;
    }
    ask(R"({"result": "success", "available": true, "price_points": [
            {"id": 7, "price": 4.99, "points": 300, "original_points": 250}, {"id": "8", "price": "9.99", "points": "690", "original_points": "550"}]})");
    EXPECT_THAT(asked, testing::Each(testing::HasSubstr("/monetization/payment/v1?")));
    ASSERT_EQ(offers().currencySale.pricePoints.size(), 2u);
    world().nativeShell->showInAppProducts("HARD");
    platform->step(2000);
    const std::string gems = " " + world().metaData->getStringValue("s_minimum_purchase_hard");
    PopupMinimumPurchase::show(world(), {"200*ps_hardCash"});
    platform->step(2000);
    EXPECT_TRUE(shows("300" + gems));
    PopupMinimumPurchase::getInstance(world()).selectItem("btn_purchase");
    platform->step(2000);
    EXPECT_EQ(page->paying, "7");
    PopupCurrencySale& popup = PopupCurrencySale::getInstance(world());
    ASSERT_TRUE(popup.isVisible());
    PopupMinimumPurchase::show(world(), {"70*ps_hardCash"});
    platform->step(2000);
    EXPECT_TRUE(shows("80" + gems));
    PopupMinimumPurchase::getInstance(world()).selectItem("s_go_to_store");
    platform->step(2000);
    EXPECT_EQ(page->shelf, "hard") << "this pack isn't on sale";
    EXPECT_TRUE(shows("25%"));
    EXPECT_TRUE(shows("$9.99"));
    popup.selectItem("purchase_btn2");
    platform->step(2000);
    EXPECT_EQ(page->paying, "8");
    EXPECT_FALSE(popup.isOpen());
    page->callGame("openPaymentDialogCallback", {base::Value::record()});
    EXPECT_TRUE(offers().currencySale.available) << "the player has changed his mind";
    world().nativeShell->showInAppProducts("HARD");
    platform->step(2000);
    popup.selectItem("purchase_btn2");
    platform->step(2000);
    page->callGame("openPaymentDialogCallback", {base::Value::record({{"payment_id", 5}})});
    EXPECT_FALSE(offers().currencySale.available);
}

TEST_F(WebSaleTest, APageThatCantSellAndAGameWithoutServerSaySo) {
    ask(R"({"result": "success", "available": true, "price_points": [{"id": 7, "price": 4.99, "points": 300, "original_points": 250}]})");
    const auto showShelf = [this] { world().room<social::KLVServices>().showMonetization(); };
    const auto pay = [this] { offers().pay(offers().bundleSale, offers().bundleSale.pricePoints[0], "bundle_snack", {}); };
    for (const bool hasServer : {true, false}) {
        page->sells = !hasServer;
        program->context.useRealServer = hasServer;
        const char* const message = hasServer ? "s_payment_screen_purchase_failed" : "s_payment_screen_purchase_denied";
        for (const std::function<void()>& buy : std::initializer_list<std::function<void()>>{showShelf, pay}) {
            buy();
            platform->step(2000);
            EXPECT_TRUE(shows(world().metaData->getStringValue(message)));
            platform->step(3000);
        }
    }
    EXPECT_EQ(page->shelf + page->paying, "");
    EXPECT_EQ(values().getPlayerString("FBBUNDLE"), "");
}

TEST_F(WebSaleTest, WhereNothingIsForSaleEverythingIsWon) {
    page->sells = page->hasShop = false;
    world().nativeShell->showInAppProducts("HARD");
    platform->step(2000);
    EXPECT_TRUE(shows(world().metaData->getStringValue("s_bank_no_store")));
    platform->step(3000);
    PopupMinimumPurchase::show(world(), {"200*ps_hardCash"});
    platform->step(2000);
    ASSERT_TRUE(PopupMinimumPurchase::getInstance(world()).isVisible());
    for (const char* const button : {"btn_purchase", "s_go_to_store", "s_more_options"})
        EXPECT_FALSE(debug::findVisible(*platform->stage, button)) << button;
}

TEST_F(WebSaleTest, TheMapLeadsToABundleUntilItIsBought) {
    const auto leadsThere = [this] {
        world().hudView->update();
        return world().hudView->findChildHudBottom("btn_bundle") != nullptr;
    };
    read(snack);
    EXPECT_FALSE(leadsThere());
    ask(R"({"result": "success", "available": true})");
    EXPECT_TRUE(leadsThere());
    values().setPlayerString("bundles_purchased_mobile", "bundle_snack");
    EXPECT_FALSE(leadsThere());
    read(R"("Constants": [{"uid": "c_web_bundle_multiple_purchase", "value": "true"}])");
    EXPECT_TRUE(leadsThere());
}

}  // namespace
}  // namespace store
