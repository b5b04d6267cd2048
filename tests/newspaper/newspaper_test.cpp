// The paper over the map, as somebody reads it who has some coins to spend.
#include "content/meta_data.h"
#include "content/rows/newspaper_rows.h"
#include "content/rows/upgrade_rows.h"
#include "content/timed_resources.h"
#include "guide/grindable_goals_controller.h"
#include "guide/grindable_goals_view.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "newspaper/newspaper_event_handler.h"
#include "newspaper/popup_news_paper.h"
#include "store/popup_market_buy.h"
#include "store/popup_minimum_purchase.h"
#include "store/popup_purchase_prompt.h"
#include "store/popup_store.h"
#include "tests/store/store_test.h"

namespace newspaper {
namespace {

constexpr const char *powerUps = "ui_btn_announce4", *upgrades = "ui_btn_announce5", *goals = "ui_btn_announce6";

struct NewspaperTest : store::StoreTest {
    NewspaperTest() {
        start();
        values().setPlayerScalar("highest_level", 8);
        world().mapLocations->updateHighestLevel();
        world().mapLocations->setHighestLevel(8);
        read(R"("Constants": [{"uid": "c_newspaper_display_item", "value": "powerup"}])");
        platform->step(1000);
    }
    NewspaperModel& model() const { return world().room<NewspaperModel>(); }
    PopupNewsPaper& paper() const { return PopupNewsPaper::getInstance(world()); }
    void open() {
        PopupNewsPaper::show(world());
        platform->step(2000);
        ASSERT_TRUE(paper().isVisible());
    }
    void tap(const char* button, int after = 1500) {
        paper().selectItem(button);
        platform->step(after);
    }
};

TEST_F(NewspaperTest, TellsOfTheNextLandAndOfWhatIsToComeAfterTheLast) {
    const struct {
        const char *level, *next;
        bool hasSecondPage;  // for the newest land, where that is another one
    } cases[] = {{"land001_lvl0003", "land002", true}, {"land002_lvl0012", "land003", false}, {"land003_lvl0020", nullptr, false}};
    for (const auto& one : cases) {
        world().maxLevel = one.level;
        const auto* const info = model().getNextLandInfo();
        EXPECT_EQ(info ? info->uid : "", one.next ? "n_" + std::string(one.next) : "") << one.level;
        open();
        EXPECT_EQ(shows(world().metaData->getStringValue("s_more_levels_title")), !one.next) << one.level;
        EXPECT_EQ(shows(world().metaData->getStringValue("s_playnow")), one.next != nullptr) << one.level;
        for (const char* const number : {"ui_btn_announce1", "ui_btn_announce2"}) {
            const auto* const page = clips::FindChild::byName(number, platform->stage.get());
            EXPECT_EQ(page && page->visible, one.hasSecondPage) << one.level << " " << number;
        }
        paper().close();
    }
}

TEST_F(NewspaperTest, WhoWantsToSeeTheNextLandIsNotCalledBackByALevelThatHasJustOpened) {
    constexpr const char* level = "land001_lvl0004";
    world().maxLevel = level;
    open();
    values().setPlayerScalar(level, map::Locations::STATUS_JUST_UNLOCKED);
    world().mapEvents->addMapShownCallback(base::on<&map::Locations::lookForUnlocks>(world().mapLocations));  // as after a win
    tap("s_playnow", 5000);
    EXPECT_EQ(world().locationRow()->uid, "land002");
    EXPECT_EQ(has(level), map::Locations::STATUS_UNLOCKED);
}

TEST_F(NewspaperTest, ItComesByItselfOnceAndNeverOverALesson) {
    world().mapLocations->setHighestLevel(6);
    EXPECT_FALSE(model().canPopupBeShown());
    world().mapLocations->setHighestLevel(7);
    EXPECT_TRUE(model().canPopupBeShown());
    const auto win = [this] {
        for (const int won : {0, 1}) values().setPlayerScalar("tut_level_won", won);
        bool came = false;
        for (int popups = 0; popups < 3; ++popups) {  // the prize machine comes, too
            platform->step(3000);
            came |= paper().isOpen();
            if (world().viewMaster->popupShowing()) world().viewMaster->closePopup();
        }
        return came;
    };
    values().setPlayerScalar("tut_popup_shown_popup_newspaper", 1);  // in an earlier run
    const auto sayToday = [this](const char* wish) { values().setPlayerString("news_paper_auto_display", wish, true); };
    sayToday("20300131:2");
    EXPECT_FALSE(win()) << "the server wants none today";
    sayToday("20300131:1");
    EXPECT_TRUE(win());
    EXPECT_FALSE(win());
}

TEST_F(NewspaperTest, SellsAPowerUpAtThePriceOfTheStore) {
    values().setPlayerScalar("ps_softCash", 1000);
    values().setPlayerScalar("ps_hardCash", 1000);
    open();
    const double before = has("pu_patience"), wealth = has("ps_softCash") + has("ps_hardCash");
    tap("purchase_btn");
    auto& prompt = store::PopupPurchasePrompt::getInstance(world());
    ASSERT_TRUE(prompt.isVisible());
    prompt.selectItem("purchase_btn");
    platform->step(2000);
    EXPECT_GT(has("pu_patience"), before);
    EXPECT_LT(has("ps_softCash") + has("ps_hardCash"), wealth);
    EXPECT_TRUE(paper().isVisible());
}

TEST_F(NewspaperTest, SaysFromWhichLevelOnAPowerUpIsSold) {
    const std::string title = world().metaData->getStringValue("s_bazaar_powerups_tab"),
                      from = world().metaData->getStringValue("s_newspaper_powerup");
    const std::pair<const char*, std::string> cases[] = {
        {"3*highest_level", title}, {"40*highest_level", from + " 40"}, {"1*land002_lvl0012", from + " 0012"}, {"1*goal_burgers", title}};
    for (const auto& [needed, says] : cases) {
        read(R"("PowerUps": [{"uid": "pu_patience", "type": "powerup", "unlock_requirement": [")" + std::string(needed) + R"("]}])");
        open();
        EXPECT_TRUE(shows(says)) << needed;
        paper().close();
    }
}

TEST_F(NewspaperTest, AnUpgradeForCoinsAndGemsTakesBothOrNothingAndOneForEitherIsForTheStore) {
    const auto offer = [this](const char* cost) {
        read(R"("UpgradeSet": [{"uid": "up_only", "type": "MACHINE", "land": ["land001"], "sets": ["up_one"], "title": "Only"}],
                "Upgrade": [{"uid": "up_one", "title": "One", "cost": )" +
             std::string(cost) + R"(, "reward": ["1*pu_patience"]}])");
        for (const auto* const set : world().metaData->all<content::UpgradeSetVO>())
            values().setPlayerScalar(set->uid, set->uid == "up_only" ? 0 : static_cast<double>(set->sets.size()));
        open();
        tap(upgrades);
    };
    values().setPlayerScalar("ps_softCash", 50);
    values().setPlayerScalar("ps_hardCash", 1);
    offer(R"(["50*ps_softCash", "2*ps_hardCash"])");
    tap("s_upgrade");
    EXPECT_EQ(has("up_only"), 0);
    EXPECT_EQ(has("ps_softCash"), 50);
    store::PopupMinimumPurchase::getInstance(world()).close();
    values().setPlayerScalar("ps_hardCash", 2);
    platform->step(1000);  // he sees the price again
    tap("s_upgrade");
    EXPECT_EQ(has("up_only"), 1);
    EXPECT_EQ(has("ps_softCash"), 0);
    EXPECT_EQ(has("ps_hardCash"), 0);
    EXPECT_TRUE(shows(world().metaData->getStringValue("s_max_upgrade")));
    tap("s_upgrade");
    EXPECT_EQ(has("up_only"), 1);
    auto& store = store::PopupStore::getInstance(world());
    tap(powerUps);
    tap(upgrades);
    EXPECT_TRUE(clips::FindChild::byName("s_more_options", platform->stage.get())) << "also when there is nothing to recommend";
    tap("s_more_options", 3000);
    EXPECT_TRUE(store.isVisible());
    store.close();

    values().setPlayerScalar("ps_softCash", 500);
    offer(R"(["50*ps_softCash|2*ps_hardCash"])");
    tap("s_upgrade");
    EXPECT_EQ(has("up_only"), 0);
    tap("s_more_options", 3000);
    EXPECT_FALSE(paper().isOpen());
    EXPECT_TRUE(store.isVisible());
}

TEST_F(NewspaperTest, GoalsAreCollectedOneByOneAndLeavingLosesNone) {
    const double coins = has("ps_softCash"), gems = has("ps_hardCash");
    for (const char* const goal : {"goal_burgers", "goal_happy"}) values().setPlayerScalar(goal, guide::GrindableGoalBase::COMPLETE);
    open();
    ASSERT_EQ(world().grindableGoals->getCompletedGoals().size(), 2u);
    tap(goals, 2500);
    EXPECT_EQ(world().grindableGoals->getCompletedGoals().size(), 1u);
    tap(powerUps, 5000);
    EXPECT_EQ(world().grindableGoals->getCompletedGoals().size(), 1u);
    tap(goals, 12000);
    EXPECT_TRUE(world().grindableGoals->getCompletedGoals().empty());
    const double earned = has("ps_softCash") + has("ps_hardCash") - coins - gems;
    tap(powerUps);
    tap(goals, 12000);
    EXPECT_GT(earned, 0);
    EXPECT_EQ(has("ps_softCash") + has("ps_hardCash") - coins - gems, earned) << "once";
}

TEST_F(NewspaperTest, AGoalThatWasCollectedHereOpensNoPopupOfItsOwn) {
    for (const char* const goal : {"goal_burgers", "goal_happy"}) values().setPlayerScalar(goal, guide::GrindableGoalBase::COLLECTED);
    world().grindableGoals->refreshActiveGoals();
    values().setPlayerScalar("ps_softCash", 1000);
    open();
    values().setPlayerScalar("ps_softCash", 400);
    ASSERT_EQ(world().grindableGoals->getCompletedGoals().size(), 1u);
    tap(goals, 12000);
    ASSERT_TRUE(world().grindableGoals->getCompletedGoals().empty());
    paper().close();
    platform->step(3000);
    EXPECT_FALSE(guide::GrindableGoalsView::getInstance(world()).isOpen());
}

TEST_F(NewspaperTest, ThePriceOfAPowerUpFollowsTheSaleWhileItIsRead) {
    const std::int64_t now = world().serverClock->curServerTimeMS();
    read(R"("Constants": [{"uid": "c_powerup_boost_sale_start_end_time", "value": ")" + std::to_string(now - 1000) + "-" +
         std::to_string(now + 30000) + R"("}])");
    open();
    EXPECT_TRUE(shows("90"));
    platform->step(40000);
    EXPECT_FALSE(shows("90"));
}

TEST_F(NewspaperTest, TheBoardSharesItsClipWithThePaper) {
    NewspaperEventHandler::show(world());
    platform->step(1500);
    EXPECT_TRUE(shows(world().metaData->getStringValue("s_bulletinboard_title")));
    NewspaperEventHandler::getInstance(world()).close();
    open();
    EXPECT_FALSE(shows(world().metaData->getStringValue("s_bulletinboard_title")));
    EXPECT_FALSE(shows(world().metaData->getStringValue("s_newspaper_tab_bundle"))) << "there is none";
}

// Machines, power-ups and ingredients, each with a row of its own.
TEST_F(NewspaperTest, TheBoardSellsAtThePriceThatItNames) {
    read(R"("PowerUps": [
        {"uid": "app_box", "equip_type": "typ_supplies_storage", "upgrade_seq": "1", "cost": "40", "currency": "ps_hardCash"},
        {"uid": "pow_spoon", "qty_per_buy": "3", "cost": "7"},
        {"uid": "pi_salt", "qty_per_buy": "2", "cost": "9", "currency": "ps_hardCash"}])");
    auto& board = NewspaperEventHandler::getInstance(world());
    const auto picture = stage::Container::make("announce1");
    const auto buy = [&](const char* item) {
        NewspaperEventHandler::show(world());
        platform->step(1500);
        board.selectRowData(*world().metaData->find(item), *picture);
        platform->step(1500);
        store::PopupMarketBuy::getInstance(world()).selectItem("btn_buy");
        platform->step(1500);
        EXPECT_FALSE(store::PopupMarketBuy::getInstance(world()).isOpen()) << item;
        store::PopupMinimumPurchase::getInstance(world()).close();
        board.close();
    };
    values().setPlayerScalar("ps_softCash", 7);
    values().setPlayerScalar("ps_hardCash", 48);
    const int energy = world().timedResources->max();
    buy("app_box");
    EXPECT_EQ(values().getPlayerString("typ_supplies_storage"), "app_box");
    EXPECT_EQ(world().timedResources->max(), energy + 30);
    buy("pow_spoon");
    EXPECT_EQ(has("pow_spoon"), 3);
    EXPECT_EQ(has("ps_softCash"), 0);
    buy("pi_salt");
    EXPECT_EQ(has("pi_salt"), 0) << "one gem is missing";
    EXPECT_EQ(has("ps_hardCash"), 8);
}

}  // namespace
}  // namespace newspaper
