// The feasts of the special land, in the whole game.
#include "assets/asset_manager.h"
#include "base/encoding.h"
#include "clips/find_child.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/scalar_util.h"
#include "debug/kitchen_bot.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/rules/level_model.h"
#include "levels/popup_level_end_specail_land.h"
#include "levels/popup_level_start_specail_land.h"
#include "levels/popup_pause.h"
#include "levels/popup_special_land_inventroy.h"
#include "levels/popup_special_land_reward.h"
#include "levels/popup_special_land_round_complete.h"
#include "levels/special_land_model.h"
#include "map/high_scores.h"
#include "map/locations.h"
#include "map/map_level_dots.h"
#include "map/map_view.h"
#include "map/worlds.h"
#include "screens/popup_mobile_settings.h"
#include "store/popup_buy_star_tickets.h"
#include "tests/game/game_test.h"

namespace levels {
namespace {

struct FeastTest : game::GameTest {
    FeastTest() {
        start();
        goThere();
    }
    void goThere() const {
        for (const auto& [uid, points, seconds] :
             {std::tuple{"lanterns_lvl1000", 300.0, 65}, {"lanterns_lvl1001", 330.0, 75}, {"lanterns_lvl1002", 370.0, 80}}) {
            auto& round = const_cast<content::LevelsVO&>(world().metaData->get<content::LevelsVO>(uid));
            round.goal = {points}, round.time = seconds;
        }
        world().mapLocations->setHighestLevel(6);
        world().mapView->switchWorld("lanterns");
        platform->step(3000);
    }
    double gemsForTheLand() const {
        double gems = 0;
        for (const std::string& each : world().metaData->get<content::LevelsVO>("lanterns_lvl1006").firstTimeReward)
            if (const auto reward = content::ScalarUtil::splitScalarString(each); reward.uid == "ps_hardCash") gems += reward.amount;
        return gems;
    }
    double has(const std::string& value) const { return values().getPlayerScalar(value); }
    template <class Popup>
    Popup& popup() const {
        return Popup::getInstance(world());
    }
    template <class Popup>
    void tap(const char* button, int after = 1200) const {
        ASSERT_TRUE(popup<Popup>().isOpen()) << button;
        popup<Popup>().selectItem(button);
        platform->step(after);
    }
    std::string shown(const char* text) const {
        const auto* const field = clips::FindChild::byName<stage::TextField>(text, platform->stage.get());
        return field ? field->text() : "nothing";
    }
    void begin(const char* feast) const {
        world().mapView->moveTruck(feast);
        platform->step(3000);
    }
    void take() {
        for (int impatient = 0; impatient < 2; ++impatient) tap<PopupLevelStartSpecailLand>("s_buy_now", 0);
        ASSERT_TRUE(waitForKitchen());
    }
    void cook(int coins, int millisecondsLeft = 0) const {
        platform->step(100);  // the clock runs
        world().kitchenController->endTimeExtra = millisecondsLeft;
        world().kitchenController->kitchen()->lootDrops->setLootDropAmount("ps_softCash", coins);
        world().kitchenController->kitchen()->level->levelWon = true;
        world().kitchenController->kitchen()->level->doPostLevelEnd();
        platform->step(1200);
    }
    void cookAll(int first, int second, int third) {
        for (const int coins : {first, second}) {
            cook(coins);
            tap<PopupSpecialLandRoundComplete>("s_buy_now", 0);
            ASSERT_TRUE(waitForKitchen());
        }
        cook(third);
    }
    void comeBackNextTime() const {  // two weeks and a day later it is open again
        values().setPlayerScalar("install_time", has("install_time") - 15 * 86400);
    }
    void closeLand() const {  // its week is over
        values().setPlayerScalar("install_time", static_cast<double>(world().serverClock->curServerTime() - 8 * 86400));
    }
};

TEST_F(FeastTest, ThreeRoundsFollowEachOtherAndCostOneTicket) {
    values().setPlayerScalar("ps_special_tokens", 3);
    begin("lanterns_lvl1000");
    EXPECT_EQ(shown("s_lvl_score"), "0/1,000");
    EXPECT_THAT(shown("s_lvl_time"), testing::HasSubstr("220"));
    take();
    EXPECT_EQ(has("ps_special_tokens"), 2);

    cook(400, 7400);
    EXPECT_EQ(shown("s_lvl_score"), "511/1,000");
    EXPECT_THAT(shown("s_lvl_round_time"), testing::HasSubstr("75 + 7"));
    const auto* const next = clips::FindChild::byName<stage::Clip>("round_2", platform->stage.get());
    ASSERT_TRUE(next && next->childByName("select_arrow"));
    EXPECT_FALSE(next->childByName("select_arrow")->visible);
    tap<PopupSpecialLandRoundComplete>("btn_close", 0);
    ASSERT_TRUE(waitForKitchen());
    EXPECT_EQ(world().currLevel, "lanterns_lvl1001");
    const_cast<content::LevelsVO&>(world().kitchenController->kitchen()->levelRow).specialLandSeq = 0;  // only the first round needs one
    PopupPause::show(world());
    platform->step(1000);
    EXPECT_THAT(shown("txt_lvl_num"), testing::HasSubstr("1"));
    tap<PopupPause>("s_pause_resume");

    cook(200);
    tap<PopupSpecialLandRoundComplete>("s_buy_now", 0);
    ASSERT_TRUE(waitForKitchen());
    cook(300);
    EXPECT_EQ(shown("s_lvl_score"), "1,011/1,000");
    EXPECT_EQ(shown("txt_score_2"), "200");
    EXPECT_EQ(shown("txt_points"), world().metaData->getStringValue("s_special_land_won_desc")) << "no coins: they only count as points";
    tap<PopupLevelEndSpecailLand>("s_buy_now", 6000);
    EXPECT_EQ(has("ps_special_tokens"), 2);
    EXPECT_EQ(world().highScores->getUserSpecialLandHighScore(0), 1011);
    EXPECT_FALSE(world().mapLocations->isLockedLevel("lanterns_lvl1003"));
    EXPECT_TRUE(popup<PopupLevelStartSpecailLand>().isVisible());  // the truck has gone on to the next one
}

TEST_F(FeastTest, OpensWhereTheArtOfLaterLevelsIsStillAway) {
    world().metaData->read({{"test.json", base::parseJson(R"({"content": {"objects": {"Constants": [
        {"uid": "c_use_resource_bundling", "value": "true"}, {"uid": "c_assets_levs", "value": "1|11|21"}]}}})")}});
    world().assetMgr->preloadBundles();
    platform->step(1000);
    begin("lanterns_lvl1000");
    EXPECT_TRUE(popup<PopupLevelStartSpecailLand>().isOpen());
}

TEST_F(FeastTest, ALostFeastSaysSoAndWhatWasMissing) {
    values().setPlayerScalar("ps_special_tokens", 1);
    begin("lanterns_lvl1000");
    take();
    cookAll(250, 250, 400);
    const auto* const title = clips::FindChild::byName<stage::Container>("s_spl_land_title", platform->stage.get());
    ASSERT_TRUE(title);
    EXPECT_EQ(clips::FindChild::byName<stage::TextField>("txt_label", title)->text(),
              world().metaData->getStringValue("s_special_land_lost_title"));
    EXPECT_THAT(shown("txt_points"), testing::HasSubstr("100"));
    const auto* const round = clips::FindChild::byName<stage::Clip>("round_1", platform->stage.get());
    ASSERT_TRUE(round);
    EXPECT_EQ(round->currentLabel(), "idel") << "no tick";
}

TEST_F(FeastTest, NobodyCheersARoundWithoutGuestsOrALostFeast) {
    values().setPlayerScalar("ps_special_tokens", 1);
    begin("lanterns_lvl1000");
    take();
    const auto cheers = [this](int coins) {
        const kitchen::Kitchen& kitchen = *world().kitchenController->kitchen();
        kitchen.lootDrops->setLootDropAmount("ps_softCash", coins);
        return world().kitchenController->feasts->isWorthACheer(kitchen);
    };
    const auto hasTick = [this](const char* round) {
        const auto* const course = clips::FindChild::byName<stage::Clip>(round, platform->stage.get());
        const auto* const tick = clips::FindChild::byName("tick", course);
        return tick && tick->visible;
    };
    EXPECT_TRUE(cheers(1));
    EXPECT_FALSE(cheers(0));
    cook(0);
    EXPECT_FALSE(hasTick("round_1"));
    tap<PopupSpecialLandRoundComplete>("s_buy_now", 0);
    ASSERT_TRUE(waitForKitchen());
    cook(500);
    EXPECT_FALSE(hasTick("round_1"));
    EXPECT_TRUE(hasTick("round_2"));
    tap<PopupSpecialLandRoundComplete>("s_buy_now", 0);
    ASSERT_TRUE(waitForKitchen());
    EXPECT_FALSE(cheers(500));
    EXPECT_TRUE(cheers(501));
}

TEST_F(FeastTest, WhoSavesMoreThanARoundLastsKeepsAllOfIt) {
    values().setPlayerScalar("ps_special_tokens", 1);
    begin("lanterns_lvl1000");
    take();
    cook(400, 69000);
    tap<PopupSpecialLandRoundComplete>("s_buy_now", 0);
    ASSERT_TRUE(waitForKitchen());
    debug::KitchenBot bot(world());
    while (!bot.result()) {
        platform->step(17);
        bot.frame();
    }
    EXPECT_GT(world().kitchenController->endTimeExtra, 80000);
}

TEST_F(FeastTest, OnlyABetterFeastCounts) {
    const struct {
        int third, best;
        bool opensNext;
    } feasts[] = {{500, 0, false}, {501, 1001, true}, {450, 1001, true}, {600, 1100, true}};
    for (const auto& [third, best, opensNext] : feasts) {
        values().setPlayerScalar("ps_special_tokens", 1);
        begin("lanterns_lvl1000");
        take();
        cookAll(250, 250, third);
        tap<PopupLevelEndSpecailLand>("s_buy_now", 6000);
        popup<PopupLevelStartSpecailLand>().close();
        EXPECT_EQ(world().highScores->getUserSpecialLandHighScore(0), best) << third;
        EXPECT_EQ(world().mapLocations->isLockedLevel("lanterns_lvl1003"), !opensNext) << third;
    }
}

TEST_F(FeastTest, WithoutTicketsTheyAreSoldFirst) {
    values().setPlayerScalar("ps_hardCash", 100);
    values().setPlayerScalar("ps_special_tokens", 0);
    begin("lanterns_lvl1000");
    tap<PopupLevelStartSpecailLand>("s_buy_now");
    tap<store::PopupBuyStarTickets>("purchase_btn", 2000);
    const double pack = world().metaData->getConstantsNumber("c_special_ticket_amount");
    EXPECT_EQ(shown("txt_token"), world().metaData->getStringValue("s_special_land_Inventory_special_tokens"));
    EXPECT_EQ(has("ps_special_tokens"), pack);
    take();
    EXPECT_EQ(has("ps_special_tokens"), pack - 1);
}

TEST_F(FeastTest, AWonFeastHasItsTickAndTicketsAreForFunOnceAllPrizesAreWon) {
    const auto tick = [this] { return clips::FindChild::byName("feast_won", world().levelDots->getLevelDot("lanterns_lvl1000")); };
    const auto plus = [this] {
        const auto* const counter = clips::FindChild::byName<stage::Container>("hud_btn_spl_token", platform->stage.get());
        return clips::FindChild::byName("plus_sign", counter);
    };
    EXPECT_FALSE(tick()->visible);
    EXPECT_TRUE(plus()->visible);
    for (int feast = 0; feast < 3; ++feast) world().highScores->setUserSpecialLandHighScore(2000, feast);
    world().kitchenController->feasts->claimReward();
    world().mapView->showMap();
    platform->step(3000);
    EXPECT_TRUE(tick()->visible);
    EXPECT_TRUE(plus()->visible) << "who likes feasts buys more";
    begin("lanterns_lvl1000");
    tap<PopupLevelStartSpecailLand>("s_buy_now");
    EXPECT_EQ(shown("s_star_ticket_purchase_desc"), world().metaData->getStringValue("s_special_token_for_fun"));
}

TEST_F(FeastTest, WhoLeavesOrEndsTheGameInTheMiddleHasLostTheFeastButNothingElse) {
    values().setPlayerScalar("ps_special_tokens", 5);
    for (const bool killed : {false, true}) {
        const double before = has("ps_special_tokens");
        begin("lanterns_lvl1000");
        take();
        cook(900);
        tap<PopupSpecialLandRoundComplete>("s_buy_now", 0);
        ASSERT_TRUE(waitForKitchen());
        if (killed) {
            startAgain();
            goThere();
        } else {
            world().kitchenController->quitToMap();
            platform->step(3000);
        }
        EXPECT_EQ(has("ps_special_tokens"), before - 1);
        EXPECT_EQ(world().highScores->getUserSpecialLandHighScore(0), 0);
        EXPECT_FALSE(world().mapView->isTruckMoving());
    }
    begin("lanterns_lvl1000");
    EXPECT_TRUE(popup<PopupLevelStartSpecailLand>().isVisible());
}

TEST_F(FeastTest, TheLandClosesAndThePlayerGoesHomeWithHisBag) {
    const std::pair<const char*, std::function<void()>> moments[] = {
        {"on the map", [this] { closeLand(); }},
        {"and opens again while nobody looks", [this] { comeBackNextTime(); }},
        {"under a popup",
         [this] {
             screens::PopupMobileSettings::show(world());
             platform->step(1000);
             closeLand();
             platform->step(3000);
             EXPECT_FALSE(popup<PopupSpecialLandInventroy>().isOpen());
             popup<screens::PopupMobileSettings>().close();
         }},
        {"while a feast is cooked",
         [this] {
             values().setPlayerScalar("ps_special_tokens", 1);
             begin("lanterns_lvl1000");
             take();
             closeLand();
             platform->step(3000);
             EXPECT_FALSE(popup<PopupSpecialLandInventroy>().isOpen());
             world().kitchenController->quitToMap();
         }},
    };
    const double firstDay = has("install_time");
    for (const auto& [when, close] : moments) {
        SCOPED_TRACE(when);
        values().setPlayerScalar("install_time", firstDay);
        if (world().worlds->isNormalWorld()) goThere();
        close();
        platform->step(4000);
        EXPECT_EQ(shown("txt_titel"), world().metaData->getStringValue("s_special_tokens"));
        tap<PopupSpecialLandInventroy>("s_ok", 5000);
        EXPECT_TRUE(world().worlds->isNormalWorld());
        EXPECT_TRUE(world().mapView->isMapInView());
        EXPECT_FALSE(world().mapView->isTruckMoving());
    }
}

TEST_F(FeastTest, EachTimeBeginsAnewOnceTheRewardOfTheLastOneWasTaken) {
    const auto winAll = [this] {
        world().highScores->setUserSpecialLandHighScore(2000, 2);
        world().mapLocations->setHighestLevel(1006);
    };
    const auto expectAllNew = [this] {
        EXPECT_EQ(world().currLevel, "lanterns_lvl1000");
        EXPECT_EQ(world().highScores->getUserSpecialLandHighScore(2), 0);
    };
    const double gems = has("ps_hardCash");
    winAll();
    comeBackNextTime();
    startAgain();
    platform->step(4000);
    tap<PopupSpecialLandReward>("btn_close");
    EXPECT_EQ(has("ps_hardCash"), gems + gemsForTheLand());
    goThere();
    expectAllNew();

    winAll();
    world().kitchenController->feasts->claimReward();
    world().mapView->switchWorld({});
    platform->step(3000);
    comeBackNextTime();  // the map stays open until then
    goThere();
    expectAllNew();
}

TEST_F(FeastTest, TheLandThanksOnceForItsLastFeast) {
    values().setPlayerScalar("ps_special_tokens", 5);
    const double gems = has("ps_hardCash");
    world().mapLocations->unlockLevel("lanterns_lvl1006", map::Locations::STATUS_UNLOCKED);
    for (const int coins : {1000, 1200}) {
        begin("lanterns_lvl1006");
        take();
        cookAll(coins, coins, coins);
        popup<PopupLevelEndSpecailLand>().selectItem("s_buy_now");
        platform->step(10);
        if (coins == 1000) startAgain();  // before he could take it
        platform->step(4000);
        if (coins == 1000) {
            EXPECT_EQ(has("ps_hardCash"), gems);
            tap<PopupSpecialLandReward>("btn_close");
            goThere();
        }
        EXPECT_FALSE(popup<PopupSpecialLandReward>().isOpen());
        EXPECT_EQ(has("ps_hardCash"), gems + gemsForTheLand());
    }
}

}  // namespace
}  // namespace levels
