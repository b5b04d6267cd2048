// The side goals of the lands, in the whole game.
#include <set>

#include "clips/find_child.h"
#include "content/meta_data.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/level_rows.h"
#include "content/rows/tutorial_rows.h"
#include "debug/level_jump.h"
#include "guide/grindable_goals_controller.h"
#include "guide/grindable_goals_view.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/customer_model.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/kitchen_state_machine.h"
#include "kitchen/machines/product_factory.h"
#include "kitchen/rules/level_model.h"
#include "map/locations.h"
#include "map/map_panels.h"
#include "map/map_view.h"
#include "newspaper/popup_news_paper.h"
#include "tests/game/game_test.h"

namespace guide {
namespace {

using testing::ElementsAre;

struct LandGoalsTest : game::GameTest {
    GrindableGoalsController& goals() const { return *world().grindableGoals; }
    kitchen::Kitchen& kitchen() const { return *world().kitchenController->kitchen(); }
    double stateOf(const char* goal) const { return values().getPlayerScalar(goal); }

    void open(const char* level) {
        debug::jumpToLevel(world(), level);
        ASSERT_TRUE(wait("kitchen_init_complete"));
        kitchen().stateMachine->destroy();  // guests come only when the test asks for them
    }
    // Goals of the first land that the content hasn't got.
    struct Goal {
        std::string uid, type;
        std::vector<std::string> wanted;
    };
    void play(const std::vector<Goal>& rows) {
        base::Value texts = base::Value::list(), table = base::Value::list();
        for (const Goal& goal : rows) {
            base::Value wanted = base::Value::list();
            for (const std::string& entry : goal.wanted) wanted.push(entry);
            table.push(base::Value::record({{"uid", goal.uid},
                                            {"goal_type", goal.type},
                                            {"goal_param", wanted},
                                            {"complete_reward", base::Value::list({"7*ps_softCash"})}}));
            texts.push(goal.uid);
        }
        const base::Value land = base::Value::record({{"uid", "land_test"}, {"grindable_goals", texts}});
        const base::Value objects = base::Value::record({{"GrindableGoal", table}, {"Land", base::Value::list({land})}});
        const base::Value file = base::Value::record({{"content", base::Value::record({{"objects", objects}})}});
        world().metaData->read({content::Patch::read("test", base::writeJson(file))});
        goals().refreshActiveGoals(world().metaData->get<content::LandVO>("land_test"));
    }
    std::vector<double> amounts() const {
        std::vector<double> all;
        for (const auto& goal : goals().getActiveGoals()) all.push_back(goal->getGoalCurrAmount());
        return all;
    }
};

TEST_F(LandGoalsTest, DishesCountByWhatIsInThemInWhateverLayer) {
    start();
    open("land001_lvl0008");
    play({{"any", "make", {"amount=9"}}, {"cheese", "trash", {"amount=9", "product=*|i_cheese"}}});
    const auto dish = [this](const char* order, const std::vector<std::string>& toppings) {
        return std::move(kitchen().products->createProductFromIngredients(order, toppings)[0]);
    };
    for (const auto& product : {dish("p_deluxe_burger", {}), dish("p_garden_burger", {}), dish("p_fries", {})}) {
        goals().trackMakeProduct(*product);
        goals().trackTrashProduct(*product);
    }
    EXPECT_THAT(amounts(), ElementsAre(3, 1));
}

TEST_F(LandGoalsTest, OnlyGuestsWithEnoughHeartsAreHappyOnes) {
    start();
    open("land001_lvl0008");
    play({{"happy", "serve", {"amount=9", "hearts=2.5"}}, {"marco", "customer_angry", {"amount=9", "customer=cust_marco"}}});
    const auto guest = [this](const char* uid, double heartsLost) {
        const int slot = kitchen().customers->makeCustomer(true, {}, uid);
        for (int i = 0; i < 600 && !(kitchen().customers->getCustomer(slot) && kitchen().customers->getCustomer(slot)->isWaiting()); ++i)
            platform->step(17);
        const auto sitting = kitchen().customers->getCustomer(slot);
        if (heartsLost > 0) sitting->modifierList->addModifier("customer_heart", -heartsLost);
        return sitting;
    };
    guest("cust_anna", 0)->serveOrder();
    guest("cust_ben", 1)->serveOrder();
    EXPECT_THAT(amounts(), ElementsAre(1, 0));
    guest("cust_rosa", 3);
    guest("cust_marco", 3);
    platform->step(5000);
    EXPECT_THAT(amounts(), ElementsAre(1, 1));
}

TEST_F(LandGoalsTest, SpentCoinsCountAndEarnedOnesDont) {
    start();
    values().setPlayerScalar("ps_softCash", 1000);
    play({{"spend", "track_scalar", {"amount=-500", "scalar=ps_softCash"}}});
    for (const int coins : {800, 900, 601}) values().setPlayerScalar("ps_softCash", coins);
    EXPECT_THAT(amounts(), ElementsAre(-499));
    EXPECT_EQ(stateOf("spend"), GrindableGoalBase::INCOMPLETE);
    values().setPlayerScalar("ps_softCash", 600);
    EXPECT_EQ(stateOf("spend"), GrindableGoalBase::COMPLETE);
    queue().sendQueuedCommands();
    EXPECT_THAT(problems(), testing::IsEmpty()) << "the server finds it right, too";
}

TEST_F(LandGoalsTest, AGoalThatNeedsAnotherOneCompletesAtTheSameMomentAndOnce) {
    start();
    play(
        {{"first", "use", {"amount=1"}}, {"second", "have_scalar", {"2*first"}}, {"third", "track_scalar", {"amount=2", "scalar=second"}}});
    keys.clear();
    goals().trackUseMachine(content::MachineVO());
    EXPECT_EQ(count("grindable_goal_completed"), 3);
    for (const char* const goal : {"first", "second", "third"}) EXPECT_EQ(stateOf(goal), GrindableGoalBase::COMPLETE) << goal;
}

// One that is locked holds up those of its type before it. "Make 15 sundaes" would stop as soon as it comes into the list.
TEST_F(LandGoalsTest, NoGoalStopsTheOthersOnceOneHasBeenCollected) {
    start();
    for (const auto* const land : world().metaData->all<content::LandVO>())
        for (const std::string& collected : land->grindableGoals) {
            world().mapLocations->setHighestLevel(world().metaData->get<content::LevelsVO>(land->levels.front()).levelSeq);
            values().setPlayerScalar(collected, GrindableGoalBase::COLLECTED);
            goals().refreshActiveGoals(*land);
            values().setPlayerScalar(collected, GrindableGoalBase::INCOMPLETE);
            std::set<std::string> types;
            for (const auto& goal : goals().getActiveGoals())
                EXPECT_TRUE(types.insert(goal->goalVO.goalType).second || goal->isUnlocked()) << goal->goalVO.uid;
        }
}

TEST_F(LandGoalsTest, ALandTellsWhatItStillHasInStore) {
    start();
    play({{"a", "make", {"amount=1"}}, {"b", "use", {"amount=1"}}, {"c", "make", {"amount=1"}}, {"d", "make", {"amount=1"}}});
    values().setPlayerScalar("a", GrindableGoalBase::COLLECTED);
    const auto count = [this](const char* type) { return goals().getGoalsByType("land_test", type).size(); };
    EXPECT_EQ(count("make"), 2);
    EXPECT_EQ(count(""), 3);
    EXPECT_EQ(count("trash"), 0);
}

TEST_F(LandGoalsTest, AMistakeInOneGoalCostsNoOther) {
    start();
    play({{"odd", "dance", {}}, {"worse", "make", {"amount"}}, {"good", "make", {"amount=1"}}});
    ASSERT_EQ(goals().getActiveGoals().size(), 1);
    EXPECT_EQ(goals().getActiveGoals()[0]->goalVO.uid, "good");
}

TEST_F(LandGoalsTest, WhoClosesTheListAfterARewardWorksOnTheNextGoal) {
    start();
    const auto active = [this] {
        std::vector<std::string> uids;
        for (const auto& goal : goals().getActiveGoals()) uids.push_back(goal->goalVO.uid);
        return uids;
    };
    ASSERT_THAT(active(), ElementsAre("goal_burgers", "goal_happy", "goal_clean"));
    values().setPlayerScalar("goal_burgers", GrindableGoalBase::COMPLETE);
    GrindableGoalsView::show(world());
    platform->step(2500);
    ASSERT_EQ(stateOf("goal_burgers"), GrindableGoalBase::COLLECTED);
    GrindableGoalsView::getInstance(world()).selectItem("btn_close");
    platform->step(1000);
    EXPECT_THAT(active(), ElementsAre("goal_happy", "goal_clean", "goal_spend"));
    GrindableGoalsView::show(world());
    platform->step(1000);
    EXPECT_EQ(clips::FindChild::countDuplicates("goal_meter", world().topLayer.get()), 3) << "and the list shows no other";
}

TEST_F(LandGoalsTest, WhatIsDueWhileTheListLeavesWaitsForTheNextLook) {
    start();
    values().setPlayerScalar("goal_burgers", GrindableGoalBase::COMPLETE);
    auto& paper = newspaper::PopupNewsPaper::getInstance(world());
    const auto closeBeforeItIsPaid = [this](screens::ClipEventHandler& popup) {
        platform->step(1800);
        popup.selectItem("btn_close");
        platform->step(1500);
        EXPECT_FALSE(popup.isOpen());
        EXPECT_EQ(stateOf("goal_burgers"), GrindableGoalBase::COMPLETE);
    };
    GrindableGoalsView::show(world());
    closeBeforeItIsPaid(GrindableGoalsView::getInstance(world()));
    paper.open("GOAL");
    closeBeforeItIsPaid(paper);
    paper.open("GOAL");
    platform->step(2500);
    EXPECT_EQ(stateOf("goal_burgers"), GrindableGoalBase::COLLECTED);
}

TEST_F(LandGoalsTest, TheListStaysWithTheLandThatItHasOpenedOn) {
    start();
    world().mapLocations->setHighestLevel(12);
    world().mapPanels->panToLocation("land002");
    platform->step(3000);
    values().setPlayerScalar("goal_burgers", GrindableGoalBase::COMPLETE);
    GrindableGoalsView::show(world());
    platform->step(15000);
    ASSERT_EQ(stateOf("goal_burgers"), GrindableGoalBase::COLLECTED);
    EXPECT_EQ(goals().getActiveGoals().at(0)->goalVO.uid, "goal_happy");
    GrindableGoalsView::getInstance(world()).selectItem("btn_close");
    platform->step(1000);
    GrindableGoalsView::show(world());
    platform->step(1000);
    EXPECT_NE(goals().getActiveGoals().at(0)->goalVO.uid, "goal_happy") << "nothing waits there any more";
}

TEST_F(LandGoalsTest, ARewardFromAFeastWaitsUntilThePlayerIsHome) {
    start();
    world().mapLocations->setHighestLevel(6);
    world().mapView->switchWorld("lanterns");
    platform->step(3000);
    values().setPlayerScalar("goal_burgers_make", 20);
    goals().refreshActiveGoals(world().metaData->get<content::LandVO>("land001"));
    platform->step(1000);
    EXPECT_EQ(stateOf("goal_burgers"), GrindableGoalBase::COMPLETE);
    EXPECT_FALSE(GrindableGoalsView::getInstance(world()).isOpen());
    world().mapView->switchWorld("");
    platform->step(6000);
    EXPECT_TRUE(GrindableGoalsView::getInstance(world()).isOpen());
    EXPECT_EQ(stateOf("goal_burgers"), GrindableGoalBase::COLLECTED);
}

// The last level of a land leads on to the next one.
TEST_F(LandGoalsTest, TheLevelCountsForItsLandAndTheMapCollectsOneGoalAfterTheOther) {
    start();
    open("land001_lvl0008");
    values().setPlayerScalar("starGate_fuel_2", 2);
    values().setPlayerScalar("goal_clean_complete_level", 2);
    values().setPlayerScalar("goal_burgers_make", 19);
    goals().trackMakeProduct(*kitchen().products->createProductFromIngredients("p_burger", {})[0]);
    kitchen().lootDrops->setLootDropAmount("ps_softCash", 5000);
    kitchen().level->levelWon = true;
    kitchen().level->doPostLevelEnd();
    EXPECT_EQ(stateOf("goal_clean"), GrindableGoalBase::COMPLETE);
    const double wands = values().getPlayerScalar("pu_never_burn"), coins = values().getPlayerScalar("ps_softCash");

    world().kitchenController->quitToMap();
    ASSERT_TRUE(wait("map_shown"));
    const auto& popup = GrindableGoalsView::getInstance(world());
    for (int i = 0; i < 600 && !popup.isVisible(); ++i) platform->step(17);
    ASSERT_TRUE(popup.isVisible());
    platform->step(2500);
    EXPECT_EQ(stateOf("goal_burgers"), GrindableGoalBase::COLLECTED);
    EXPECT_EQ(stateOf("goal_clean"), GrindableGoalBase::COMPLETE);
    GrindableGoalsView::getInstance(world()).selectItem("btn_close");
    platform->step(1500);
    GrindableGoalsView::show(world());
    platform->step(2500);
    EXPECT_EQ(stateOf("goal_clean"), GrindableGoalBase::COLLECTED);
    EXPECT_EQ(values().getPlayerScalar("pu_never_burn"), wands + 1);
    EXPECT_EQ(values().getPlayerScalar("ps_softCash"), coins + 100);
}

}  // namespace
}  // namespace guide
