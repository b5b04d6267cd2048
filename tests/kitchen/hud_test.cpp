#include <algorithm>

#include "assets/ui_factory.h"
#include "clips/find_child.h"
#include "content/meta_data.h"
#include "content/rows/customer_rows.h"
#include "content/rows/rule_rows.h"
#include "content/scalar_util.h"
#include "frame/sound_control.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/customer_model.h"
#include "kitchen/customers/customer_view.h"
#include "kitchen/hud/kitchen_hud.h"
#include "kitchen/hud/mode_info.h"
#include "kitchen/hud/score.h"
#include "kitchen/kitchen_view.h"
#include "kitchen/rules/level_model.h"
#include "kitchen/rules/power_up_controller.h"
#include "store/popup_purchase_prompt.h"
#include "tests/kitchen/open_level.h"
#include "tests/screens/screens_fixture.h"

namespace kitchen {
namespace {

using clips::FindChild::byName;
using testing::ElementsAre;

struct HudTest : OpenLevelTest {
    stage::Clip& hud() const { return *world().uiFactory->getMovieClip("hud_kitchen"); }
    stage::Clip& menu() const { return *world().uiFactory->getMovieClip("powerup_btn_menu"); }
    template <class T = stage::Clip>
    T& part(std::string_view name) const {
        return *byName<T>(name, &hud());
    }
    std::vector<std::string> stars() const {
        std::vector<std::string> looks;
        for (const int number : {1, 2, 3}) {
            const auto& star = part("component_meter_star" + std::to_string(number));
            looks.emplace_back(star.visible ? star.currentLabel() : "hidden");
        }
        return looks;
    }
    void tap(const std::string& button, int index = 0) const {
        kitchen().selectElement(ctHUD, std::make_shared<HudTouchData>(button, index));
    }
};

// In the coordinates of the meter.
double middleInBar(const stage::Clip& star) {
    const stage::Rect area = star.bounds(*star.parent());
    return area.x + area.width / 2;
}

TEST_F(HudTest, CoinsFillTheMeterFromStarToStarAndEachStarRingsOnce) {
    start();
    screens::TestSounds sounds;
    frame::SoundControl audio{program->context, sounds};
    const auto real = std::exchange(world().audio, &audio);
    hud().gotoAndStop("customer");
    CoinMeter meter(world(), hud(), {100, 200, 300});
    const auto& bar = *byName("bar", &part<stage::Container>("coin_meter"));
    const double first = middleInBar(part("component_meter_star1")), second = middleInBar(part("component_meter_star2")),
                 third = middleInBar(part("component_meter_star3"));
    const struct {
        std::int32_t coins;
        std::vector<std::string> stars;
        double end;
        std::ptrdiff_t rung;
    } steps[]{{0, {"empty", "empty", "empty"}, 0, 0},
              {150, {"full", "empty", "empty"}, (first + second) / 2, 1},
              {350, {"full", "full", "full"}, third, 3},
              {360, {"full", "full", "full"}, third, 3},
              {90, {"empty", "empty", "empty"}, first * 0.9, 3}};  // something was thrown away
    for (const auto& step : steps) {
        meter.show(step.coins);
        EXPECT_EQ(stars(), step.stars) << step.coins;
        EXPECT_NEAR(bar.x + bar.width(), step.end, 0.01) << step.coins;
        EXPECT_EQ(std::ranges::count(sounds.played, "snd_star_achieved"), step.rung) << step.coins;
    }
    world().audio = real;
}

TEST_F(HudTest, GoalsThatAreEqualOrNothingAreReachedTogether) {
    start();
    hud().gotoAndStop("customer");
    const auto& bar = *byName("bar", &part<stage::Container>("coin_meter"));
    CoinMeter(world(), hud(), {0, 50, 50}).show(50);
    EXPECT_NEAR(bar.x + bar.width(), middleInBar(part("component_meter_star3")), 0.01);
    CoinMeter(world(), hud(), {0}).show(0);
    EXPECT_THAT(stars(), ElementsAre("full", "hidden", "hidden"));
    EXPECT_NEAR(bar.x + bar.width(), middleInBar(part("component_meter_star1")), 0.01);
}

TEST_F(HudTest, WhatGuestsLeaveHasACounterToFlyToInEveryLevel) {
    start();
    for (int frame = 1; frame <= hud().totalFrames(); ++frame) {
        hud().gotoAndStop(frame);
        for (const auto* const drop : world().metaData->all<content::DooberVO>())
            EXPECT_TRUE(byName(drop->collectLocation, &hud())) << drop->uid << " in " << hud().currentLabel();
    }
}

TEST_F(HudTest, FullHeartsBeatOnceTheBarHasArrivedAndUntilTheyFall) {
    start();
    const auto& bar = *byName("bar", &part<stage::Container>("heart_hud"));
    const auto gauge = std::make_shared<HeartGauge>(world(), hud(), 50);
    gauge->show(40);
    platform->step(2500);
    EXPECT_NEAR(bar.x, -bar.width() * 0.2, 1);
    gauge->show(60);
    platform->step(300);
    EXPECT_FALSE(part("heart_sparkle").visible);
    platform->step(500);
    EXPECT_TRUE(part("heart_sparkle").visible);
    gauge->show(0);
    EXPECT_FALSE(part("heart_sparkle").visible);

    const auto endless = std::make_shared<HeartGauge>(world(), hud(), 0);
    endless->show(5);
    platform->step(100);
    EXPECT_NEAR(bar.x, -bar.width(), 1);
    EXPECT_FALSE(part("heart_sparkle").visible);
}

TEST_F(HudTest, TheClockShowsItsShareAndStandsStillWhileTimeWasBought) {
    start();
    hud().gotoAndStop("time");
    ModeInfo info(world(), hud());
    const auto& timer = part("timer_bar");
    for (const auto& [share, frame] : std::map<double, int>{{0, 1}, {0.5, 20}, {1.3, 40}, {-1, 1}}) {
        info.showTime(share);
        EXPECT_EQ(timer.currentFrame(), frame) << share;
    }
    for (const bool play : {true, false, false, true}) {
        info.showExtraTime(play);
        EXPECT_EQ(part("extra_time_meter").visible, play);
    }
    platform->step(500);
    EXPECT_GT(part("extra_time_meter").currentFrame(), 1);
}

TEST_F(HudTest, OrderGoalsCountDownAndAPulseThatIsCutShortLeavesNoTrace) {
    start();
    OrderGoal cheese;
    cheese.currRequirementUID = "i_cheese";
    cheese.currRequirementAmount = 5;
    std::vector<OrderGoal> goals{cheese};
    auto& sign = *byName<stage::Clip>("pulse_container", &part<stage::Container>("order_goal1"));
    {
        OrderGoalsView view(world(), hud(), goals);
        EXPECT_FALSE(part("order_goal2").visible);
        EXPECT_EQ(byName<stage::Clip>("number1", &sign)->currentFrame(), 6);
        EXPECT_FALSE(byName<stage::Clip>("number2", &sign)->visible);
        goals[0].currRequirementAmount = 0;
        view.pulse(goals[0]);
        view.update(goals);
        EXPECT_EQ(sign.currentLabel(), "complete");
        platform->step(350);
        EXPECT_GT(sign.scaleX, 1.1);
    }
    EXPECT_EQ(sign.scaleX, 1);
    OrderGoalsView(world(), hud(), {});
    EXPECT_FALSE(part<stage::Container>("component_order_goals").visible);
}

TEST_F(HudTest, WhileTheMenuIsOpenTheLevelStandsStillAndOnlyTheMenuHearsTaps) {
    enterAlone("land001_lvl0008");
    const KitchenController& controller = *world().kitchenController;
    tap("btn_powerup");
    EXPECT_TRUE(kitchen().hud->powerupMenuOpened());
    EXPECT_TRUE(controller.gamePaused());
    EXPECT_FALSE(kitchen().view->checkLayer->visible) << "what the chef has yet to do would cover it";
    const std::size_t before = keys.size();
    tap("btn_pause");
    EXPECT_EQ(keys.size(), before) << "nothing happens";
    tap("btn_powerup");
    EXPECT_FALSE(menu().visible);
    EXPECT_FALSE(controller.gamePaused());

    const base::Hold cards = world().kitchenController->pause(KitchenController::Shows::noDisplay);
    tap("btn_powerup");
    EXPECT_FALSE(kitchen().hud->powerupMenuOpened()) << "nobody sees the button";
}

TEST_F(HudTest, MoreGuestsAreSoldWhileAChairIsEmptyAndCloseTheMenuToComeIn) {
    enter("land001_lvl0008");
    const CustomerController& guests = *kitchen().customers;
    for (int frame = 0; frame < 100 && guests.hasFreeSlot(); ++frame) platform->step(50);
    ASSERT_FALSE(guests.hasFreeSlot()) << "they are on their way";
    ASSERT_LT(guests.customersAppearTotal(), 4);
    world().scalarUtil->setScalar("ps_hardCash", 100);
    auto& prompt = store::PopupPurchasePrompt::getInstance(world());
    const auto& bell = *byName("btn_powerup4", &menu());
    tap("btn_powerup");
    EXPECT_EQ(bell.alpha, 1);
    tap("btn_powerup4", 3);
    ASSERT_TRUE(prompt.isOpen());
    platform->step(1000);
    prompt.selectItem("purchase_btn");
    for (int frame = 0; frame < 100; ++frame) platform->step(50);
    EXPECT_FALSE(kitchen().hud->powerupMenuOpened());
    EXPECT_EQ(guests.customersAppearTotal(), 4);
    tap("btn_powerup");
    EXPECT_LT(bell.alpha, 1);
    tap("btn_powerup4", 3);
    EXPECT_FALSE(prompt.isOpen()) << "somebody sits on every chair";
}

TEST_F(HudTest, AnIconAtTheEdgeIsPaleUntilItsPowerUpCanHelpSomebody) {
    enterAlone("land001_lvl0008");
    world().scalarUtil->setScalar("pu_heart_freeze", 1);
    bus().dispatchKeyEvent("powerup_activated");
    const auto& icon = part("powerup2");  // beside the wand
    ASSERT_TRUE(icon.visible);
    EXPECT_LT(icon.alpha, 1);
    kitchen().customers->makeCustomer(true);
    for (int frame = 0; frame < 100; ++frame) platform->step(50);
    EXPECT_EQ(icon.alpha, 1);
}

TEST_F(HudTest, InAFeastTheMenuSellsAgainWhateverBecameOfTheLastPurchase) {
    enterAlone("lanterns_lvl1000");
    world().scalarUtil->setScalar("ps_hardCash", 100);
    auto& prompt = store::PopupPurchasePrompt::getInstance(world());
    tap("btn_powerup");
    for (int purchase = 0; purchase < 2; ++purchase) {
        tap("btn_powerup1");
        ASSERT_TRUE(prompt.isOpen()) << purchase;
        platform->step(1000);
        prompt.selectItem("purchase_btn");
        platform->step(1200);
        EXPECT_EQ(world().scalarUtil->getScalar("pu_sp_magic_wand"), 1);
        world().scalarUtil->setScalar("pu_sp_magic_wand", 0);  // fired from its place beside the menu
    }
}

TEST_F(HudTest, AWandWaitsForAGuestUntilADisplayButtonIsTapped) {
    start();
    debug::jumpToLevel(world(), "land001_lvl0008");
    world().scalarUtil->setScalar("pu_magic_wand", 12);
    ASSERT_TRUE(waitForKitchen());
    const auto& icon = part("powerup1");
    EXPECT_TRUE(icon.visible);
    EXPECT_EQ(byName<stage::Clip>("number2", &icon)->currentFrame(), 3);

    tap("in_game_powerup", 0);
    ASSERT_TRUE(kitchen().powerUps->powerupClicked);
    EXPECT_EQ(kitchen().powerUps->powerupClicked->uid, "pu_magic_wand");
    EXPECT_FALSE(world().kitchenController->gamePaused()) << "nobody has ordered yet, and somebody must come";
    kitchen().selectElement(ctCustomerBubble, std::make_shared<CustomerTouchData>(3));
    EXPECT_TRUE(kitchen().powerUps->powerupClicked) << "nobody sits there";
    tap("btn_nothing");
    EXPECT_FALSE(kitchen().powerUps->powerupClicked);
    EXPECT_FALSE(world().kitchenController->gamePaused());
}

TEST_F(HudTest, PowerUpsKeepTheirPlacesAndASecondTapTakesTheQuestionBack) {
    start();
    debug::jumpToLevel(world(), "land002_lvl0013");
    for (const char* const uid : {"pu_magic_wand", "pu_heart_freeze", "pu_heart_blast", "pu_super_magic_wand", "pu_extra_time"})
        world().scalarUtil->setScalar(uid, 1);
    ASSERT_TRUE(waitForKitchen());
    const auto asks = [&](int place) {
        const auto* const asking = kitchen().powerUps->powerupClicked;
        tap("in_game_powerup", place);
        const auto* const now = kitchen().powerUps->powerupClicked;
        return now ? now->uid : asking ? "taken back" : "nothing";
    };
    EXPECT_EQ(asks(0), "pu_magic_wand");
    EXPECT_EQ(asks(0), "taken back");
    const auto use = [&](const char* uid, double left) {
        world().scalarUtil->setScalar(uid, left);
        bus().dispatchKeyEvent("powerup_activated");
    };
    use("pu_magic_wand", 0);
    EXPECT_FALSE(part("powerup1").visible) << "the clock has no place";
    EXPECT_TRUE(part("powerup2").visible);
    EXPECT_EQ(asks(0), "nothing");
    use("pu_magic_wand", 1);
    EXPECT_EQ(asks(0), "pu_magic_wand") << "won again, it is back in its place";

    bus().dispatchKeyEvent("tut_seq_started");
    EXPECT_FALSE(kitchen().powerUps->powerupClicked) << "a lesson lets nobody choose";
}

TEST_F(HudTest, TheGuestWhomTheWandIsMeantForIsServed) {
    enterAlone("land001_lvl0008");
    const int slot = kitchen().customers->makeCustomer(true, {}, "cust_anna");
    const auto guest = kitchen().customers->getCustomer(slot);
    ASSERT_TRUE(guest);
    world().scalarUtil->setScalar("pu_magic_wand", 1);
    const auto use = [&] {
        kitchen().powerUps->usePowerup(world().metaData->get<content::PowerUpsVO>("pu_magic_wand"));
        kitchen().selectElement(ctCustomerBubble, std::make_shared<CustomerTouchData>(slot));
    };
    use();
    EXPECT_TRUE(kitchen().powerUps->powerupClicked) << "he has not ordered yet";
    tap("btn_nothing");
    for (int frame = 0; frame < 1000 && !guest->isWaiting(); ++frame) platform->step(17);
    world().scalarUtil->setScalar("pu_magic_wand", 1);
    kitchen().powerUps->usePowerup(world().metaData->get<content::PowerUpsVO>("pu_magic_wand"));
    EXPECT_TRUE(world().kitchenController->gamePaused()) << "he may take his time to choose";
    kitchen().powerUps->stopAskingForCustomer();
    use();
    EXPECT_FALSE(kitchen().powerUps->powerupClicked);
    EXPECT_FALSE(world().kitchenController->gamePaused());
    platform->step(2000);
    EXPECT_TRUE(guest->isServed());
}

TEST_F(HudTest, TheSignForTheLastOrdersHangsAboveTheChefAndHidesNothingThatStillCounts) {
    start();
    program->context.screenResolutionY = program->context.screenResolutionX * 9 / 16;  // there the orders begin right below the display
    enterAlone("land001_lvl0005");
    for (int guest = 0; guest < 4; ++guest) kitchen().customers->makeCustomer(true);
    for (int frame = 0; frame < 100; ++frame) platform->step(50);
    kitchen().view->showLastOrders();
    platform->step(500);
    const stage::Rect sign = byName("s_last_orders", &stage())->parent()->bounds(stage());
    EXPECT_LT(sign.bottom(), kitchen().view->layerPlayerAvatar->bounds(stage()).y) << "there the chef walks about, and coins lie";
    const auto expectClear = [&](const stage::DisplayObject* part) {
        if (!part || !part->visible) return;
        EXPECT_TRUE(sign.common(part->bounds(stage())).empty()) << part->name << " in " << hud().currentLabel();
    };
    for (int slot = 0; slot < 4; ++slot)
        for (const char* const name : {"main_order_img", "component_bubble_order_count"})
            expectClear(byName(name, kitchen().customers->getCustomerView(slot)->orderBubble->displayObj().get()));
    for (const char* const name : {"btn_pause", "btn_powerup"}) expectClear(byName(name, &stage()));
    for (int frame = 1; frame <= hud().totalFrames(); ++frame) {
        hud().gotoAndStop(frame);
        for (const char* const name : {"coin_hud", "score_hud", "heart_hud", "order_goal1", "timer_bar"}) expectClear(byName(name, &hud()));
    }
}

TEST_F(HudTest, WhatALevelAddsToTheSharedClipsGoesWithIt) {
    enterAlone("land001_lvl0008");
    const std::size_t objects = game::countObjects(hud());
    for (int again = 0; again < 2; ++again) {
        world().kitchenController->reInit();
        ASSERT_TRUE(waitForKitchen());
    }
    EXPECT_EQ(game::countObjects(hud()), objects);
    world().kitchenController->destroy();
    EXPECT_EQ(byName("hud_effects", &hud()), nullptr);
}

}  // namespace
}  // namespace kitchen
