#include "content/meta_data.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/level_rows.h"
#include "content/rows/upgrade_rows.h"
#include "content/scalar_util.h"
#include "frame/hashtable.h"
#include "kitchen/avatar_controller.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/customer_model.h"
#include "kitchen/customers/customer_order.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/machines/machine_controller.h"
#include "kitchen/machines/machine_view.h"
#include "kitchen/rules/level_model.h"
#include "kitchen/rules/modifiers.h"
#include "kitchen/rules/player_frustration.h"
#include "kitchen/rules/twists.h"
#include "levels/popup_level_start.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "map/map_view.h"
#include "tests/game/hearing_page.h"
#include "tests/kitchen/open_level.h"

namespace kitchen {
namespace {

using testing::ElementsAre;

constexpr const char *coins = "ps_softCash", *hearts = "ps_customerHearts", *tokens = "ps_star_tokens";

// An open level whose guests come only when the test asks for them.
struct LevelRulesTest : OpenLevelTest {
    void open(const std::string& level, int starsBefore = 0) {
        enter(level);
        world().scalarUtil->setScalar(level + "_stars", starsBefore);
        world().kitchenController->reInit();
        ASSERT_TRUE(waitForKitchen());
        kitchen().stateMachine->destroy();
    }
    LevelController& level() const { return *kitchen().level; }
    LootDropController& loot() const { return *kitchen().lootDrops; }
    double player(const std::string& value) const { return world().scalarUtil->getScalar(value); }
    std::shared_ptr<CustomerModel> guest() const {
        const int slot = kitchen().customers->makeCustomer(true, {}, "cust_anna");
        platform->step(100);
        return kitchen().customers->getCustomer(slot);
    }
    void tap(const char* type, int slot) const { kitchen().selectElement(ctDoober, std::make_shared<DooberTouchData>(type, slot, 0)); }
};

TEST_F(LevelRulesTest, OnlyMoreStarsThanBeforeWinALevelAndThePlayerIsPaidOnce) {
    constexpr const char* uid = "land001_lvl0003";
    open(uid, 1);
    const std::vector<double> goals = level().coinGoals();
    ASSERT_EQ(goals.size(), 3u);
    loot().setLootDropAmount(coins, static_cast<int>(goals[1]) - 1);
    EXPECT_FALSE(level().goalsComplete()) << "one star, as before";
    loot().setLootDropAmount(coins, static_cast<int>(goals[1]));
    EXPECT_TRUE(level().goalsComplete());
    EXPECT_EQ(level().starsEarned(), 0) << "not before it is over";

    const double coinsBefore = player(coins), tokensBefore = player(tokens);
    level().doPostLevelEnd();
    EXPECT_EQ(level().starsEarned(), 2);
    EXPECT_EQ(player(coins), coinsBefore + goals[1]);
    EXPECT_EQ(player(tokens), tokensBefore + 1);
    EXPECT_EQ(player(std::string(uid) + "_stars"), 2);

    startAgain();
    EXPECT_EQ(player(coins), coinsBefore + goals[1]);
    EXPECT_EQ(player(tokens), tokensBefore + 1);
    EXPECT_EQ(player(std::string(uid) + "_stars"), 2);
}

TEST_F(LevelRulesTest, TheStartPopupStaysAwayOnceWhenSomebodyWantsThat) {
    start();
    world().mapLocations->setLevel("land001_lvl0001");
    world().gameState->setBoolean("skip_level_start_popup", true);
    auto& popup = levels::PopupLevelStart::getInstance(world());
    for (const bool shows : {false, true}) {
        world().kitchenController->startLevel();
        platform->step(100);
        EXPECT_EQ(popup.isOpen(), shows);
    }
}

TEST_F(LevelRulesTest, AKitchenThatCantBeBuiltLeadsBackToTheMap) {
    open("land001_lvl0003");
    auto& row = const_cast<content::LevelsVO&>(*world().levelRow());
    const content::LevelsVO sound = row;
    row.twistTrigger = {"twist_of_nobody"};
    row.twistEffect = {"eff_rush_hour"};
    const double energy = player("ps_supplies");
    world().kitchenController->reInit();
    platform->step(1000);
    EXPECT_EQ(player("ps_supplies"), energy);
    EXPECT_TRUE(world().mapView->isShowing());
    EXPECT_FALSE(world().kitchenController->inKitchen());
    row = sound;
    world().kitchenController->init();
    EXPECT_TRUE(wait("kitchen_init_complete")) << "the next one opens";

    row.limitType = "until_the_cows_come_home";  // shows only when the level begins
    world().kitchenController->reInit();
    platform->step(3000);
    EXPECT_TRUE(world().mapView->isShowing());
    EXPECT_FALSE(world().kitchenController->inKitchen());

    const_cast<content::ProductVO&>(world().metaData->get<content::ProductVO>("p_burger")).baseProduct = {"combine(p_bun)"};
    world().kitchenController->init();
    bool isTold = false;
    world().mapEvents->addMapShownCallback([&] { isTold = true; });
    platform->step(1000);
    EXPECT_TRUE(isTold) << "the map goes on";
}

TEST_F(LevelRulesTest, MistakesInTheContentCostALevelAtMost) {
    open("land001_lvl0003");
    const auto& grill = world().metaData->get<content::MachineVO>("app_grill");
    const_cast<std::string&>(grill.anim) = "anim_of_nothing";
    kitchen().machines->doAction({kitchen().machines->getMachineViewByVO(grill)->buttonTouchData(0)});
    platform->step(1000);
    EXPECT_EQ(kitchen().machines->getMachineModelByVO(grill)->state(), AbstractMachine::STATE_WORKING);

    world().kitchenController->destroy();
    auto& land = const_cast<content::LandVO&>(*world().locationRow());
    std::erase(land.levels, "land001_lvl0003");
    world().kitchenController->init();
    EXPECT_FALSE(world().kitchenController->inKitchen()) << "it lies in no land";
}

TEST_F(LevelRulesTest, AtTheEndTheChefStillDoesWhatHeIsOnHisWayToButWaitsForNoDishAndNothingCooksOn) {
    for (const auto& [place, taps, carries] : {std::tuple{"typ_fryer", 2, false}, {"typ_fryer", 1, false}, {"app_trash", 1, true}}) {
        SCOPED_TRACE(std::string(place) + " " + std::to_string(taps));
        enter("land001_lvl0003");
        platform->step(1000);
        loot().setLootDropAmount(coins, 1000);
        if (carries) kitchen().avatar->giveAvatarProduct(dish("p_soda"));
        for (int tapped = 0; tapped < taps; ++tapped) {
            if (tapped > 0) platform->step(1500);
            OpenLevelTest::tap(middleOf(place));
        }
        platform->step(50);
        ASSERT_TRUE(kitchen().avatar->isAvatarBusy());
        keys.clear();
        kitchen().end();
        platform->step(3000);
        EXPECT_EQ(count("avatar_anim_finish"), 1);
        EXPECT_TRUE(kitchen().avatar->getAvatarProducts().empty());
        const auto& fryer = world().metaData->get<content::MachineVO>("app_fryer");
        EXPECT_EQ(kitchen().machines->getMachineModelByVO(fryer)->state(), AbstractMachine::STATE_WAITING);
    }
}

// The last coins may come when the chef cheers already, and somebody explains them.
TEST_F(LevelRulesTest, ALessonAtTheEndDoesntKeepTheResultAway) {
    enter("land001_lvl0003");
    platform->step(1000);
    loot().setLootDropAmount(coins, 1000);
    kitchen().end();
    platform->step(100);
    ASSERT_TRUE(kitchen().avatar->isAvatarBusy()) << "he cheers";
    bus().dispatchKeyEvent("tut_seq_started");
    EXPECT_TRUE(wait("avatar_anim_finish"));
}

TEST_F(LevelRulesTest, ALostLevelPaysItsCoinsAndNoStars) {
    open("land001_lvl0003", 1);
    loot().setLootDropAmount(coins, static_cast<int>(level().coinGoals()[0]));
    const double coinsBefore = player(coins), tokensBefore = player(tokens);
    level().doPostLevelEnd();
    EXPECT_FALSE(level().levelWon);
    EXPECT_EQ(player(coins), coinsBefore + level().coinGoals()[0]);
    EXPECT_EQ(player(tokens), tokensBefore);
    EXPECT_EQ(player("land001_lvl0003_stars"), 1);
}

TEST_F(LevelRulesTest, ThePageAroundTheGameHearsHowLevelsBeginAndEnd) {
    auto page = std::make_unique<game::HearingPage>();
    std::vector<std::string>& heard = page->heard;
    platform->page = std::move(page);
    for (const int goal : {-1, 0}) {
        open("land001_lvl0005");
        loot().setLootDropAmount(coins, goal < 0 ? 0 : static_cast<int>(level().coinGoals()[goal]));
        level().doPostLevelEnd();
    }
    open("land001_lvl0003");
    loot().setLootDropAmount(coins, static_cast<int>(level().coinGoals()[1]));
    level().doPostLevelEnd();
    std::erase_if(heard, [](const std::string& event) { return !event.starts_with("level_"); });
    // Each is opened twice.
    const std::string five = "level_start land001 5", three = "level_start land001 3", lost = "level_complete_fail land001 reason:";
    EXPECT_THAT(heard,
                ElementsAre(five, five, lost + "score", five, five, lost + "i_lettuce", three, three, "level_complete_2star land001 3"));
}

TEST_F(LevelRulesTest, TheAnalyticsHearWhatThePlayerCooksWith) {
    start();
    std::string others;  // of the real ones none belongs to this land
    for (const auto* const set : world().metaData->all<content::UpgradeSetVO>()) others += R"({"uid": ")" + set->uid + R"("},)";
    world().metaData->read({content::Patch::read("test", R"({"content": {"objects": {"UpgradeSet": [)" + others + R"(
        {"uid": "up_grill", "type": "MACHINE", "land": ["land001"], "sets": ["up_1", "up_2"]},
        {"uid": "up_beef", "type": "INGREDIENT", "land": ["land001"], "sets": ["up_3"]},
        {"uid": "up_locked", "type": "MACHINE", "land": ["land001"], "sets": ["up_1"], "unlock_cost": ["99*highest_level"]},
        {"uid": "up_tank", "type": "MACHINE", "land": ["land002"], "sets": ["up_1"]}],
      "Upgrade": [{"uid": "up_1", "base_item": ["1*grill"], "next_item": ["1*grill_2"]},
        {"uid": "up_2", "base_item": ["1*grill_2"], "next_item": ["1*grill_3"]},
        {"uid": "up_3", "base_item": ["0*i_beef"], "next_item": ["1*i_beef"]}]}}})")});
    open("land001_lvl0003");
    EXPECT_EQ(level().equipment, "grill,i_beef_l1");
    world().scalarUtil->setScalars({"up_grill", "up_beef"}, 1);
    open("land001_lvl0003");
    EXPECT_EQ(level().equipment, "grill_2,i_beef_l2");
}

TEST_F(LevelRulesTest, WhoeverTakesTheCoinsTakesTheHeartsAndEachOnlyOnce) {
    open("land001_lvl0003");
    const int slot = guest()->slot;
    loot().dropRewards({"2.5*ps_customerHearts", "10*ps_softCash", "5*ps_softCash", "-3*ps_softCash", "7*no_drop"}, slot);
    EXPECT_TRUE(loot().isDropInSlot(slot));
    EXPECT_EQ(loot().getAmount(coins), 0);
    tap(coins, slot);
    EXPECT_FALSE(loot().isDropInSlot(slot));
    tap(coins, slot);
    EXPECT_EQ(loot().getAmount(coins), 15);
    EXPECT_EQ(loot().getAmount(hearts), 2);
}

TEST_F(LevelRulesTest, DropsComeByThemselvesAndAChainPaysMore) {
    open("land001_lvl0003");
    const auto first = guest();
    const int price = first->currOrder().totalOrderPrice();
    for (int i = 0; i < 2; ++i) {
        loot().dropRewards({"10*ps_softCash"}, first->slot);
        platform->step(kitchen().levelRow.coinAutoPickup * 1000 + 100);
    }
    EXPECT_EQ(level().chainCount(), 2);
    for (int i = 0; i < 3; ++i) {
        loot().dropRewards({"10*ps_softCash"}, first->slot);
        tap(coins, first->slot);
    }
    const int bonus = price / 10 + price * 15 / 100 + price / 5 + price / 4;
    ASSERT_GT(bonus, 0);
    EXPECT_EQ(loot().getAmount(coins), 50 + bonus);
    level().customerOrderCompleted(first->currOrder(), "cust_anna");
    EXPECT_EQ(level().chainCount(), 0);
}

TEST_F(LevelRulesTest, WhoeverLosesAgainAndAgainIsPaidMoreUntilHeWins) {
    constexpr const char* uid = "land001_lvl0005";
    start();
    const auto& row = world().metaData->get<content::LevelsVO>(uid);
    ASSERT_GT(row.lossesForRewardMultiplier, 0);
    const PlayerFrustration frustration(world());
    for (int losses = 0; losses < row.lossesForRewardMultiplier; ++losses) {
        EXPECT_EQ(frustration.getFrustrationMultiplier(uid), 0) << losses;
        frustration.addLevelLosses(uid);
    }
    EXPECT_EQ(frustration.getFrustrationMultiplier(uid), row.easyModePercentIncrease);
    for (int losses = 0; losses < 50; ++losses) frustration.addLevelLosses(uid);
    const int steps = (row.levelLossesCap - row.lossesForRewardMultiplier) / row.additionalLossesForLargerMultiplier;
    EXPECT_EQ(frustration.getFrustrationMultiplier(uid), row.easyModePercentIncrease * (1 + steps)) << "there is an end to it";
    world().scalarUtil->setScalar(std::string(uid) + "_stars", 1);
    EXPECT_EQ(frustration.getFrustrationMultiplier(uid), 0);
}

// Counts what twists do, in place of the clock that makes guests come.
struct TwistsTest : LevelRulesTest, IModifierListener {
    void listen() {
        open("land001_lvl0003");
        kitchen().modifiers->registerModifierListener("customer_spawn", this);
    }
    ~TwistsTest() override {
        if (program) kitchen().modifiers->unregisterModifierListener("customer_spawn", this);
    }
    Twists bring(const std::vector<std::string>& triggers) const {
        return kitchen().twists->registerTwists(triggers, std::vector<std::string>(triggers.size(), "eff_rush_hour"), kitchen().level);
    }
    void modifierActivated(const Modifier&, ModifierData&) override {
        ++fired;
        if (whenFired) whenFired();
    }
    void modifierDeactivated(const Modifier&, ModifierData&) override {}

    int fired = 0;
    std::function<void()> whenFired;
};

TEST_F(TwistsTest, OneForEveryThirdGuestFiresAtTheThirdAndTheSixth) {
    listen();
    const Twists twists = bring({"trig_third_served"});
    const auto served = guest();
    std::vector<int> after;
    for (int i = 0; i < 7; ++i) {
        kitchen().twists->triggerTwist("customer_serve", served);
        after.push_back(fired);
    }
    EXPECT_THAT(after, ElementsAre(0, 0, 1, 1, 1, 2, 2));
    EXPECT_EQ(world().scalarUtil->getScalar("tut_twist_eff_rush_hour"), 1) << "a lesson can speak of it";
}

TEST_F(TwistsTest, ATriggerWithoutEffectDoesNothing) {
    listen();
    EXPECT_TRUE(kitchen().twists->registerTwists({"trig_third_served"}, {}, kitchen().level).empty());
}

TEST_F(TwistsTest, TheLastWaitRepeats) {
    listen();
    const Twists twists = bring({"trig_now_and_then"});  // 15 and 25 seconds
    std::vector<int> after;
    for (const int seconds : {14, 2, 23, 2, 23, 2}) {
        platform->step(seconds * 1000);
        after.push_back(fired);
    }
    EXPECT_THAT(after, ElementsAre(0, 1, 1, 2, 2, 3));
}

TEST_F(TwistsTest, OneMayEndItselfAndOthersWhileItIsTold) {
    listen();
    Twists twists = bring({"trig_third_served", "trig_third_served"});
    whenFired = [&] { kitchen().twists->unregisterTwists(twists); };
    const auto served = guest();
    for (int i = 0; i < 6; ++i) kitchen().twists->triggerTwist("customer_serve", served);
    EXPECT_EQ(fired, 1);
}

}  // namespace
}  // namespace kitchen
