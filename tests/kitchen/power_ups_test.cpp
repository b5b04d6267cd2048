#include "clips/find_child.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/rows/rule_rows.h"
#include "content/scalar_util.h"
#include "kitchen/avatar_controller.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/customer_model.h"
#include "kitchen/customers/customer_view.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/kitchen_input.h"
#include "kitchen/kitchen_mode.h"
#include "kitchen/kitchen_view.h"
#include "kitchen/machines/machine.h"
#include "kitchen/machines/machine_controller.h"
#include "kitchen/machines/machine_view.h"
#include "kitchen/machines/product_factory.h"
#include "kitchen/rules/level_model.h"
#include "kitchen/rules/power_up_controller.h"
#include "kitchen/rules/power_up_shop.h"
#include "screens/view_master.h"
#include "store/popup_purchase_prompt.h"
#include "tests/kitchen/open_level.h"

namespace kitchen {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct PowerUpsTest : OpenLevelTest {
    void open(const std::string& level) {
        enterAlone(level);
        platform->step(100);
    }
    PowerUpController& powerUps() const { return *kitchen().powerUps; }
    const content::PowerUpsVO& row(std::string_view uid) const { return world().metaData->get<content::PowerUpsVO>(uid); }
    double held(std::string_view uid) const { return world().scalarUtil->getScalar(uid); }
    void give(std::string_view uid, double amount) const { world().scalarUtil->setScalar(uid, amount); }
    void fire(std::string_view uid) const {
        give(uid, held(uid) + 1);
        EXPECT_TRUE(powerUps().activatePowerup(row(uid)));
    }
    void showEnds() const {
        for (platform->step(50); world().kitchenController->gamePaused();) platform->step(50);
    }
    void play(int seconds) const {
        for (int frame = 0; frame < seconds * 20; ++frame) platform->step(50);
    }
    std::shared_ptr<CustomerModel> waitingGuest() const {
        const int slot = kitchen().customers->makeCustomer(true);
        for (int frame = 0; frame < 400; ++frame) {
            platform->step(50);
            if (const auto guest = kitchen().customers->getCustomer(slot); guest && guest->isWaiting()) return guest;
        }
        return nullptr;
    }
};

TEST_F(PowerUpsTest, OnTheMapOnePurchaseTakesThePriceOnceOrNothingAtAll) {
    start();
    const content::PowerUpsVO& wand = row("pu_magic_wand");
    const char* const price = "3*ps_hardCash";
    give("ps_hardCash", 5);
    give(wand.uid, 0);
    EXPECT_TRUE(purchasePowerUp(world(), wand, price));
    EXPECT_FALSE(purchasePowerUp(world(), wand, price)) << "3 of 5 gems are spent";
    EXPECT_EQ(held("ps_hardCash"), 2);
    EXPECT_EQ(held(wand.uid), 1);
    EXPECT_FALSE(purchasePowerUp(world(), row("pu_heart_gem"), "")) << "it is free, but only in a level";
}

TEST_F(PowerUpsTest, WhatAGuestLeavesCostsNothing) {
    start();
    open("land001_lvl0008");
    give("ps_hardCash", 5);
    give("pu_magic_wand", 0);
    world().dispatcher->dispatchKeyEvent("loot_collected", "pu_magic_wand");
    EXPECT_EQ(held("pu_magic_wand"), 1);
    EXPECT_EQ(held("ps_hardCash"), 5);
}

TEST_F(PowerUpsTest, OneRunsForItsSecondsOfPlayAndFiredAgainMeanwhileItCostsNothing) {
    start();
    open("land001_lvl0008");
    const content::PowerUpsVO& blast = row("pu_heart_blast");
    give(blast.uid, 2);
    EXPECT_TRUE(powerUps().activatePowerup(blast));
    showEnds();
    play(5);
    EXPECT_FALSE(powerUps().activatePowerup(blast));
    EXPECT_EQ(held(blast.uid), 1);
    {
        const base::Hold pause = world().kitchenController->pause();
        play(30);
    }
    play(9);
    EXPECT_TRUE(powerUps().isPowerUpActive(blast.uid));
    play(2);
    EXPECT_FALSE(powerUps().isPowerUpActive(blast.uid));
    EXPECT_TRUE(powerUps().activatePowerup(blast));
}

TEST_F(PowerUpsTest, OfThreeThatStartByThemselvesOneRunsAndNoneOnceTheLevelIsOver) {
    start();
    open("land001_lvl0008");
    const auto mode = makeGameMode(kitchen());
    const content::PowerUpsVO& guests = row("pu_extra_customers");
    give(guests.uid, 3);
    EXPECT_EQ(held(guests.uid), 2);
    play(3);
    EXPECT_EQ(kitchen().customers->customersAppearTotal(), 4);
    powerUps().usePowerup(guests);
    EXPECT_EQ(held(guests.uid), 2) << "there is no room for more";
    sellPowerUp(world(), guests, {});
    EXPECT_FALSE(store::PopupPurchasePrompt::getInstance(world()).isOpen());

    kitchen().end();
    give(guests.uid, 3);
    EXPECT_EQ(held(guests.uid), 3);
}

TEST_F(PowerUpsTest, TimeThatWasBoughtStaysUntilTheLevelEnds) {
    start();
    open("land001_lvl0007");
    const auto mode = makeGameMode(kitchen());
    mode->startGame();
    const std::int64_t before = mode->gameTotalTime();
    fire("pu_extra_time");
    play(60);
    EXPECT_EQ(mode->gameTotalTime() - before, 15000);
}

TEST_F(PowerUpsTest, PatienceMultipliesWhatAGuestHasAndABoostOutlastsAPowerUp) {
    start();
    give("pu_patience", 1);
    world().kitchenController->activeBoosts = {&row("pu_patience")};
    open("land001_lvl0008");
    const auto guest = waitingGuest();
    ASSERT_TRUE(guest);
    const double own = guest->getCustomerPatience();
    EXPECT_EQ(powerUps().bonus("patience"), 1.5);
    fire("pu_heart_blast");
    EXPECT_EQ(powerUps().bonus("patience"), 150);
    showEnds();
    play(16);
    EXPECT_EQ(powerUps().bonus("patience"), 1.5);
    EXPECT_EQ(guest->getCustomerPatience(), own);
    EXPECT_EQ(guest->numberHearts(), 3);
    EXPECT_EQ(count("patience_activated"), 2) << "scripts hear it, too";
    EXPECT_EQ(count("patience_deactivated"), 1);
}

TEST_F(PowerUpsTest, FullHeartsAreWorthAPowerUpAndEmptyAgainWhenItEnds) {
    start();
    give("pu_patience", 1);
    world().kitchenController->activeBoosts = {&row("pu_patience")};
    open("land001_lvl0008");
    showEnds();
    LootDropController& loot = *kitchen().lootDrops;
    const int full = kitchen().level->heartGaugeMax();
    ASSERT_GT(full, 1);
    loot.setLootDropAmount("ps_customerHearts", full - 1);
    EXPECT_FALSE(powerUps().isPowerUpActive("pu_heart_meter_fill"));
    loot.setLootDropAmount("ps_customerHearts", full + 1);
    EXPECT_TRUE(powerUps().isPowerUpActive("pu_heart_meter_fill"));
    showEnds();
    EXPECT_EQ(loot.getAmount("ps_customerHearts"), full);
    play(11);
    EXPECT_EQ(loot.getAmount("ps_customerHearts"), 0);
    EXPECT_EQ(held("pu_heart_meter_fill"), 0);

    give("pu_heart_gem", 1);
    loot.setLootDropAmount("ps_customerHearts", full);
    EXPECT_FALSE(powerUps().isPowerUpActive("pu_heart_meter_fill")) << "one of the kind runs";
    play(13);
    EXPECT_TRUE(powerUps().isPowerUpActive("pu_heart_meter_fill"));
}

TEST_F(PowerUpsTest, HeartsAndFlamesStayUntilTheLastOneEndsThatKeepsEverybodyPatient) {
    start();
    open("land001_lvl0008");
    const auto guest = waitingGuest();
    ASSERT_TRUE(guest);
    const auto burns = [&] {
        const auto view = kitchen().customers->getCustomerView(guest->slot);
        return clips::FindChild::byName("on_fire", view->orderBubble->displayObj().get())->visible;
    };
    LootDropController& loot = *kitchen().lootDrops;
    const int full = kitchen().level->heartGaugeMax();
    loot.setLootDropAmount("ps_customerHearts", full - 1);
    fire("pu_heart_blast");
    showEnds();
    give("pu_heart_gem", 1);  // starts by itself
    showEnds();
    play(13);
    EXPECT_FALSE(powerUps().isPowerUpActive("pu_heart_gem"));
    EXPECT_EQ(loot.getAmount("ps_customerHearts"), full);
    EXPECT_TRUE(burns());
    play(3);
    EXPECT_EQ(loot.getAmount("ps_customerHearts"), 0);
    EXPECT_FALSE(burns());

    loot.setLootDropAmount("ps_customerHearts", full - 1);
    give("pu_heart_gem", 1);
    showEnds();
    play(13);
    EXPECT_EQ(loot.getAmount("ps_customerHearts"), full - 1) << "with a gem they only wait a little longer";
}

TEST_F(PowerUpsTest, ABoostForThreeLevelsHelpsInThreeLevels) {
    start();
    open("land001_lvl0008");  // the way there has its rewards
    const content::PowerUpsVO& tea = row("pu_patience");
    give(tea.uid, 1);
    give("pu_patience_duration", 3);
    std::vector<double> bonuses;
    for (int level = 0; level < 4; ++level) {
        world().kitchenController->activeBoosts = {&tea};
        open("land001_lvl0008");
        bonuses.push_back(powerUps().bonus("patience"));
    }
    EXPECT_THAT(bonuses, ElementsAre(1.5, 1.5, 1.5, 1));
}

TEST_F(PowerUpsTest, NoBoostIsSpentInAFeast) {
    start();
    const content::PowerUpsVO& tea = row("pu_patience");
    const_cast<content::LevelsVO&>(world().metaData->get<content::LevelsVO>("lanterns_lvl1000")).powerups.push_back(tea.uid);
    open("lanterns_lvl1000");  // the way there has its rewards
    give(tea.uid, 1);
    world().kitchenController->activeBoosts = {&tea};
    open("lanterns_lvl1000");
    EXPECT_FALSE(powerUps().isPowerUpActive(tea.uid));
    EXPECT_EQ(held(tea.uid), 1);
}

TEST_F(PowerUpsTest, OneThatChangesNothingByItselfRunsForItsTime) {
    start();
    open("land001_lvl0008");
    const content::PowerUpsVO& glasses = row("pu_heart_blast");
    const_cast<content::PowerUpsVO&>(glasses).modifier.clear();
    fire(glasses.uid);
    showEnds();
    play(14);
    EXPECT_TRUE(powerUps().isPowerUpActive(glasses.uid));
    play(2);
    EXPECT_FALSE(powerUps().isPowerUpActive(glasses.uid));
}

TEST_F(PowerUpsTest, OfTwoThatChangeTheCookingTheLaterOneCounts) {
    start();
    give("pu_quick_stove", 1);
    world().kitchenController->activeBoosts = {&row("pu_quick_stove")};
    open("land001_lvl0008");
    showEnds();
    auto& blast = const_cast<content::PowerUpsVO&>(row("pu_heart_blast"));
    blast.modifier = {"cook_time"};
    blast.bonusAmt = 0.5;
    fire(blast.uid);
    showEnds();
    AbstractMachine& grill = *kitchen().machines->getMachineModelByVO(world().metaData->get<content::MachineVO>("app_grill"));
    kitchen().machines->doAction({kitchen().machines->getMachineViewByVO(grill.machineVO)->buttonTouchData(0)});
    EXPECT_EQ(grill.cooking().timeLeft(), 2000) << "half of 4 seconds";
}

TEST_F(PowerUpsTest, TheMenuUsesUpNothingBeforeItCanHaveBeenSeen) {
    start();
    open("land001_lvl0008");
    ASSERT_TRUE(waitingGuest());
    give("pu_heart_blast", 1);
    tap(middleOf("btn_powerup"));
    for (const auto& [wait, left] : {std::pair{150, 1}, {450, 1}, {400, 1}, {600, 0}}) {  // he goes on tapping there
        platform->step(wait);
        tap(middleOf("btn_powerup3"));
        EXPECT_EQ(held("pu_heart_blast"), left) << wait;
    }
}

TEST_F(PowerUpsTest, TheChoiceStaysForTheSameLevelOnly) {
    start();
    const auto& chosen = world().kitchenController->activeBoosts;
    const auto offer = [this](const char* level) { return offerBoosts(world(), world().metaData->get<content::LevelsVO>(level)); };
    const content::PowerUpsVO& tea = row("pu_patience");
    give("highest_level", 9);
    give(tea.uid, 2);
    EXPECT_THAT(offer("land001_lvl0007"), testing::Contains(&tea));
    EXPECT_TRUE(toggleBoost(world(), tea));
    EXPECT_FALSE(toggleBoost(world(), row("pu_quick_stove"))) << "there is none";
    offer("land001_lvl0007");
    EXPECT_THAT(chosen, ElementsAre(&tea));
    offer("land001_lvl0008");
    EXPECT_THAT(chosen, IsEmpty()) << "nobody uses up what he hasn't chosen";

    world().kitchenController->addPurchasedBoost(tea);  // after a defeat
    offer("land001_lvl0005");
    EXPECT_THAT(chosen, ElementsAre(&tea));
    toggleBoost(world(), tea);
    offer("land001_lvl0005");
    EXPECT_THAT(chosen, IsEmpty()) << "the player has left it behind";
}

TEST_F(PowerUpsTest, ShowsPlayOneByOneOnceNoPopupIsOpenAndTheKitchenStandsStillMeanwhile) {
    start();
    open("land001_lvl0008");
    const KitchenController& controller = *world().kitchenController;
    const stage::Container& screen = *kitchen().view->fullScreenLayer;
    const int before = count("pause.game");
    store::PopupPurchasePrompt::show(world(), {});
    for (const char* const uid : {"pu_heart_blast", "pu_extra_customers"}) {
        give(uid, 1);  // new guests come by themselves
        powerUps().activatePowerup(row(uid));
    }
    play(2);
    EXPECT_EQ(screen.childCount(), 0);
    world().viewMaster->closePopup();

    int frames = 0;
    for (platform->step(50); controller.gamePaused(); platform->step(50)) {
        EXPECT_LE(screen.childCount(), 1);
        ASSERT_LT(++frames, 100);
    }
    EXPECT_NEAR(frames * 50, 2800, 200) << "20 and 22 frames, 15 in a second";
    EXPECT_EQ(screen.childCount(), 0);
    EXPECT_EQ(count("pause.game") - before, 2) << "it stops and goes on once";
}

TEST_F(PowerUpsTest, APresentLeavesTheLightOnAndHearsTapsAndShowsOnlyToGuests) {
    start();
    open("land001_lvl0008");
    give("pu_heart_meter_fill", 1);
    platform->step(100);
    EXPECT_FALSE(world().kitchenController->gamePaused());
    play(11);
    ASSERT_TRUE(waitingGuest());
    give("pu_heart_meter_fill", 1);
    platform->step(400);
    EXPECT_TRUE(world().kitchenController->gamePaused());
    EXPECT_EQ(kitchen().view->alphaLayer->alpha, 0);
    EXPECT_TRUE(kitchen().view->hudLayer->visible);
    tap(middleOf("btn_grill_1"));
    EXPECT_TRUE(kitchen().avatar->isAvatarBusy());
    showEnds();
    EXPECT_TRUE(kitchen().avatar->isAvatarBusy()) << "he goes there when the kitchen goes on";
}

TEST_F(PowerUpsTest, WhatIsTappedWhileAPowerUpShowsIsDoneAfterwards) {
    start();
    open("land001_lvl0008");
    ASSERT_TRUE(waitingGuest());
    give("pu_heart_blast", 1);
    powerUps().activatePowerup(row("pu_heart_blast"));
    platform->step(400);
    ASSERT_TRUE(world().kitchenController->gamePaused());
    tap(middleOf("btn_grill_1"));
    EXPECT_TRUE(kitchen().avatar->isAvatarBusy());
}

TEST_F(PowerUpsTest, WhatDoesntShowHearsNoTap) {
    start();
    for (const char* const uid : {"pu_heart_freeze", "pu_heart_blast", "pu_extra_customers"}) give(uid, 1);
    open("land001_lvl0008");
    ASSERT_TRUE(waitingGuest());
    for (const char* const place : {"powerup3", "powerup4"}) {
        tap(middleOf(place));
        platform->step(450);
    }
    const stage::Container& display = *kitchen().view->hudLayer;
    EXPECT_FALSE(display.visible);
    stage().fingers = true;
    for (double y = 300; y < 700; y += 20) {
        const auto* const met = kitchen().userControl->objectAt({130, y});
        EXPECT_FALSE(met && display.contains(*met)) << "the first guest sits there";
    }
    EXPECT_FALSE(kitchen().avatar->isAvatarBusy());
    showEnds();
    EXPECT_EQ(held("pu_heart_blast"), 0);
    EXPECT_EQ(held("pu_extra_customers"), 1);
}

TEST_F(PowerUpsTest, AGuestsPresentAndTheFullHeartsAfterItStopTheKitchenOnlyForAMoment) {
    start();
    open("land001_lvl0008");
    ASSERT_TRUE(waitingGuest());
    int stood = 0;
    for (const char* const uid : {"pu_heart_gem", "pu_heart_meter_fill"}) {
        give(uid, 1);
        constexpr int frame = 10;
        for (platform->step(frame); world().kitchenController->gamePaused(); platform->step(frame)) stood += frame;
        play(13);
    }
    EXPECT_NEAR(stood, 1420, 80) << "22 and 20 frames, 30 in a second";
}

TEST_F(PowerUpsTest, TheCardsOfTheBoostsStandSideBySideAndLeaveBeforeTheLevelGoesOnOrWithATap) {
    start();
    for (const bool tapped : {false, true}) {
        world().kitchenController->activeBoosts.clear();
        for (const char* const uid : {"pu_patience", "pu_quick_stove", "pu_fast_shoes", "pu_never_burn"}) {
            give(uid, 1);
            world().kitchenController->activeBoosts.push_back(&row(uid));
        }
        open("land001_lvl0008");
        const stage::Container& screen = *kitchen().view->fullScreenLayer;
        play(5);
        ASSERT_EQ(screen.childCount(), 1);
        const auto& cards = static_cast<const stage::Container&>(*screen.childAt(0));
        ASSERT_EQ(cards.childCount(), 4);
        std::vector<stage::Rect> places;
        for (const auto& card : cards.children()) places.push_back(card->bounds(screen));
        std::ranges::sort(places, {}, &stage::Rect::x);
        for (std::size_t i = 1; i < places.size(); ++i) EXPECT_LE(places[i - 1].right(), places[i].x + 1) << i;
        EXPECT_TRUE(world().kitchenController->gamePaused());
        if (tapped) {
            tap(middleOf("btn_grill_1"));
            platform->step(200);
        } else {
            play(2);
        }
        platform->step(50);
        EXPECT_EQ(screen.childCount(), 0) << tapped;
        EXPECT_FALSE(world().kitchenController->gamePaused()) << tapped;
        tap(middleOf("btn_grill_1"));
        EXPECT_EQ(kitchen().avatar->isAvatarBusy(), !tapped) << "the second half of a double tap means nothing";
        tap(middleOf("btn_fryer_1"));
        EXPECT_TRUE(kitchen().avatar->isAvatarBusy()) << "but all others count";
    }
}

TEST_F(PowerUpsTest, ATapThatEndsTheCardsFiresNothingThatLiesHiddenThereAndTheNextOneCounts) {
    start();
    give("pu_fast_shoes", 1);
    world().kitchenController->activeBoosts = {&row("pu_fast_shoes")};
    open("land001_lvl0008");
    platform->step(500);
    ASSERT_TRUE(world().kitchenController->gamePaused());
    tap(middleOf("powerup1"));
    platform->step(60);
    tap(middleOf("btn_grill_1"));
    EXPECT_TRUE(kitchen().avatar->isAvatarBusy());
    platform->step(1000);
    EXPECT_FALSE(world().kitchenController->gamePaused());
    EXPECT_FALSE(powerUps().powerupClicked);
}

TEST_F(PowerUpsTest, TheLessonOfALevelWaitsForTheCardsOfTheBoosts) {
    start();
    give("pu_patience", 1);
    world().kitchenController->activeBoosts = {&row("pu_patience")};
    debug::jumpToLevel(world(), "land001_lvl0008");
    ASSERT_TRUE(wait(levels::PopupLevelGoals::EVT_POPUP_DONE));
    const char* const lesson = "tut_level_started_land001_lvl0008";
    play(1);
    ASSERT_TRUE(world().kitchenController->gamePaused());
    EXPECT_EQ(held(lesson), 0);
    EXPECT_EQ(kitchen().customers->customerSlotsUsed(), 0) << "there may be a lesson about the first guest";
    showEnds();
    play(1);
    EXPECT_EQ(held(lesson), 1);
}

TEST_F(PowerUpsTest, ALevelThatIsLeftDuringAShowTakesItAlong) {
    start();
    open("land001_lvl0008");
    fire("pu_heart_blast");
    platform->step(200);
    world().kitchenController->destroy();
    EXPECT_FALSE(world().kitchenController->gamePaused());
    play(3);
}

TEST_F(PowerUpsTest, AWandIsSpentOnceItHasServedAndNotWhenTheChefWasFaster) {
    start();
    open("land001_lvl0008");
    const content::PowerUpsVO& wand = row("pu_magic_wand");
    give(wand.uid, 1);
    const auto first = waitingGuest(), second = waitingGuest();
    ASSERT_TRUE(first && second);
    const auto swingFor = [&](const CustomerModel& guest) {
        powerUps().usePowerup(wand);
        kitchen().selectElement(ctCustomerBubble, std::make_shared<CustomerTouchData>(guest.slot));
    };
    first->modifierList->addModifier("customer_heart", -3);  // he is about to leave
    swingFor(*first);
    powerUps().usePowerup(wand);
    EXPECT_FALSE(powerUps().powerupClicked) << "the only one is swinging";
    platform->step(1700);
    EXPECT_FALSE(first->isServed());
    platform->step(200);
    EXPECT_TRUE(first->isServed());
    EXPECT_EQ(held(wand.uid), 0);

    give(wand.uid, 1);
    swingFor(*second);
    second->serveOrder();
    platform->step(2000);
    EXPECT_EQ(held(wand.uid), 1);
}

TEST_F(PowerUpsTest, WhatWouldHelpNobodyIsntUsed) {
    start();
    open("land001_lvl0008");
    const auto guest = waitingGuest();
    ASSERT_TRUE(guest);
    guest->freezeHearts(30);
    for (const char* const uid : {"pu_heart_freeze", "pu_sp_heart_freeze", "pu_heart_blast"}) {
        give(uid, 1);
        powerUps().usePowerup(row(uid));
        EXPECT_FALSE(powerUps().powerupClicked) << uid;
        EXPECT_EQ(held(uid), 1);
    }

    CustomerOrder& order = guest->currOrder();
    order.changeAddOnOrder(dish("p_soda"));
    order.handleOrder(*order.mainOrder());
    give("pu_magic_wand", 1);
    powerUps().usePowerup(row("pu_magic_wand"));
    kitchen().selectElement(ctCustomerBubble, std::make_shared<CustomerTouchData>(guest->slot));
    EXPECT_TRUE(powerUps().powerupClicked) << "it can't serve a drink alone";
}

}  // namespace
}  // namespace kitchen
