// The popups around a level, in the whole game.
#include <fmt/format.h>

#include "assets/simple_assets.h"
#include "assets/ui_factory.h"
#include "base/has.h"
#include "base/numbers.h"
#include "clips/find_child.h"
#include "content/meta_data.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/level_rows.h"
#include "content/rows/rule_rows.h"
#include "content/rows/tutorial_rows.h"
#include "content/rows/upgrade_rows.h"
#include "content/scalar_util.h"
#include "debug/kitchen_bot.h"
#include "debug/level_jump.h"
#include "guide/grindable_goals_controller.h"
#include "guide/grindable_goals_view.h"
#include "guide/popup_collections.h"
#include "guide/popup_collections_tips.h"
#include "guide/popup_story_chat.h"
#include "guide/stories.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/customer_model.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/kitchen_view.h"
#include "kitchen/machines/machine_controller.h"
#include "kitchen/machines/product_factory.h"
#include "kitchen/rules/level_model.h"
#include "kitchen/rules/power_up_controller.h"
#include "levels/popup_coming_soon.h"
#include "levels/popup_game_quit.h"
#include "levels/popup_last_chance.h"
#include "levels/popup_level_fail.h"
#include "levels/popup_level_goals.h"
#include "levels/popup_level_start.h"
#include "levels/popup_level_success.h"
#include "levels/popup_pause.h"
#include "levels/popup_player_frustration.h"
#include "map/locations.h"
#include "map/map_view.h"
#include "map/popup_toll_gate.h"
#include "map/worlds.h"
#include "reel/anim_control.h"
#include "screens/view_master.h"
#include "store/popup_buy_supplies.h"
#include "store/popup_minimum_purchase.h"
#include "store/popup_purchase_prompt.h"
#include "store/popup_store.h"
#include "store/upgrades.h"
#include "tests/game/game_test.h"

namespace levels {
namespace {

constexpr const char* uid = "land001_lvl0003";
constexpr int lost = 20, won = 2000;  // coins

struct LevelPopupsTest : game::GameTest {
    LevelPopupsTest() { start(); }
    kitchen::KitchenController& controller() const { return *world().kitchenController; }
    double has(const std::string& value) const { return values().getPlayerScalar(value); }
    template <class Popup>
    Popup& popup() const {
        return Popup::getInstance(world());
    }
    template <class Popup>
    bool tap(const char* button, int after = 1200) {
        const bool counted = popup<Popup>().selectItem(button);
        platform->step(after);
        return counted;
    }
    // Until the goals have gone.
    void play() {
        debug::jumpToLevel(world(), uid);
        ASSERT_TRUE(wait(PopupLevelGoals::EVT_POPUP_DONE));
    }
    void end(int coins) {
        controller().kitchen()->lootDrops->setLootDropAmount("ps_softCash", coins);
        controller().kitchen()->level->doPostLevelEnd();
        platform->step(1200);
    }
};

TEST_F(LevelPopupsTest, TheSameButtonStartsTheLevelOnceThereIsEnoughEnergy) {
    values().setPlayerScalar("ps_supplies", 4);
    values().setPlayerScalar("ps_hardCash", 100);
    debug::jumpToLevel(world(), uid, true);
    platform->step(1000);
    tap<PopupLevelStart>("s_levelstart_play");
    ASSERT_TRUE(popup<store::PopupBuySupplies>().isVisible());
    EXPECT_TRUE(popup<PopupLevelStart>().isVisible());
    EXPECT_EQ(has("ps_supplies"), 4);
    tap<store::PopupBuySupplies>("btn_buy");
    const double full = has("ps_supplies");
    tap<PopupLevelStart>("s_levelstart_play", 10);
    tap<PopupLevelStart>("s_levelstart_play", 10);
    ASSERT_TRUE(count("kitchen_init_complete") > 0 || wait("kitchen_init_complete"));
    EXPECT_EQ(has("ps_supplies"), full - world().mapLocations->getLevelStartSupplyCost());
}

TEST_F(LevelPopupsTest, EnterPressesTheButtonThatGoesOnUnlessSomebodyTypesAndBuysNothing) {
    const auto enter = [this] {
        platform->stage->keyPressed(stage::keys::enter, 0);
        platform->stage->keyReleased(stage::keys::enter, 0);
        platform->step(1500);
    };
    enter();
    EXPECT_FALSE(world().viewMaster->popupShowing()) << "the map has no such button";
    debug::jumpToLevel(world(), uid, true);
    platform->step(1500);
    const auto field = stage::TextField::make();
    field->input = true;
    platform->stage->addChild(field);
    platform->stage->setFocus(field);
    enter();
    EXPECT_TRUE(popup<PopupLevelStart>().isVisible());
    platform->stage->setFocus(nullptr);
    values().setPlayerScalar("ps_supplies", 4);
    values().setPlayerScalar("ps_hardCash", 100);
    enter();
    ASSERT_TRUE(popup<store::PopupBuySupplies>().isVisible());
    enter();
    EXPECT_EQ(has("ps_hardCash"), 100) << "it buys nothing";
    tap<store::PopupBuySupplies>("btn_close");
    values().setPlayerScalar("ps_supplies", 50);
    enter();
    ASSERT_TRUE(controller().kitchen() || waitForKitchen());
    platform->step(8000);
    PopupPause::show(world());
    platform->step(1500);
    enter();
    EXPECT_TRUE(controller().playing());
    end(won);
    platform->step(3000);
    enter();
    EXPECT_TRUE(wait("map.shown") || world().viewMaster->isViewShowing("mapView"));
}

TEST_F(LevelPopupsTest, TheCardTellsAllThatALevelTakesAndWhenMoreBoostsCome) {
    const auto open = [this](const char* level) {
        debug::jumpToLevel(world(), level, true);
        platform->step(1500);
    };
    const auto shown = [this](const char* part, const char* text) -> std::string {
        const auto* const place = clips::FindChild::byName<stage::Container>(part, platform->stage.get());
        const auto* const field = clips::FindChild::byName<stage::TextField>(text, place);
        return place && place->visible && field ? field->text() : "";
    };
    open("land001_lvl0002");
    EXPECT_EQ(shown("star_order1", "txt_goal"), "");
    EXPECT_THAT(shown("btn_boost1", "txt_opens"), testing::HasSubstr("3"));
    tap<PopupLevelStart>("btn_close");
    open("land001_lvl0005");
    EXPECT_EQ(shown("star_order1", "txt_goal"), "+ 3");
    EXPECT_EQ(shown("star_order2", "txt_goal"), "");
    EXPECT_THAT(shown("btn_boost3", "txt_opens"), testing::HasSubstr("6"));
    tap<PopupLevelStart>("btn_close");
    open("land001_lvl0002");
    EXPECT_EQ(shown("btn_boost1", "txt_opens"), "") << "he has been there";
    tap<PopupLevelStart>("btn_close");
    open("land002_lvl0009");
    EXPECT_EQ(shown("btn_boost4", "txt_opens"), "") << "he has had four boosts: this level has no use for one of them";
    EXPECT_FALSE(
        clips::FindChild::byName("padlock", clips::FindChild::byName<stage::Container>("btn_boost4", platform->stage.get()))->visible);
}

TEST_F(LevelPopupsTest, WhoLeavesBeforeTheKitchenIsThereHasPaidNothing) {
    values().setPlayerScalar("ps_supplies", 5);
    debug::jumpToLevel(world(), uid, true);
    platform->step(1000);
    tap<PopupLevelStart>("s_levelstart_play", 0);
    while (!controller().inKitchen()) platform->step(1);
    EXPECT_EQ(has("ps_supplies"), 5);
    EXPECT_FALSE(controller().isAtStake());
    startAgain();
    EXPECT_EQ(has("ps_supplies"), 5);
    play();
    EXPECT_EQ(has("ps_supplies"), 0);
    EXPECT_TRUE(controller().isAtStake());
    startAgain();
    EXPECT_EQ(has("ps_supplies"), 0);
}

TEST_F(LevelPopupsTest, ABoostIsSoldOnceAndComesAlong) {
    values().setPlayerScalar("ps_softCash", 100000);
    values().setPlayerScalar("ps_hardCash", 1000);
    debug::jumpToLevel(world(), uid, true);
    values().setPlayerScalar("pu_patience", 0);
    platform->step(1000);
    tap<PopupLevelStart>("btn_boost1");
    tap<store::PopupPurchasePrompt>("purchase_btn", 10);
    tap<store::PopupPurchasePrompt>("purchase_btn");
    EXPECT_EQ(has("pu_patience"), 1);
    EXPECT_EQ(controller().activeBoosts.size(), 1u);
    tap<PopupLevelStart>("btn_boost1");
    EXPECT_TRUE(controller().activeBoosts.empty());
}

TEST_F(LevelPopupsTest, ABoostThatHasNoPlaceOnTheCardDoesntComeAlong) {
    const char* const withFourOthers = "land001_lvl0008";
    const auto& fifth = world().metaData->get<content::PowerUpsVO>("pu_energy_regen");
    const auto& level = world().metaData->get<content::LevelsVO>(withFourOthers);
    const_cast<content::LevelsVO&>(level).powerups.push_back(fifth.uid);
    values().setPlayerScalar(fifth.uid, 1);
    controller().activeBoosts = {&fifth};
    controller().boostsChosenFor = level.levelSeq;
    debug::jumpToLevel(world(), withFourOthers, true);
    platform->step(1000);
    EXPECT_TRUE(popup<PopupLevelStart>().isVisible());
    EXPECT_TRUE(controller().activeBoosts.empty());
}

TEST_F(LevelPopupsTest, TheGoalsGoByATapOrByThemselvesAndOnlyOnce) {
    for (const bool tapped : {false, true}) {
        debug::jumpToLevel(world(), uid);
        ASSERT_TRUE(wait("kitchen_init_complete"));
        platform->step(300);
        ASSERT_TRUE(popup<PopupLevelGoals>().isVisible());
        const int before = count(PopupLevelGoals::EVT_POPUP_DONE);
        EXPECT_TRUE(controller().gamePaused());
        if (tapped) {
            platform->stage->pointerPressed({30, 700});
            platform->stage->pointerReleased({30, 700});
        }
        platform->step(1000);
        EXPECT_EQ(controller().gamePaused(), !tapped);
        platform->step(6000);
        EXPECT_FALSE(controller().gamePaused());
        EXPECT_EQ(count(PopupLevelGoals::EVT_POPUP_DONE), before + 1);
    }
}

TEST_F(LevelPopupsTest, ALevelStandsStillUntilThePlayerGoesOnOrLeaves) {
    play();
    platform->step(1000);
    controller().pauseGame();
    platform->step(1000);
    const double then = controller().gameElapsedTime();
    EXPECT_GT(then, 0);
    controller().pauseGame();
    platform->step(5000);
    EXPECT_EQ(controller().gameElapsedTime(), then);
    tap<PopupPause>("s_pause_resume");
    EXPECT_FALSE(controller().gamePaused());

    platform->application->focusChanged(false);
    platform->application->focusChanged(true);
    platform->step(1000);
    tap<PopupPause>("s_pause_quit");
    tap<PopupGameQuit>("s_pause_quit_to_map_no");
    EXPECT_TRUE(popup<PopupPause>().isVisible());
    tap<PopupPause>("s_pause_quit");
    tap<PopupGameQuit>("s_pause_quit_to_map_yes", 10);
    tap<PopupGameQuit>("s_pause_quit_to_map_yes", 3000);
    EXPECT_FALSE(controller().inKitchen());
    EXPECT_FALSE(world().animControl->isPaused());
    EXPECT_FALSE(world().viewMaster->popupShowing());
}

TEST_F(LevelPopupsTest, WhoeverLooksAwayWhileAPopupLeavesFindsTheLevelPaused) {
    const auto lookAway = [this] {
        for (const bool back : {false, true, false, true}) platform->application->focusChanged(back);
        platform->step(2000);
    };
    play();
    controller().pauseGame();
    platform->step(1000);
    for (const bool guestsWereOffered : {false, true}) {
        if (guestsWereOffered) PopupLastChance::show(world(), {});
        platform->step(1000);
        guestsWereOffered ? tap<PopupLastChance>("btn_close", 200) : tap<PopupPause>("s_pause_resume", 200);
        lookAway();
        EXPECT_TRUE(popup<PopupPause>().isVisible()) << guestsWereOffered;
        EXPECT_TRUE(controller().gamePaused());
        tap<PopupPause>("s_pause_resume");
        EXPECT_FALSE(controller().gamePaused());
    }
    controller().pauseGame();
    platform->step(1000);
    tap<PopupPause>("s_pause_quit");
    tap<PopupGameQuit>("s_pause_quit_to_map_yes", 10);
    lookAway();
    EXPECT_FALSE(controller().inKitchen());
    EXPECT_FALSE(popup<PopupPause>().isOpen());
}

TEST_F(LevelPopupsTest, TheAnalyticsHearWhatWasEarnedInALevelThatIsLeft) {
    const auto recorded = [this](const char* words) {
        platform->step(4100);  // the log is written now and then
        return base::contains(platform->files->read(platform::Folder::storage, "QZ.log").value_or(""), words);
    };
    for (const auto& [level, words] : {std::pair{uid, R"("coinGoalAttained":"35")"}, {"lanterns_lvl1000", R"("orderGoalAttained":"35")"}}) {
        debug::jumpToLevel(world(), level);
        ASSERT_TRUE(wait(PopupLevelGoals::EVT_POPUP_DONE));
        controller().kitchen()->lootDrops->setLootDropAmount("ps_softCash", 35);
        controller().pauseGame();
        platform->step(1000);
        tap<PopupPause>("s_pause_quit");
        EXPECT_FALSE(recorded(words));
        tap<PopupGameQuit>("s_pause_quit_to_map_yes", 3000);
        EXPECT_TRUE(recorded(words)) << level;
    }
}

TEST_F(LevelPopupsTest, WhoeverLooksAwayDuringTheGoalsOrAShowFindsThePausePopup) {
    const auto lookAway = [this] {
        platform->application->focusChanged(false);
        platform->application->focusChanged(true);
        platform->step(8000);
        EXPECT_TRUE(popup<PopupPause>().isVisible());
        EXPECT_TRUE(controller().gamePaused());
        tap<PopupPause>("s_pause_resume", 3000);
        EXPECT_FALSE(controller().gamePaused());
    };
    debug::jumpToLevel(world(), uid);
    ASSERT_TRUE(wait("kitchen_init_complete"));
    platform->step(700);
    ASSERT_TRUE(popup<PopupLevelGoals>().isVisible());
    lookAway();

    values().setPlayerScalar("pu_heart_blast", 1);
    controller().kitchen()->powerUps->activatePowerup(world().metaData->get<content::PowerUpsVO>("pu_heart_blast"));
    platform->step(300);
    ASSERT_TRUE(controller().gamePaused());
    lookAway();
}

TEST_F(LevelPopupsTest, AWandFromThePauseKeepsTheLevelStillUntilAGuestIsChosen) {
    play();
    values().setPlayerScalar("pu_magic_wand", 2);
    const auto canChoose = [this] {
        return std::ranges::any_of(controller().kitchen()->customers->getCustomerModels(),
                                   [](const auto& guest) { return guest && guest->isWaiting(); });
    };
    for (int frame = 0; frame < 600 && !canChoose(); ++frame) platform->step(17);
    controller().pauseGame();
    platform->step(1000);
    tap<PopupPause>("btn_powerup1");
    tap<PopupPause>("s_pause_resume");
    EXPECT_FALSE(popup<PopupPause>().isOpen());
    EXPECT_TRUE(controller().gamePaused());
    controller().kitchen()->powerUps->stopAskingForCustomer();
    EXPECT_FALSE(controller().gamePaused());
    EXPECT_EQ(has("pu_magic_wand"), 2);
}

TEST_F(LevelPopupsTest, APauseSellsAndStartsOnePowerUpAndWhatWasBoughtStarts) {
    debug::jumpToLevel(world(), "land001_lvl0005");
    ASSERT_TRUE(wait(PopupLevelGoals::EVT_POPUP_DONE));
    const char *const wand = "btn_powerup1", *const blast = "btn_powerup3";
    values().setPlayerScalar("ps_hardCash", 100);
    values().setPlayerScalar("pu_magic_wand", 0);
    values().setPlayerScalar("pu_heart_blast", 1);
    for (int pause = 0; pause < 2; ++pause) {
        for (int frame = 0; frame < 400; ++frame) platform->step(50);  // there are guests, and the first one has ended
        controller().pauseGame();
        platform->step(1000);
        tap<PopupPause>(blast);
        if (pause > 0) tap<store::PopupPurchasePrompt>("purchase_btn");
        tap<PopupPause>(wand);
        EXPECT_FALSE(popup<store::PopupPurchasePrompt>().isOpen());
        tap<PopupPause>("s_pause_resume", 100);
        EXPECT_TRUE(controller().kitchen()->powerUps->isPowerUpActive("pu_heart_blast")) << pause;
        EXPECT_EQ(has("pu_heart_blast"), 0);
    }
}

TEST_F(LevelPopupsTest, GuestsFromThePauseAreSoldOnceAndComeByThemselves) {
    debug::jumpToLevel(world(), "land001_lvl0008");
    ASSERT_TRUE(wait(PopupLevelGoals::EVT_POPUP_DONE));
    values().setPlayerScalar("ps_hardCash", 100);
    controller().pauseGame();
    platform->step(1000);
    tap<PopupPause>("btn_powerup4");
    tap<store::PopupPurchasePrompt>("purchase_btn");
    EXPECT_LT(clips::FindChild::byName("btn_powerup4", world().uiFactory->getMovieClip("popup_lvl_pause").get())->alpha, 1);
    tap<PopupPause>("btn_powerup4");
    EXPECT_FALSE(popup<store::PopupPurchasePrompt>().isOpen()) << "the first ones have yet to come";
    EXPECT_EQ(controller().kitchen()->powerUps->usedPowerups, std::vector<std::string>{"pu_extra_customers"});
    const auto& guests = world().metaData->get<content::PowerUpsVO>("pu_extra_customers");
    EXPECT_EQ(has("ps_hardCash"), 100 - content::ScalarUtil::splitScalarString(guests.purchaseCost).amount);
}

TEST_F(LevelPopupsTest, TheLastChanceTellsHowMuchIsMissing) {
    const char* const withLettuce = "land001_lvl0005";
    auto& level = const_cast<content::LevelsVO&>(world().metaData->get<content::LevelsVO>(withLettuce));
    level.goal = {230, 400, 550}, level.orderGoal = {"3*i_lettuce"};
    const auto say = [this](const char* words, const char* amount) {
        return base::replaceFirst(world().metaData->getStringValue(words), "{*amount*}", amount);
    };
    struct Case {
        double stars;
        int coins;
        const char *goal, *missing;
    };
    for (const auto& [stars, coins, goal, missing] :
         {Case{0, 91, "91/230", "139"}, {1, 250, "250/400", "150"}, {3, 20, "20/230", "210"}, {3, 250, "250/230", nullptr}}) {
        values().setPlayerScalar(std::string(withLettuce) + "_stars", stars);
        debug::jumpToLevel(world(), withLettuce);
        ASSERT_TRUE(wait(PopupLevelGoals::EVT_POPUP_DONE));
        controller().kitchen()->lootDrops->setLootDropAmount("ps_softCash", coins);
        PopupLastChance::show(world(), {});
        EXPECT_EQ(clips::FindChild::byName<stage::TextField>("txt_missing", platform->stage.get())->text(),
                  (missing ? say("s_last_chance_coins", missing) + " · " : "") + say("s_last_chance_orders", "3"));
        EXPECT_EQ(clips::FindChild::byName<stage::TextField>("txt_score", platform->stage.get())->text(), goal);
        tap<PopupLastChance>("btn_close");
        controller().quitToMap();
        platform->step(3000);
    }
}

TEST_F(LevelPopupsTest, TheLastChanceTellsWhatItsGuestsAreWorth) {
    const_cast<content::PowerUpsVO&>(world().metaData->get<content::PowerUpsVO>("pu_extra_customers")).bonusAmt = 4;
    play();
    auto& level = const_cast<content::LevelsVO&>(controller().kitchen()->levelRow);
    level.goal = {120, 190, 260}, level.orders = {{"p_burger", 1}, {"p_soda", 3}};
    for (const auto& [dish, price] : {std::pair{"p_burger", "18*ps_softCash"}, {"p_soda", "6*ps_softCash"}})
        const_cast<content::ProductVO&>(world().metaData->get<content::ProductVO>(dish)).reward = {price};
    const auto expectWords = [this](int coins, const char* words, const char* worth = "") {
        SCOPED_TRACE(coins);
        controller().kitchen()->lootDrops->setLootDropAmount("ps_softCash", coins);
        PopupLastChance::show(world(), {});
        platform->step(1000);  // in its first moment it hears nothing
        const std::string four = base::replaceFirst(world().metaData->getStringValue(words), "{*guests*}", "4");
        EXPECT_EQ(clips::FindChild::byName<stage::TextField>("s_last_chance_desc", platform->stage.get())->text(),
                  base::replaceFirst(four, "{*coins*}", worth));
        tap<PopupLastChance>("btn_close");
    };
    expectWords(0, "s_last_chance_little", "36");  // nobody has paid yet, so the menu tells
    const kitchen::CustomerController& guests = *controller().kitchen()->customers;
    debug::KitchenBot bot(world());
    for (int frame = 0; guests.customersServed() < 2 && frame < 3000; ++frame) {
        bot.frame();
        platform->step(17);
    }
    ASSERT_EQ(guests.customersServed(), 2);
    const base::Hold nobodyElseIsServed = controller().pause();
    expectWords(39, "s_last_chance_little", "78");
    expectWords(40, "s_last_chance_worth", "80");
    expectWords(won, "s_last_chance_desc");  // he lacks something else
}

TEST_F(LevelPopupsTest, WhoLeavesTheGameWhileTheChefCheersKeepsWhatHeHasEarnedOnce) {
    const std::string stars = std::string(uid) + "_stars";
    const auto finish = [&](const char* device, int coins) {
        platform->device = *platform::DeviceProfile::named(device);
        startAgain();
        values().setPlayerScalar(stars, 0);
        play();
        controller().kitchen()->lootDrops->setLootDropAmount("ps_softCash", coins);
        controller().kitchen()->end();
        platform->step(300);
        EXPECT_EQ(popup<PopupLastChance>().isOpen(), coins == lost);
        return has("ps_softCash") + coins;
    };
    for (const int coins : {lost, won}) {
        SCOPED_TRACE(coins);
        for (const char* const device : {"desktop", "web", "android"}) {
            values().setPlayerScalar("ps_fails", 0);
            const double after = finish(device, coins);
            platform->application->quit();
            startAgain();
            EXPECT_EQ(has("ps_fails"), coins == lost) << device;
            EXPECT_EQ(has("ps_softCash"), after) << device;
            EXPECT_EQ(has(stars), coins == won ? 3 : 0) << device;
        }
    }

    // A phone may end the game without a word, or bring the player back.
    const double after = finish("android", won);
    platform->application->focusChanged(false);
    platform->step(1000);
    EXPECT_EQ(has("ps_softCash"), after);
    platform->application->focusChanged(true);
    platform->step(5000);
    EXPECT_TRUE(popup<PopupLevelSuccess>().isVisible());
    EXPECT_EQ(has("ps_softCash"), after);
    finish("android", lost);
    platform->application->focusChanged(false);
    platform->application->focusChanged(true);
    platform->step(1000);
    EXPECT_TRUE(popup<PopupLastChance>().isVisible());
    EXPECT_EQ(has("ps_fails"), 0);
}

TEST_F(LevelPopupsTest, AWonLevelLeadsToTheNextOne) {
    play();
    end(1000);
    ASSERT_TRUE(popup<PopupLevelSuccess>().isVisible());
    tap<PopupLevelSuccess>("s_levelsuccess_next", 3000);
    EXPECT_FALSE(controller().inKitchen());
    world().viewMaster->closePopup({}, false);  // what is offered after a win
    platform->step(5000);
    tap<guide::PopupCollectionsTips>("btn_close", 5000);  // he may have found something
    EXPECT_TRUE(popup<PopupLevelStart>().isVisible());
    EXPECT_EQ(world().currLevel, "land001_lvl0004");
}

TEST_F(LevelPopupsTest, TheKitchenKeepsItsPicturesBehindTheLastVictoryOfALand) {
    debug::jumpToLevel(world(), "land001_lvl0008");
    ASSERT_TRUE(wait(PopupLevelGoals::EVT_POPUP_DONE));
    values().setPlayerScalar("starGate_fuel_2", map::Locations::STATUS_UNLOCKED);  // so he is in the next land at once
    end(1000);
    ASSERT_TRUE(popup<PopupLevelSuccess>().isVisible());
    EXPECT_THAT(clips::FindChild::byName<stage::TextField>("txt_lvl_num", platform->stage.get())->text(), testing::HasSubstr("8"));
    EXPECT_TRUE(world().assetHash->has("img_food_hotdog"));
    tap<PopupLevelSuccess>("s_levelsuccess_next", 3000);
    world().viewMaster->closePopup({}, false);  // what is offered after a win
    platform->step(5000);
    EXPECT_FALSE(world().assetHash->has("img_food_hotdog")) << "nobody needs it in the next land";
}

TEST_F(LevelPopupsTest, TheEndOfALandIsToldBeforeItsGate) {
    debug::jumpToLevel(world(), "land002_lvl0016");
    values().setPlayerScalar("story_end_1", 0);
    ASSERT_TRUE(wait(PopupLevelGoals::EVT_POPUP_DONE));
    end(won);
    tap<PopupLevelSuccess>("s_levelsuccess_next", 5000);
    for (int offers = 0; offers < 3 && !popup<guide::PopupStoryChat>().isVisible(); ++offers) {
        world().viewMaster->closePopup({}, false);
        platform->step(1000);
    }
    ASSERT_TRUE(popup<guide::PopupStoryChat>().isVisible());
    EXPECT_FALSE(popup<map::PopupTollGate>().isOpen());
    world().stories->doAndroidFinishStory();
    platform->step(5000);
    EXPECT_TRUE(popup<map::PopupTollGate>().isVisible());
}

TEST_F(LevelPopupsTest, WhoLeavesOnceTimeIsUpHasNotEndedTheLevel) {
    debug::jumpToLevel(world(), "land001_lvl0008");
    for (int tenths = 0; tenths < 3000 && !popup<PopupLevelFail>().isVisible(); ++tenths) {
        platform->step(100);
        tap<PopupLastChance>("btn_close", 0);
        const kitchen::Kitchen* const kitchen = world().kitchenController->kitchen();
        if (!kitchen || !kitchen->view) continue;
        const bool timeIsUp = kitchen->view->door() == kitchen::KitchenView::Door::partial;
        for (const auto& guest : kitchen->customers->getCustomerModels())
            if (guest && guest->isWaiting()) guest->setCustomerPatience(timeIsUp ? 0.01 : 1000, !timeIsUp);
    }
    ASSERT_TRUE(popup<PopupLevelFail>().isVisible());
    EXPECT_EQ(clips::FindChild::byName<stage::TextField>("txt_why", platform->stage.get())->text(),
              world().metaData->getStringValue("s_fail_time"));
}

TEST_F(LevelPopupsTest, ADefeatSaysWhatEndedTheLevelAndWhatIsMissing) {
    const auto says = [this](const char* field) {
        return clips::FindChild::byName<stage::TextField>(field, platform->stage.get())->text();
    };
    for (const auto& [level, why] :
         {std::pair{"land001_lvl0003", "s_fail_time"}, {"land002_lvl0009", "s_fail_guests"}, {"land001_lvl0006", "s_fail_lost"}}) {
        debug::jumpToLevel(world(), level);
        for (int second = 0; second < 600 && !popup<PopupLevelFail>().isVisible(); ++second) {  // he serves nobody
            platform->step(1000);
            tap<PopupLastChance>("btn_close", 0);
        }
        ASSERT_TRUE(popup<PopupLevelFail>().isVisible()) << level;
        EXPECT_EQ(says("txt_why"), world().metaData->getStringValue(why)) << level;
        popup<PopupLevelFail>().close();
    }
    debug::jumpToLevel(world(), "land001_lvl0005");
    ASSERT_TRUE(wait(PopupLevelGoals::EVT_POPUP_DONE));
    end(won);
    EXPECT_EQ(says("txt_rest"), "Orders missing: 3") << "he has the coins";
}

TEST_F(LevelPopupsTest, AfterADefeatThePlayerTriesAgainOrFindsTheStartPopup) {
    play();
    const double energy = has("ps_supplies");
    end(0);
    EXPECT_EQ(has("ps_fails"), 1);
    tap<PopupLevelFail>("s_try_again", 10);
    ASSERT_TRUE(wait("kitchen_init_complete"));
    EXPECT_EQ(has("ps_supplies"), energy - world().mapLocations->getLevelStartSupplyCost());
    EXPECT_EQ(controller().attemptCount, 2);
    ASSERT_TRUE(wait(PopupLevelGoals::EVT_POPUP_DONE));
    end(0);
    EXPECT_EQ(has("ps_fails"), 2);
    tap<PopupLevelFail>("btn_close", 5000);
    EXPECT_FALSE(controller().inKitchen());
    EXPECT_TRUE(popup<PopupLevelStart>().isVisible());
}

TEST_F(LevelPopupsTest, ABoostThatIsOfferedAfterADefeatHelpsInTheNextTry) {
    world().metaData->read({content::Patch::read("test", R"({"content": {"objects": {"Constants": [
        {"uid": "c_player_frustration_lowest_level_seq", "value": "1"},
        {"uid": "c_player_frustration_recommend_fail_count", "value": "1"}]}}})")});
    play();
    const_cast<content::LevelsVO&>(controller().kitchen()->levelRow).powerups = {"pu_patience"};
    for (const char* const type : {"MACHINE", "INGREDIENT"})  // the kitchen can't get better
        for (const auto* const set : store::upgradeSetsOf(world(), type)) values().setPlayerScalar(set->uid, 9);
    values().setPlayerScalar("ps_softCash", 1000);
    end(0);
    const std::string stars = std::string(uid) + "_stars";
    values().setPlayerScalar(stars, 1);
    EXPECT_FALSE(PopupPlayerFrustration::isDue(world())) << "he has won it before";
    values().setPlayerScalar(stars, 0);
    tap<PopupLevelFail>("s_try_again");
    ASSERT_TRUE(popup<PopupPlayerFrustration>().isVisible());
    tap<PopupPlayerFrustration>("s_buy", 10);
    ASSERT_TRUE(wait(PopupLevelGoals::EVT_POPUP_DONE));
    platform->step(100);
    EXPECT_THAT(controller().kitchen()->powerUps->usedBoosts, testing::ElementsAre("pu_patience"));
}

TEST_F(LevelPopupsTest, WhatIsOfferedAfterDefeatsCanBeBoughtAndIsOfUseInThatLevel) {
    const int first = base::toInt32(world().metaData->getConstantsNumber("c_player_frustration_lowest_level_seq", 10));
    const map::Locations& journey = *world().mapLocations;
    for (const auto* level = journey.findLevelBySeq(first); level; level = journey.findNextLevelRowData(level->uid)) {
        debug::jumpToLevel(world(), level->uid);
        ASSERT_TRUE(wait(PopupLevelGoals::EVT_POPUP_DONE));
        const kitchen::Kitchen& kitchen = *controller().kitchen();
        const auto& cooked = kitchen.products->getProductComponentsByLevel();
        const auto burns = [&](const content::ProductVO* dish) {
            return dish->burnTime > 0 &&
                   std::ranges::any_of(cooked, [&](const auto& part) { return part.componentUID() == dish->component; });
        };
        kitchen.level->setLevelEnded();
        end(0);
        const auto helps = PopupPlayerFrustration::whatHelps(world());
        EXPECT_FALSE(helps.empty()) << level->uid;
        for (const content::BaseVO* const help : helps) {
            SCOPED_TRACE(level->uid + " " + help->uid);
            for (const char* const money : {"ps_softCash", "ps_hardCash"}) values().setPlayerScalar(money, 9999);
            const double owned = has(help->uid);
            if (const auto* const powerUp = dynamic_cast<const content::PowerUpsVO*>(help)) {
                EXPECT_TRUE(!base::has(powerUp->modifier, "burn_time") ||
                            std::ranges::any_of(world().metaData->all<content::ProductVO>(), burns));
                EXPECT_TRUE(level->time > 0 || !base::has(powerUp->modifier, "game_time"));
                EXPECT_TRUE(kitchen::purchasePowerUp(world(), *powerUp, powerUp->purchaseCost));
            } else {
                const auto& set = dynamic_cast<const content::UpgradeSetVO&>(*help);
                const content::UpgradeVO& next = *store::nextUpgradeOf(world(), set);
                const std::string before = content::ScalarUtil::splitScalarString(next.baseItem.front()).uid;
                const auto* const machine = world().metaData->find<content::MachineVO>(before);
                EXPECT_TRUE(machine ? kitchen.machines->getMachineModelByVO(*machine) != nullptr
                                    : std::ranges::any_of(cooked, [&](const auto& part) { return part.ingredientVO->uid == before; }));
                EXPECT_TRUE(store::buyUpgrade(world(), set, store::pricesOf(next).front(), nullptr));
            }
            EXPECT_EQ(has(help->uid), owned + 1);
        }
        popup<PopupLevelFail>().close();
        controller().quitToMap();
        platform->step(3000);
        world().scalarUtil->rewardScalars(level->firstTimeReward);  // he has won it after all
    }
}

TEST_F(LevelPopupsTest, BehindTheLastLevelWaitsWhatIsNotCompleteYet) {
    debug::openLevelsBefore(world(), world().mapLocations->getLocations().back()->levels.back());
    std::size_t levels = 0;
    for (const content::LandVO* const land : world().mapLocations->getLocations()) {
        for (const std::string& level : land->levels) values().setPlayerScalar(level + "_stars", 3);
        levels += land->levels.size();
    }
    values().setPlayerScalar("land001_lvl0002_stars", 1);
    values().setPlayerString("col_drawer", "2|0|0|0|0|0");  // collected
    values().setPlayerString("col_beach", "0|3|0|0|0|1");
    const auto shown = [this](const char* card) {
        const auto* const clip = clips::FindChild::byName<stage::Container>(card, platform->stage.get());
        return clip->visible ? clips::FindChild::byName<stage::TextField>("txt_amount", clip)->text() : "";
    };
    PopupComingSoon::show(world());
    platform->step(1000);
    EXPECT_EQ(world().scalarUtil->getScalar("tut_popup_shown_lastLevelPopup"), 1) << "a lesson may begin with it";
    EXPECT_THAT(clips::FindChild::byName<stage::TextField>("txt_won", platform->stage.get())->text(),
                testing::HasSubstr(std::to_string(levels)));
    const content::MetaData& content = *world().metaData;
    EXPECT_EQ(shown("waits_stars"), fmt::format("{}/{}", 3 * levels - 2, 3 * levels));
    EXPECT_EQ(shown("waits_finds"), fmt::format("7/{}", 5 * content.all<content::CollectionsVO>().size()));
    EXPECT_EQ(shown("waits_goals"), fmt::format("0/{}", content.all<content::GrindableGoalVO>().size()));
    EXPECT_EQ(shown("waits_cup"), "") << "nobody plays along";
    tap<PopupComingSoon>("s_back_to_map");
    values().setPlayerScalar("land001_lvl0002_stars", 3);
    PopupComingSoon::show(world());
    platform->step(1000);
    EXPECT_EQ(shown("waits_stars"), "") << "there is nothing left to do";
}

TEST_F(LevelPopupsTest, EachCardBehindTheLastLevelLeadsToWhatWaits) {
    debug::openLevelsBefore(world(), "land003_lvl0026");
    for (const content::LandVO* const land : world().mapLocations->getLocations())
        for (const std::string& level : land->levels) {
            values().setPlayerScalar(level, map::Locations::STATUS_UNLOCKED);
            values().setPlayerScalar(level + "_stars", level == "land002_lvl0009" ? 2 : 3);
        }
    world().mapView->panToLevel("land003_lvl0026");
    platform->step(2000);
    for (const std::string& goal : world().locationRow()->grindableGoals)
        values().setPlayerScalar(goal, guide::GrindableGoalBase::COLLECTED);
    const auto follow = [this](const char* card) {
        PopupComingSoon::show(world());
        platform->step(1000);
        tap<PopupComingSoon>(card, 5000);
    };
    follow("waits_stars");
    EXPECT_TRUE(popup<PopupLevelStart>().isVisible());
    EXPECT_EQ(world().currLevel, "land002_lvl0009");
    tap<PopupLevelStart>("btn_close");
    follow("waits_finds");
    EXPECT_TRUE(popup<guide::PopupCollections>().isVisible());
    tap<guide::PopupCollections>("btn_close");
    world().mapView->panToLevel("land003_lvl0026");
    platform->step(2000);
    follow("waits_goals");
    EXPECT_TRUE(popup<guide::GrindableGoalsView>().isVisible());
    EXPECT_FALSE(world().grindableGoals->getActiveGoals().empty()) << "those of another land";
    tap<guide::GrindableGoalsView>("btn_close");
    follow("waits_feasts");
    EXPECT_TRUE(world().worlds->isSpecialWorld());
}

TEST_F(LevelPopupsTest, WhoeverLosesTooOftenCanPayToPass) {
    world().metaData->read({content::Patch::read(
        "test", R"({"content": {"objects": {"Constants": [{"uid": "c_skip_level_cost", "value": "25*ps_hardCash"}]}}})")});
    play();
    values().setPlayerScalar("ps_fails", 10);
    values().setPlayerScalar("ps_hardCash", 30);
    const double tokens = has("ps_star_tokens");
    end(0);
    tap<PopupLevelFail>("btn_skip", 10);
    tap<PopupLevelFail>("btn_skip", 5000);
    EXPECT_EQ(has("ps_star_tokens"), tokens + 1);
    EXPECT_EQ(has(std::string(uid) + "_stars"), 1);
    const double reward = world().scalarUtil->getScalarTotals(world().metaData->get<content::LevelsVO>(uid).firstTimeReward, "ps_hardCash");
    EXPECT_EQ(has("ps_hardCash"), 5 + reward) << "25 less, and the first reward of the level";
    EXPECT_FALSE(controller().inKitchen());
    EXPECT_FALSE(world().mapLocations->isLockedLevel("land001_lvl0004"));
}

TEST_F(LevelPopupsTest, TheWayPastALevelIsOpenAlsoWhenItBringsNoStar) {
    world().metaData->read({content::Patch::read("test", R"({"content": {"objects": {"Constants": [
            {"uid": "c_skip_level_stars", "value": "0"}, {"uid": "c_skip_level_cost", "value": "25*ps_hardCash"}]}}})")});
    play();
    values().setPlayerScalar("ps_fails", 10);
    values().setPlayerScalar("ps_hardCash", 30);
    end(0);
    tap<PopupLevelFail>("btn_skip", 5000);
    EXPECT_EQ(has("ps_hardCash"), 5);
    EXPECT_FALSE(world().mapLocations->isLockedLevel("land001_lvl0004"));
}

// Also when he has lost so often that something else would be on offer.
TEST_F(LevelPopupsTest, WhoeverCantPayToPassGetsToTheMapAllTheSame) {
    world().metaData->read({content::Patch::read("test", R"({"content": {"objects": {"Constants": [
        {"uid": "c_player_frustration_lowest_level_seq", "value": "1"}]}}})")});
    for (const char* const way : {"btn_close", "s_minimum_purchase_earn"}) {
        play();
        values().setPlayerScalar("ps_fails", 10);
        values().setPlayerScalar("ps_hardCash", 3);
        end(0);
        tap<PopupLevelFail>("btn_skip");
        tap<store::PopupMinimumPurchase>(way, 5000);
        EXPECT_FALSE(controller().inKitchen()) << way;
        EXPECT_TRUE(popup<PopupLevelStart>().isVisible());
        EXPECT_EQ(has("ps_hardCash"), 3);
        popup<PopupLevelStart>().close();
    }
}

// Whoever just plays on would never hear of upgrades.
TEST_F(LevelPopupsTest, TheStoreComesAfterSomeLevelsAndOnceAlsoWhenSomebodyAsksForIt) {
    world().metaData->read({content::Patch::read("test", R"({"content": {"objects": {"Constants": [
        {"uid": "c_levels_to_show_bazaar_success", "value": "6"}, {"uid": "c_levels_to_show_bazaar_fail", "value": "3"},
        {"uid": "c_gacha_flag", "value": "false"}, {"uid": "c_newspaper_flag", "value": "false"}]}}})")});
    const auto storesAfter = [this](const char* level, bool won, const char* button) {
        debug::jumpToLevel(world(), level);
        EXPECT_TRUE(wait(PopupLevelGoals::EVT_POPUP_DONE));
        controller().kitchen()->level->setLevelEnded();
        controller().kitchen()->level->levelWon = won;
        end(won ? 5000 : 0);
        won ? tap<PopupLevelSuccess>(button, 4000) : tap<PopupLevelFail>(button, 4000);
        int stores = 0;
        for (; popup<store::PopupStore>().isOpen(); ++stores) tap<store::PopupStore>("btn_close", 2000);
        return stores;
    };
    for (const auto& [button, stores] :
         {std::pair{"btn_close", 0}, {"btn_close", 0}, {"btn_close", 1}, {"s_market", 1}, {"btn_close", 0}, {"s_market", 1}}) {
        EXPECT_EQ(storesAfter(uid, false, button), stores) << button;
        EXPECT_TRUE(popup<PopupLevelStart>().isVisible()) << "there the player can take another run-up";
    }
    EXPECT_EQ(storesAfter("land001_lvl0006", true, "s_levelsuccess_next"), 1);
    EXPECT_EQ(storesAfter("land001_lvl0006", true, "s_levelsuccess_next"), 0) << "it was won before";
    EXPECT_EQ(storesAfter("land001_lvl0007", true, "s_levelsuccess_next"), 0);
}

TEST_F(LevelPopupsTest, WhoGoesToTheStoreWhenItComesAnywaySeesItOnce) {
    play();
    controller().levelsFailed = 7;
    controller().kitchen()->level->setLevelEnded();
    end(0);
    popup<PopupLevelFail>().close();
    platform->step(1000);
    PopupPlayerFrustration::show(world());
    platform->step(1500);
    tap<PopupPlayerFrustration>("s_more_options", 5000);
    ASSERT_TRUE(popup<store::PopupStore>().isVisible());
    tap<store::PopupStore>("btn_close", 2500);
    EXPECT_FALSE(popup<store::PopupStore>().isOpen());
}

TEST_F(LevelPopupsTest, AFingerThatWasDownBeforeTheLastChanceCouldBeReadAnswersNothing) {
    values().setPlayerScalar("ps_hardCash", 100);
    play();
    for (const char* const button : {"s_buy_now", "btn_close"}) {
        bool answered = false;
        PopupLastChance::show(world(), [&](bool) { answered = true; });
        platform->step(700);
        const stage::Rect box = clips::FindChild::byName(button, platform->stage.get())->bounds(*platform->stage);
        const stage::Point place{box.x + box.width / 2, box.y + box.height / 2};
        platform->stage->pointerPressed(place);
        platform->step(120);
        platform->stage->pointerReleased(place);
        platform->step(1500);
        EXPECT_FALSE(answered) << button;
        popup<PopupLastChance>().close();
        platform->step(500);
    }
}

}  // namespace
}  // namespace levels
