// Better machines and ingredients, boosts and energy, as players buy them on the map.
#include <fmt/format.h>

#include "assets/ui_factory.h"
#include "commands/server_clock.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/rule_rows.h"
#include "content/rows/upgrade_rows.h"
#include "content/scalar_util.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/machines/machine.h"
#include "kitchen/machines/machine_controller.h"
#include "services/iad_manager.h"
#include "shell/inative_shell.h"
#include "store/popup_minimum_purchase.h"
#include "store/popup_purchase_prompt.h"
#include "store/popup_store.h"
#include "store/popup_watch_and_earn.h"
#include "store/store_items_new_status_view_list.h"
#include "store/upgrades.h"
#include "tests/game/game_test.h"
#include "tests/platform/ear.h"

namespace store {
namespace {

struct StoreTest : game::GameTest {
    StoreTest() { start(); }
    double has(const char* value) const { return values().getPlayerScalar(value); }
    PopupStore& store() const { return PopupStore::getInstance(world()); }
    void open(std::string_view tab) {
        PopupStore::show(world(), tab);
        platform->step(1500);
    }
    void tap(const char* button, int after = 2200) {
        store().selectItem(button);
        platform->step(after);
    }
    stage::Point middleOf(const char* button) const {
        const stage::Rect box = clips::FindChild::byName(button, platform->stage.get())->bounds(*platform->stage);
        return {box.x + box.width / 2, box.y + box.height / 2};
    }
    void tapAll(const std::vector<stage::Point>& places, int pace) const {
        for (const stage::Point place : places) {
            platform->stage->tap(place);
            platform->step(pace);
        }
    }
    static double coinsFor(const content::UpgradeVO& step) {
        return content::ScalarUtil::splitScalarString(pricesOf(step).front().front()).amount;
    }
    const content::UpgradeSetVO& set(const char* uid) const { return world().metaData->get<content::UpgradeSetVO>(uid); }
};

TEST_F(StoreTest, ABetterGrillTakesThePlaceOfTheOldOneAndCooksFasterInTheNextLevel) {
    const auto costOf = [this](const char* step) { return coinsFor(world().metaData->get<content::UpgradeVO>(step)); };
    const double rest = 50, second = costOf("up_grill_3");
    values().setPlayerScalar("ps_softCash", costOf("up_grill_2") + second + rest);
    open("");
    tap("btn_upgrade", 400);
    tap("btn_upgrade");
    EXPECT_EQ(has("ps_softCash"), second + rest) << "the second tap came too soon to mean the next one";
    EXPECT_EQ(has("app_grill"), 0);
    EXPECT_EQ(has("app_grill_2"), 1);
    EXPECT_EQ(has("up_grill"), 1);
    tap("btn_upgrade");
    EXPECT_EQ(has("ps_softCash"), rest);
    tap("btn_upgrade");
    EXPECT_TRUE(PopupMinimumPurchase::getInstance(world()).isVisible());
    EXPECT_EQ(has("up_grill"), 2);
    PopupMinimumPurchase::getInstance(world()).selectItem("btn_close");
    platform->step(1500);
    EXPECT_TRUE(store().isVisible()) << "back to where he was";

    startAgain();
    EXPECT_EQ(has("app_grill_3"), 1);
    world().kitchenController->init();
    ASSERT_TRUE(waitForKitchen());
    const auto grills = world().kitchenController->kitchen()->machines->getMachinesByClass("class_origin");
    ASSERT_FALSE(grills.empty());
    EXPECT_EQ(grills.front()->machineVO.uid, "app_grill_3");
}

// Who goes on tapping there hasn't looked yet.
TEST_F(StoreTest, NobodyPaysAPriceThatHeCantHaveRead) {
    values().setPlayerScalar("ps_softCash", 10000);
    open("");
    const stage::Point price = middleOf("btn_upgrade"), buns = middleOf("PREFIX_UPGRADE_1"), grill = middleOf("PREFIX_UPGRADE_0");
    for (const int pace : {50, 110, 250, 350, 450}) {
        SCOPED_TRACE(pace);
        const double before = has("ps_softCash");
        tapAll({buns, price, price, grill, price, price, price}, pace);
        EXPECT_EQ(has("ps_softCash"), before);
        platform->step(1000);
    }
    tapAll({price, price}, 250);
    EXPECT_EQ(has("up_grill"), 1);
    platform->step(1000);
    tapAll({price}, 2200);
    EXPECT_EQ(has("up_grill"), 1) << "the next price has just come";
    tapAll({price}, 250);
    EXPECT_EQ(has("up_grill"), 2);
}

TEST_F(StoreTest, WhoHasJustPaidCanChooseTheNextThingAtOnceAlsoWhereTheMapHasOpenedTheStore) {
    values().setPlayerScalar("ps_softCash", 10000);
    world().viewMaster->game.opensByItself = [] { return true; };
    open("");
    const stage::Point price = middleOf("btn_upgrade"), buns = middleOf("PREFIX_UPGRADE_1");
    tapAll({price}, 1300);
    tapAll({buns, price}, 600);
    EXPECT_EQ(has("up_grill"), 1);
    EXPECT_EQ(has("up_buns"), 1);
}

TEST_F(StoreTest, OfTwoPricesTheOneIsPaidThatWasTapped) {
    world().metaData->read({{"test.json", base::parseJson(R"({"content": {"objects": {"Upgrade": [
        {"uid": "up_grill_2", "cost": ["100*ps_softCash|5*ps_hardCash"], "base_item": ["1*app_grill"], "next_item": ["1*app_grill_2"]}]}}})")}});
    values().setPlayerScalar("ps_softCash", 100);
    values().setPlayerScalar("ps_hardCash", 5);
    open("");
    tap("btn_upgrade_hard");
    EXPECT_EQ(has("app_grill_2"), 1);
    EXPECT_EQ(has("ps_hardCash"), 0);
    EXPECT_EQ(has("ps_softCash"), 100);
}

TEST_F(StoreTest, AnIngredientPaysWhatTheStoreHasPromisedAndTheLastStepBringsAPresent) {
    double money = 1000;
    values().setPlayerScalar("ps_softCash", money);
    const content::UpgradeSetVO& cheese = set("up_i_cheese");
    EXPECT_FALSE(buyUpgrade(world(), cheese, {"60*ps_softCash"}, nullptr)) << "the player hasn't met it yet";
    values().setPlayerScalar("highest_level", 5);
    const double promised[] = {1, 1, 2}, boosts = has("pu_patience");
    for (const double gain : promised) {
        const content::UpgradeVO* const next = nextUpgradeOf(world(), cheese);
        ASSERT_TRUE(next);
        const auto stats = statsOf(world(), cheese, *next);
        ASSERT_EQ(stats.size(), 1 + next->reward.size());
        EXPECT_EQ(stats[0].newStatVal - stats[0].oldStatVal, gain);
        if (stats.size() > 1) {
            EXPECT_EQ(stats[1].newStatVal, 2);
        }
        EXPECT_TRUE(buyUpgrade(world(), cheese, pricesOf(*next).front(), nullptr));
        money -= coinsFor(*next);
    }
    EXPECT_EQ(has("ps_softCash"), money);
    EXPECT_EQ(has("pu_patience"), boosts + 2);
    EXPECT_EQ(nextUpgradeOf(world(), cheese), nullptr);
    EXPECT_FALSE(buyUpgrade(world(), cheese, {}, nullptr));
    startAgain();
    EXPECT_EQ(has("i_cheese"), 3);
    EXPECT_EQ(has("pu_patience"), boosts + 2);
}

TEST_F(StoreTest, SetsThatHaveJustOpenedAreMarkedAFewTimes) {
    StoreItemsNewStatusViewList(world()).saveStoreItemsNewStatusViewList();
    EXPECT_EQ(values().getPlayerString("store_new_items"), "");
    StoreItemsNewStatusViewList list(world());
    EXPECT_FALSE(list.isItemNew("up_fryer")) << "it was never seen locked";
    for (const char* const uid : {"up_fryer", "up_soda", "up_fryer"}) list.addItemToCurrentStoreList(uid);
    for (int view = 0; view < 4; ++view) EXPECT_TRUE(list.isItemNew("up_fryer")) << view;
    EXPECT_FALSE(list.isItemNew("up_fryer"));
    list.saveStoreItemsNewStatusViewList();
    EXPECT_EQ(values().getPlayerString("store_new_items"), "4*up_fryer|0*up_soda");
    StoreItemsNewStatusViewList(world()).removeUpgradedItemFromNewStatusList("up_fryer");
    EXPECT_EQ(values().getPlayerString("store_new_items"), "0*up_soda");
}

TEST_F(StoreTest, EnergyFillsUpOnItsTabAndWhoeverHasAllMachinesSeesTheBoosts) {
    values().setPlayerScalar("ps_supplies", 20);
    values().setPlayerScalar("ps_hardCash", 10);
    open(PopupStore::energy);
    tap("purchase_btn", 400);
    tap("purchase_btn");
    EXPECT_EQ(has("ps_supplies"), 50);
    EXPECT_EQ(has("ps_hardCash"), 4);
    tap("btn_close");
    EXPECT_FALSE(store().isOpen());

    for (const auto* const each : upgradeSetsOf(world(), "MACHINE")) values().setPlayerScalar(each->uid, 9);
    open("");
    auto* const title = clips::FindChild::byName<stage::TextField>("txt_tab_label", platform->stage.get());
    ASSERT_TRUE(title);
    EXPECT_EQ(title->text(), world().metaData->getStringValue("s_tab_boosts"));
    tap("btn_tab1");
    EXPECT_EQ(title->text(), world().metaData->getStringValue("s_tab_machines"));
}

TEST_F(StoreTest, ASaleOfBoostsEndsWhileTheStoreIsOpen) {
    const base::Date end = base::Date::utc(world().serverClock->curServerTimeMS() + 5000);
    world().metaData->read({{"sale.json", base::parseJson(R"({"content": {"objects": {"Constants": [
        {"uid": "c_powerup_boost_sale_start_end_time", "value": "2030/01/01 00:00:00-)" +
                                                          fmt::format("{:04}/{:02}/{:02} {:02}:{:02}:{:02}", end.year, end.month, end.day,
                                                                      end.hour, end.minute, end.second) +
                                                          R"("}],
        "PowerUps": [{"uid": "pu_magic_wand", "purchase_cost": "3*ps_hardCash", "discount_cost": "1*ps_hardCash"}]}}})")}});
    open(PopupStore::boosts);
    tap("btn_subtab_powerups", 100);
    const auto price = [&] {
        auto* const wand = clips::FindChild::byName<stage::Container>("pu_magic_wand", platform->stage.get());
        auto* const field = clips::FindChild::byName<stage::TextField>("txt_amount", wand);
        return field ? field->text() : "";
    };
    EXPECT_EQ(price(), "1");
    values().setPlayerScalar("ps_hardCash", 10);
    auto* const wand = clips::FindChild::byName("pu_magic_wand", platform->stage.get());
    store().selectRowData(world().metaData->get<content::PowerUpsVO>("pu_magic_wand"), *wand);
    platform->step(20000);
    PopupPurchasePrompt::getInstance(world()).selectItem("purchase_btn");
    platform->step(1500);
    EXPECT_EQ(has("ps_hardCash"), 9) << "the price that he has seen";
    tap("btn_subtab_powerups", 100);
    EXPECT_EQ(price(), "3");
}

TEST_F(StoreTest, AShelfThatIsNotOpenLooksSoWhateverMouseAndFingerDo) {
    open(PopupStore::boosts);
    const auto* const shelf = clips::FindChild::byName<stage::Container>("btn_subtab_boosts", platform->stage.get());
    ASSERT_TRUE(shelf);
    const auto looksOpen = [&] { return clips::FindChild::byName("up", shelf)->visible; };
    const stage::Point there = shelf->toGlobal({}), away{5, 5};
    platform->stage->pointerMoved(there);
    platform->stage->pointerMoved(away);
    EXPECT_FALSE(looksOpen());
    platform->stage->pointerPressed(there);
    platform->stage->pointerMoved(away);
    platform->stage->pointerReleased(away);
    EXPECT_FALSE(looksOpen());
    platform->stage->pointerPressed(there);
    platform->stage->pointerReleased(there);
    platform->step(1000);
    EXPECT_TRUE(looksOpen());
}

TEST_F(StoreTest, WhoHasOpenedNoBoostYetSeesWhatThereIsAndNoEmptyShelf) {
    const auto shows = [this](const char* part) {
        const auto* const found = clips::FindChild::byName(part, platform->stage.get());
        return found && found->visible;
    };
    for (const std::string device : {"web", "ios", "desktop"}) {
        SCOPED_TRACE(device);
        program.reset();
        platform = platform::Platform::headless();
        platform->device = *platform::DeviceProfile::named(device);
        start();
        open(PopupStore::boosts);
        EXPECT_TRUE(shows("pu_magic_wand")) << "what can be bought";
        EXPECT_EQ(shows("btn_subtab_boosts"), device == "desktop") << "packs of the bank bring some";
    }
}

struct Films : services::IAdManager {
    int shown = 0;
    void showIncentiveAd(std::string_view) override { ++shown; }
};

TEST_F(StoreTest, AFilmIsAskedForOnceAndTellsHowItWent) {
    Films films;
    EXPECT_FALSE(PopupWatchAndEarn::isOffered(world()));
    world().nativeShell->setAdManager(&films);
    PopupWatchAndEarn& popup = PopupWatchAndEarn::getInstance(world());
    PopupWatchAndEarn::show(world(), "ia_bazaar_selected");
    platform->step(1500);
    for (int tap = 0; tap < 2; ++tap) {
        popup.selectItem("s_watch");
        platform->step(400);
    }
    EXPECT_EQ(films.shown, 1);
    PopupWatchAndEarn::close(world());
    platform->step(1500);
    EXPECT_FALSE(popup.isOpen());
    PopupWatchAndEarn::adFinished(world(), true);
    platform->step(1500);
    popup.selectItem("s_watch_more");
    EXPECT_EQ(films.shown, 2);
    PopupWatchAndEarn::adFinished(world(), false, "s_no_ad_available");
    platform->step(1500);
    popup.selectItem("s_watch_okay");
    platform->step(200);
    PopupWatchAndEarn::adFinished(world(), false);  // it is still leaving
    platform->step(3000);
    ASSERT_TRUE(popup.isVisible());
    EXPECT_EQ(world().uiFactory->getMovieClip("popup_watchandearn")->currentLabel(), "fail");
}

TEST_F(StoreTest, ItsMusicEndsWithItWhereverItWasOpened) {
    const platform::Ear& ear = platform::Ear::listenTo(*platform);
    for (const bool cooks : {false, true}) {
        if (cooks) {
            world().kitchenController->init();
            ASSERT_TRUE(waitForKitchen());
        } else {
            world().audio->streamMusic("music_maploop");
        }
        platform->step(1000);
        const double before = ear.music();
        EXPECT_GT(before, 0);
        open("");
        EXPECT_GT(ear.music(), 0);
        EXPECT_NE(ear.music(), before);
        tap("btn_close");
        EXPECT_EQ(ear.music(), before) << (cooks ? "in the kitchen" : "on the map");
    }
}

}  // namespace
}  // namespace store
