#include "assets/asset_groups.h"
#include "assets/simple_assets.h"
#include "clips/find_child.h"
#include "content/meta_data.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/reward_rows.h"
#include "content/rows/rule_rows.h"
#include "content/scalar_util.h"
#include "guide/tutorial_controller.h"
#include "kitchen/avatar_controller.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/customer_model.h"
#include "kitchen/customers/customer_view.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/hud/kitchen_hud.h"
#include "kitchen/kitchen_input.h"
#include "kitchen/kitchen_view.h"
#include "kitchen/machines/machine_controller.h"
#include "kitchen/machines/machine_view.h"
#include "kitchen/machines/product_factory.h"
#include "kitchen/rules/power_up_controller.h"
#include "levels/popup_pause.h"
#include "map/map_panels.h"
#include "map/map_view.h"
#include "shell/inative_shell.h"
#include "tests/kitchen/open_level.h"

namespace kitchen {
namespace {

// Fingers and mice on the stage of an open level. Four guests sit there and have all the time in the world.
struct TapsTest : OpenLevelTest {
    void openWithGuests(const char* level = "land001_lvl0008") {
        enterAlone(level);
        for (int seat = 0; seat < 4; ++seat) kitchen().customers->makeCustomer(true);
        for (int frame = 0; frame < 300; ++frame) platform->step(17);
        for (const auto& guest : kitchen().customers->getCustomerModels()) {
            ASSERT_TRUE(guest && guest->isWaiting());
            guest->setCustomerPatience(1000, true);
        }
    }
    stage::Point bubbleOf(int seat) const { return kitchen().customers->getCustomerView(seat)->orderBubble->middle(); }
    void letTheChefFinish() const {
        for (int frame = 0; frame < 500 && kitchen().avatar->isAvatarBusy(); ++frame) platform->step(17);
    }
    void tapTwice(stage::Point place, std::int64_t between = 150) const {
        for (int i = 0; i < 2; ++i) {
            tap(place);
            platform->step(between);
        }
    }
    AbstractMachine& machineOf(const char* uid) const {
        return *kitchen().machines->getMachineModelByVO(world().metaData->get<content::MachineVO>(uid));
    }
    // What shows where nothing can be done.
    std::size_t crosses() const { return clips::FindChild::byNameWithDuplicates("img_check_dropped", &stage()).size(); }
    std::size_t waitingActions() const { return kitchen().avatar->actionQueue().getQueue().size(); }

    static constexpr const char* hearts = "ps_customerHearts";
    void dropHearts(std::initializer_list<int> seats) const {
        for (const int seat : seats) kitchen().lootDrops->dropRewards({std::string("2*") + hearts}, seat);
    }
    int collected() const { return kitchen().lootDrops->getAmount(hearts); }
    stage::Point dropAt(int seat) const {
        const stage::Point guest = kitchen().customers->getCustomerDooberCoordinate(seat);
        return {guest.x, guest.y + 20};
    }
};

TEST_F(TapsTest, AGuestWhoComesUpBehindTheCounterTakesNoTapsFromTheMachines) {
    enterAlone("land001_lvl0008");
    platform->step(10000);  // the soda is there
    const IKitchenUserControl& control = *kitchen().userControl;
    std::vector<std::pair<stage::Point, const stage::DisplayObject*>> meant;
    for (double x = 20; x < stage().stageWidth(); x += 40)
        for (double y = 20; y < stage().stageHeight(); y += 40)
            if (const auto* const object = control.objectAt({x, y})) meant.push_back({{x, y}, object});
    ASSERT_GT(meant.size(), 100u);
    for (int seat = 0; seat < 4; ++seat) kitchen().customers->makeCustomer(true);
    int taken = 0;
    for (int frame = 0; frame < 60; ++frame) {
        platform->step(17);
        for (const auto& [place, object] : meant) taken += control.objectAt(place) != object;
    }
    EXPECT_EQ(taken, 0);
}

TEST_F(TapsTest, TwelveQuickTapsAreDoneInTheirOrderAndTenOfThemMarked) {
    openWithGuests();
    for (const char* const place : {"btn_grill_1", "btn_fryer_1", "btn_buns", "btn_topping_1", "btn_cookies", "app_trash", "app_plate"})
        tap(middleOf(place));
    for (int seat = 0; seat < 4; ++seat) tap(bubbleOf(seat));
    tap(middleOf("app_soda"));

    const auto inOrder = [&] {
        std::vector<TouchData> things;
        for (const Errand& errand : kitchen().avatar->actionQueue().getQueue()) things.push_back(errand->touchData);
        return things;
    };
    std::vector<TouchData> left = inOrder();
    ASSERT_EQ(left.size(), 11) << "he is on his way to the first";
    int marks = 0;
    for (int i = 0; i < 12; ++i)
        if (const auto* const mark = clips::FindChild::byName("checkmark" + std::to_string(i), &stage())) marks += mark->visible;
    EXPECT_EQ(marks, 10);

    for (int frame = 0; frame < 3000 && kitchen().avatar->isAvatarBusy(); ++frame) {
        platform->step(17);
        const std::vector<TouchData> now = inOrder();
        left.erase(left.begin(), left.end() - static_cast<std::ptrdiff_t>(now.size()));
        ASSERT_EQ(now, left) << "one after the other";
    }
    EXPECT_TRUE(left.empty());
}

TEST_F(TapsTest, WhoHasNotOrderedYetShakesHisHeadWhetherTheChefBringsSomethingOrNot) {
    for (const bool bringsSoda : {false, true}) {
        enterAlone("land001_lvl0008");
        kitchen().customers->makeCustomer(true);
        const auto guest = kitchen().customers->getCustomer(0);
        for (int frame = 0; frame < 300 && guest->customerOrderState() != STATE_PREORDER; ++frame) platform->step(17);
        if (bringsSoda) kitchen().avatar->giveAvatarProduct(dish("p_soda"));
        const stage::Point bubble = bubbleOf(0);
        guest->doAction();  // the chef is there
        platform->step(30);
        EXPECT_GT(bubbleOf(0).x, bubble.x) << bringsSoda;
        EXPECT_EQ(crosses(), 1) << bringsSoda;
    }
}

TEST_F(TapsTest, AGuestRefusesTheChefWhoBringsOnlyWhatHeDoesntWant) {
    openWithGuests();
    AvatarController& chef = *kitchen().avatar;
    const stage::Container& guest = *kitchen().customers->getCustomerView(2)->displayObj();
    const auto refuses = [&] {
        platform->step(1000);
        EXPECT_FALSE(clips::FindChild::byName("order_refused", &guest)->visible);
        const stage::Rect face = guest.childByName("character")->bounds(stage());
        tap({face.x + face.width / 2, face.y + face.height / 2});
        letTheChefFinish();
        return clips::FindChild::byName("order_refused", &guest)->visible;
    };
    kitchen().customers->changeCustomerOrder(2, dish("p_burger"), dish("p_soda"));
    EXPECT_TRUE(refuses()) << "there is nothing in his hands";
    for (int hand = 0; hand < 2; ++hand) chef.giveAvatarProduct(dish("p_soda"));
    EXPECT_FALSE(refuses()) << "it is the second of the two dishes";
    EXPECT_EQ(chef.getAvatarProducts().size(), 1);
    EXPECT_TRUE(refuses()) << "he wants only one of them";
    chef.giveAvatarProduct(dish("p_cookie"));
    EXPECT_FALSE(refuses()) << "everybody takes a present";
    EXPECT_EQ(chef.getAvatarProducts().size(), 1);

    // What he takes along on his way counts, too.
    kitchen().customers->changeCustomerOrder(1, dish("p_burger"));
    chef.giveAvatarProduct(dish("p_patty"));
    tap(middleOf("btn_buns"));
    letTheChefFinish();
    for (const stage::Point place : {middleOf("btn_grill_1"), middleOf("p_burger_final_product_bubble"), bubbleOf(1)}) tap(place);
    letTheChefFinish();
    EXPECT_TRUE(kitchen().customers->getCustomer(1)->isServed());
}

TEST_F(TapsTest, WhoForgetsTheBurgerOnTheBoardSeesItHop) {
    for (const char* const ordered : {"p_burger", "p_soda"}) {
        openWithGuests();
        kitchen().customers->changeCustomerOrder(2, dish(ordered));
        kitchen().avatar->giveAvatarProduct(dish("p_patty"));
        tap(middleOf("btn_buns"));
        letTheChefFinish();
        platform->step(1000);
        const auto* const burger = clips::FindChild::byName("p_burger_final_product_bubble", &stage())->parent()->parent();
        const double size = burger->scaleX;
        tap(bubbleOf(2));
        letTheChefFinish();
        platform->step(70);
        EXPECT_EQ(burger->scaleX > size, ordered == std::string_view("p_burger"));
    }
}

TEST_F(TapsTest, WhoHasJustTakenAPresentDoesntRefuseTheChefWhoWasSentTwice) {
    openWithGuests();
    for (const char* const way : {"btn_grill_1", "btn_buns", "btn_cookies"}) tap(middleOf(way));
    tap(bubbleOf(2));
    platform->step(450);
    ASSERT_TRUE(kitchen().avatar->isAvatarBusy());
    tap(bubbleOf(2));
    letTheChefFinish();
    EXPECT_TRUE(kitchen().avatar->getAvatarProducts().empty());
    EXPECT_FALSE(clips::FindChild::byName("order_refused", kitchen().customers->getCustomerView(2)->displayObj().get())->visible);
}

// By the wand, or because he had to wait for too long.
TEST_F(TapsTest, WhoNeedsNothingMoreGetsNoVisitAndTheChefGoesOnWithTheNextOne) {
    for (const bool wasServed : {true, false}) {
        openWithGuests();
        for (int seat = 0; seat < 4; ++seat) kitchen().customers->changeCustomerOrder(seat, dish(seat == 2 ? "p_soda" : "p_burger"));
        kitchen().avatar->giveAvatarProduct(dish("p_soda"));
        for (const int seat : {3, 0, 2}) tap(bubbleOf(seat));
        ASSERT_EQ(waitingActions(), 2);
        wasServed ? static_cast<void>(kitchen().customers->getCustomer(3)->serveOrder()) : kitchen().customers->destroyCustomer(3);
        EXPECT_EQ(waitingActions(), 1) << "he is on his way to the next one";
        letTheChefFinish();
        EXPECT_TRUE(kitchen().customers->getCustomer(2)->isServed());
    }
}

TEST_F(TapsTest, WhereNothingCanBeDoneACrossShows) {
    openWithGuests();
    const auto refuses = [&](const char* place) {
        platform->step(1000);
        tap(middleOf(place));
        letTheChefFinish();
        return crosses() == 1;
    };
    EXPECT_TRUE(refuses("btn_topping_1")) << "there is nothing to put it on";
    tap(middleOf("btn_grill_1"));
    platform->step(6000);
    while (!kitchen().avatar->areAvatarHandsFull())
        kitchen().avatar->giveAvatarProduct(kitchen().products->createProduct("p_patty", {{*world().metaData, "c_patty", "i_beef"}}));
    EXPECT_TRUE(refuses("btn_grill_1")) << "no hand is free";

    // On his way he may still get rid of something.
    tap(middleOf("app_trash"));
    tap(middleOf("app_soda"));
    platform->step(400);
    tap(middleOf("app_soda"));
    tap(middleOf("app_trash"));
    letTheChefFinish();
    EXPECT_EQ(kitchen().avatar->getAvatarProducts().size(), 1) << "that costs nothing else that was planned";
}

TEST_F(TapsTest, WhoWantsEggsWhileThePancakesCookGetsBoth) {
    for (const bool early : {false, true}) {
        SCOPED_TRACE(early ? "before the chef is there" : "when he has begun");
        enterAlone("land003_lvl0024");
        tap(middleOf("btn_griddle_1"));
        if (!early) letTheChefFinish();
        tap(middleOf("btn_griddle_2"));
        letTheChefFinish();
        EXPECT_EQ(crosses(), 0);
        ASSERT_EQ(kitchen().avatar->getAvatarProducts().size(), 1);
        EXPECT_EQ(kitchen().avatar->getAvatarProducts().front()->productUID(), "p_pancakes");
        EXPECT_EQ(machineOf("app_griddle").matchedProducts().front()->uid, "p_eggs");
    }
}

TEST_F(TapsTest, WhoComesWhileTheMachineWorksGetsTheDishAndBeginsTheNextIfHeHasItsParts) {
    const struct {
        const char *level, *button, *machine, *made;
        std::array<const char*, 2> carried;
    } cases[] = {{"land003_lvl0020", "btn_filling_1", "app_oven", "p_croissant", {"p_dough", "p_cocoa"}},
                 {"land002_lvl0013", "btn_milk", "app_blender", "p_shake", {"p_scoop", "p_fruit"}}};
    for (const auto& [level, button, uid, made, carried] : cases)
        for (const bool hasNext : {false, true}) {
            enterAlone(level);
            AvatarController& chef = *kitchen().avatar;
            for (int taps = 0; taps < 2; ++taps) {
                for (const char* const part : carried)
                    if (taps == 0 || hasNext) chef.giveAvatarProduct(dish(part));
                tap(middleOf(button));
                letTheChefFinish();
                platform->step(1000);
            }
            ASSERT_FALSE(chef.getAvatarProducts().empty());
            EXPECT_EQ(chef.getAvatarProducts().back()->productUID(), made);
            EXPECT_EQ(machineOf(uid).state(), hasNext ? AbstractMachine::STATE_WORKING : AbstractMachine::STATE_WAITING) << uid;
        }
}

TEST_F(TapsTest, TheChefWaitsForADishThatHasJustBegunAndThenDoesWhatWasPlannedAfterIt) {
    for (const auto& [level, ingredient, uid] :
         {std::tuple{"land001_lvl0008", "btn_grill_1", "app_grill"}, {"land002_lvl0012", "btn_waffles", "app_waffles"}}) {
        enterAlone(level);
        tap(middleOf(ingredient));
        platform->step(80);
        tap(kitchen().machines->getMachineViewByVO(machineOf(uid).machineVO)->getCheckmarkFinalProductPos(0));
        platform->step(80);
        tap(middleOf("app_trash"));
        letTheChefFinish();
        EXPECT_EQ(crosses(), 0) << uid;
        EXPECT_TRUE(kitchen().avatar->getAvatarProducts().empty()) << "he has thrown it away";
        EXPECT_EQ(machineOf(uid).state(), AbstractMachine::STATE_WAITING);
    }
}

// Whoever taps right into it doesn't mean the fryer behind it, and the dish that lies there.
TEST_F(TapsTest, ARawDoughnutHasNoHoleForTaps) {
    enterAlone("land003_lvl0021");
    const stage::DisplayObject& doughnuts = *clips::FindChild::byName("btn_ring", &stage());
    const stage::Rect box = doughnuts.bounds(stage());
    for (double across = 0.25; across < 0.8; across += 0.01)
        EXPECT_TRUE(doughnuts.hitTestPixel({box.x + across * box.width, box.y + 0.55 * box.height})) << across;
}

TEST_F(TapsTest, WhoHoldsDoughIntoTheOvenSeesWhatItLacks) {
    enterAlone("land003_lvl0022");
    kitchen().avatar->giveAvatarProduct(dish("p_dough"));
    const auto* const filling = clips::FindChild::byName("btn_filling_1", &stage());
    const double size = filling->scaleX;
    const stage::Point oven = middleOf("app_oven");
    for (const double from : {300, 0}) {
        stage().pointerPressed({oven.x - from, oven.y});
        stage().pointerReleased(oven);
        letTheChefFinish();
        platform->step(70);
        EXPECT_EQ(filling->scaleX > size, from == 0) << "a stroke only sweeps up";
        platform->step(1000);
    }
}

TEST_F(TapsTest, WhoWantsToPutSomethingDownOnTheBoardSeesWhatBelongsThere) {
    openWithGuests();
    kitchen().avatar->giveAvatarProduct(dish("p_soda"));
    const auto popsUp = [this](const char* machine, const char* tray) {
        const auto* const button = clips::FindChild::byName(tray, &stage());
        const double size = button->scaleX;
        const MachineView& view = *kitchen().machines->getMachineViewByVO(machineOf(machine).machineVO);
        tap(view.getCheckmarkFinalProductPos(0));
        letTheChefFinish();
        platform->step(70);
        const bool grown = button->scaleX > size;
        platform->step(500);
        return grown && button->scaleX == size;
    };
    EXPECT_TRUE(popsUp("app_buns", "btn_buns"));
    EXPECT_TRUE(popsUp("app_toppings", "btn_topping_1"));
    EXPECT_TRUE(popsUp("app_toppings", "btn_topping_2"));
}

TEST_F(TapsTest, TheSecondHalfOfADoubleTapUndoesNothingAndMeansNothingElse) {
    openWithGuests();
    world().scalarUtil->setScalar("pu_magic_wand", 1);
    AvatarController& chef = *kitchen().avatar;
    for (int hand = 0; hand < 2; ++hand)
        chef.giveAvatarProduct(kitchen().products->createProduct("p_patty", {{*world().metaData, "c_patty", "i_beef"}}));
    const auto tapAndSlip = [&](stage::Point place) {
        tap(place);
        platform->step(200);
        tap({place.x + 15, place.y - 15});
        platform->step(200);
        letTheChefFinish();
    };
    tapAndSlip(middleOf("app_trash"));
    EXPECT_EQ(chef.getAvatarProducts().size(), 1) << "the other one stays";
    tapAndSlip(middleOf("btn_cookies"));
    EXPECT_EQ(chef.getAvatarProducts().size(), 2) << "the cookie isn't put back";
    platform->step(stage::toLookUp);
    tap(middleOf("btn_cookies"));
    letTheChefFinish();
    EXPECT_EQ(chef.getAvatarProducts().size(), 1) << "now it is";
    tapAndSlip(middleOf("app_plate"));
    EXPECT_EQ(chef.getAvatarProducts().size(), 0) << "it stays on the plate";

    tapAndSlip(middleOf("btn_powerup"));
    ASSERT_TRUE(kitchen().hud->powerupMenuOpened());
    tapAndSlip(middleOf("btn_powerup1"));
    ASSERT_TRUE(kitchen().powerUps->powerupClicked) << "the guest behind the menu isn't chosen";
    chef.giveAvatarProduct(dish("p_cookie"));
    tapAndSlip(bubbleOf(0));
    EXPECT_FALSE(kitchen().powerUps->powerupClicked);
    EXPECT_EQ(chef.getAvatarProducts().size(), 1) << "nobody goes to the guest";
}

TEST_F(TapsTest, TheSecondOfTwoQuickTapsGoesOnWithWhatTheFirstHasBegun) {
    using Dishes = std::vector<std::string>;
    const struct {
        const char *level, *button;
        Dishes carried, left;
    } cases[] = {{"land001_lvl0008", "btn_buns", {"p_patty", "p_patty"}, {"p_burger"}},
                 {"land001_lvl0008", "app_buns", {"p_patty", "p_patty"}, {"p_burger"}},
                 {"land001_lvl0008", "btn_buns", {"p_patty"}, {"p_burger"}},
                 {"land002_lvl0013", "btn_cones", {"p_scoop", "p_scoop"}, {"p_cone"}},
                 {"land001_lvl0008", "btn_topping_1", {"p_burger", "p_burger"}, {"p_burger", "p_cheeseburger"}},
                 {"land002_lvl0012", "btn_glass_1", {"p_scoop"}, {}},
                 {"land002_lvl0014", "btn_berries", {"p_waffle", "p_scoop"}, {"p_beach_waffle"}},
                 {"land002_lvl0014", "btn_berries", {"p_waffle"}, {}},
                 {"land002_lvl0013", "btn_milk", {"p_scoop", "p_fruit"}, {}},
                 {"land003_lvl0020", "btn_filling_1", {"p_dough"}, {}},
                 {"land003_lvl0024", "btn_honey", {"p_eggs", "p_coffee"}, {"p_coffee"}}};
    for (const auto& [level, button, carried, left] : cases)
        for (const bool early : {false, true}) {
            SCOPED_TRACE(std::string(button) + (early ? ", before he has them" : ""));
            enterAlone(level);
            AvatarController& chef = *kitchen().avatar;
            const auto fillHands = [&] {
                for (const std::string& each : carried) chef.giveAvatarProduct(dish(each));
            };
            const stage::Rect area = clips::FindChild::byName(button, &stage())->bounds(stage());
            const stage::Point place{area.x + area.width / 2, area.bottom() - 10};  // of the tray, below what lies on it
            early ? chef.actionQueue().addGoToAction(std::make_shared<CustomerTouchData>(0), {300, 800}, {}) : fillHands();
            tapTwice(place);
            if (early) fillHands();
            letTheChefFinish();
            Dishes now;
            for (const auto& dish : chef.getAvatarProducts()) now.push_back(dish->productUID());
            EXPECT_EQ(now, left);
        }
}

TEST_F(TapsTest, WhatIsThereWhenTheChefComesCanBeTappedBefore) {
    openWithGuests();
    AvatarController& chef = *kitchen().avatar;
    const content::MachineVO& buns = world().metaData->get<content::MachineVO>("app_buns");
    const stage::Point dish = kitchen().machines->getMachineViewByVO(buns)->getCheckmarkFinalProductPos(0);
    tap(middleOf("btn_grill_1"));
    platform->step(3500);
    tap(middleOf("app_soda"));
    tap(middleOf("typ_grill"));  // still raw
    tap(middleOf("btn_buns"));
    for (int i = 0; i < 2; ++i) tap(dish);
    letTheChefFinish();
    ASSERT_EQ(chef.getAvatarProducts().size(), 2);
    EXPECT_EQ(chef.getAvatarProducts()[1]->productUID(), "p_burger");
}

TEST_F(TapsTest, WhoSweepsUpCoinsAndEndsOnTheGrillSendsNobodyThere) {
    openWithGuests();
    dropHearts({0, 1, 2});
    platform->step(1500);
    tap(middleOf("btn_grill_1"));
    tap(middleOf("btn_fryer_1"));
    const stage::Point from = dropAt(2), to = middleOf("typ_grill");
    stage().pointerMoved(from);
    stage().pointerPressed(from);
    for (const stage::Point place : {dropAt(1), dropAt(0), to}) {
        platform->step(34);
        stage().pointerMoved(place);
    }
    stage().pointerReleased(to);
    EXPECT_GT(collected(), 0);
    EXPECT_EQ(waitingActions(), 1);
    std::size_t most = 0;
    for (int frame = 0; frame < 500 && kitchen().avatar->isAvatarBusy(); ++frame) platform->step(17), most = std::max(most, crosses());
    EXPECT_EQ(most, 0);
}

TEST_F(TapsTest, TheChefWaitsForWhatIsAsGoodAsDone) {
    openWithGuests();
    AvatarController& chef = *kitchen().avatar;
    const auto& grill = machineOf("app_grill");
    tap(middleOf("btn_grill_1"));
    letTheChefFinish();
    while (grill.cooking().timeLeft() > 1400) platform->step(17);
    for (const char* const place : {"typ_grill", "btn_buns", "app_soda"}) tap(middleOf(place));
    EXPECT_EQ(waitingActions(), 2);
    letTheChefFinish();
    ASSERT_EQ(chef.getAvatarProducts().size(), 1) << "the soda";
    EXPECT_EQ(grill.state(), AbstractMachine::STATE_WAITING);
    tap(middleOf("btn_buns"));
    letTheChefFinish();
    EXPECT_EQ(chef.getAvatarProducts().size(), 2) << "and the burger";
}

TEST_F(TapsTest, WhoTapsATrayGetsAnotherPortionOfThatAndTheChefWaitsForNoSecondOneThatNobodyNeeds) {
    for (const int burgers : {0, 1, 2}) {
        SCOPED_TRACE(burgers);
        openWithGuests("land001_lvl0008");
        for (int seat = 0; seat < 4; ++seat) kitchen().customers->changeCustomerOrder(seat, dish(seat < burgers ? "p_burger" : "p_soda"));
        const auto& grill = machineOf("app_grill");
        for (int portions = 0; portions < 2; ++portions) {
            tap(middleOf("btn_grill_1"));
            letTheChefFinish();
            platform->step(1000);
        }
        EXPECT_EQ(kitchen().avatar->getAvatarProducts().size(), 1);
        ASSERT_EQ(grill.state(), AbstractMachine::STATE_WORKING);
        tap(middleOf("typ_grill"));
        letTheChefFinish();
        EXPECT_EQ(kitchen().avatar->getAvatarProducts().size(), std::max(1, burgers));
    }
}

// Also before the chef has been there. Of what is always made he takes another one only for another guest.
TEST_F(TapsTest, ADishCanBeOrderedAndFetchedWithTwoTapsInOnePlace) {
    const struct {
        const char *level, *uid;
        std::vector<const char*> taps;
        int guests;
    } cases[] = {{"land002_lvl0013", "p_shake", {"btn_scoop_1", "btn_fruit_1", "btn_milk", "btn_milk"}, 1},
                 {"land003_lvl0024", "p_coffee", {"typ_coffee", "typ_coffee"}, 1},
                 {"land001_lvl0008", "p_soda", {"app_soda", "app_soda"}, 2},
                 {"land001_lvl0008", "p_soda", {"app_soda", "app_soda"}, 1}};
    for (const auto& [level, uid, taps, guests] : cases) {
        SCOPED_TRACE(uid);
        openWithGuests(level);
        const auto order = [&] { return std::move(kitchen().products->createProductFromIngredients(uid, {"i_banana"})[0]); };
        const auto wanted = order();
        std::vector<stage::Point> places;
        for (const char* const each : taps) places.push_back(middleOf(each));
        for (int seat = 0; seat < 4; ++seat) {
            if (seat >= guests) {
                kitchen().customers->destroyCustomer(seat);
                continue;
            }
            kitchen().customers->changeCustomerOrder(seat, order());
            places.push_back(bubbleOf(seat));
        }
        for (const stage::Point place : places) {
            tap(place);
            platform->step(350);
        }
        letTheChefFinish();
        EXPECT_FALSE(kitchen().customers->somebodyWants(*wanted));
        EXPECT_TRUE(kitchen().avatar->getAvatarProducts().empty());
    }
}

// Planned with the rest, or tapped when he waits for the fries already.
TEST_F(TapsTest, WhatNoGuestNeedsHeFetchesWhenNothingElseIsLeftToDo) {
    for (const int between : {150, 1200}) {
        openWithGuests();
        for (int seat = 0; seat < 4; ++seat) kitchen().customers->changeCustomerOrder(seat, dish("p_soda"));
        AvatarController& chef = *kitchen().avatar;
        const AbstractMachine& fryer = machineOf("app_fryer");
        for (const stage::Point place : {middleOf("btn_fryer_1"), middleOf("typ_fryer"), middleOf("app_soda"), bubbleOf(0)}) {
            tap(place);
            platform->step(between);
        }
        for (int frame = 0; frame < 300 && !kitchen().customers->getCustomer(0)->isServed(); ++frame) platform->step(17);
        EXPECT_EQ(fryer.state(), AbstractMachine::STATE_WORKING) << "the guest didn't wait for them";
        letTheChefFinish();
        ASSERT_EQ(chef.getAvatarProducts().size(), 1);
        EXPECT_EQ(chef.getAvatarProducts().front()->productUID(), "p_fries");
    }
}

TEST_F(TapsTest, ADishThatNobodyHasOrderedYetCanBePlannedToItsEnd) {
    openWithGuests();
    for (int seat = 0; seat < 4; ++seat) kitchen().customers->changeCustomerOrder(seat, dish("p_soda"));
    const stage::Point burger = kitchen().machines->getMachineViewByVO(machineOf("app_buns").machineVO)->getCheckmarkFinalProductPos(0);
    for (const stage::Point place : {middleOf("btn_grill_1"), middleOf("typ_grill"), middleOf("btn_buns"), burger}) {
        tap(place);
        platform->step(350);
    }
    letTheChefFinish();
    ASSERT_EQ(kitchen().avatar->getAvatarProducts().size(), 1);
    EXPECT_EQ(kitchen().avatar->getAvatarProducts().front()->productUID(), "p_burger");
    EXPECT_EQ(crosses(), 0);
}

// All guests want soda, and each row needs the dish for which he waits.
TEST_F(TapsTest, APlanForADishThatNobodyHasOrderedYetIsDoneInItsOrder) {
    const struct {
        std::vector<const char*> carries, taps;  // and then the first guest
        std::vector<std::string> left;
    } plans[] = {{{"p_soda"}, {"btn_fryer_1", "typ_fryer", "typ_plate"}, {}},
                 {{"p_soda", "p_cookie"}, {"btn_fryer_1", "app_trash", "typ_fryer", "app_trash"}, {}},
                 {{}, {"btn_fryer_1", "typ_fryer", "btn_grill_1", "app_soda"}, {"p_fries"}}};
    for (const auto& plan : plans) {
        SCOPED_TRACE(plan.taps.back());
        openWithGuests("land001_lvl0008");
        for (int seat = 0; seat < 4; ++seat) kitchen().customers->changeCustomerOrder(seat, dish("p_soda"));
        AvatarController& chef = *kitchen().avatar;
        for (const char* const uid : plan.carries) chef.giveAvatarProduct(dish(uid));
        for (const char* const place : plan.taps) {
            tap(middleOf(place));
            platform->step(350);
        }
        tap(bubbleOf(0));
        letTheChefFinish();
        std::vector<std::string> left;
        for (const auto& each : chef.getAvatarProducts()) left.push_back(each->productUID());
        EXPECT_EQ(left, plan.left);
        EXPECT_TRUE(kitchen().customers->getCustomer(0)->isServed());
        EXPECT_EQ(crosses(), 0);
    }
}

TEST_F(TapsTest, WhatALessonWantsAndTheChefWasToldBeforeHeFetchesOnce) {
    enterAlone("land001_lvl0003");
    values().setPlayerScalar("tut_seq_fries_done", 0);
    bus().dispatchKeyEvent("meta.data.ready");
    tap(middleOf("btn_fryer_1"));
    letTheChefFinish();
    platform->step(1000);
    tap(middleOf("typ_fryer"));
    for (int frame = 0; frame < 600 && !world().tutorials->isShowing(); ++frame) platform->step(17);
    platform->step(1500);
    tap(middleOf("p_fries_final_product_bubble"));
    platform->step(1000);
    EXPECT_FALSE(world().tutorials->isShowing());
    EXPECT_EQ(kitchen().avatar->getAvatarProducts().size(), 1);
}

TEST_F(TapsTest, HeWaitsAsLongForADishWhenAPauseCameBetween) {
    openWithGuests();
    AvatarController& chef = *kitchen().avatar;
    const auto& grill = machineOf("app_grill");
    for (const char* const place : {"btn_grill_1", "app_trash"}) tap(middleOf(place));
    letTheChefFinish();
    while (grill.cooking().timeLeft() > chef.timeTo(grill.machineVO.avatarLocation) + 1200) platform->step(17);
    tap(middleOf("typ_grill"));
    ASSERT_TRUE(chef.isAvatarBusy());
    base::Hold pause = world().kitchenController->pause();
    platform->step(5000);
    pause = nullptr;
    letTheChefFinish();
    EXPECT_EQ(chef.getAvatarProducts().size(), 1);
}

TEST_F(TapsTest, ASecondToppingGoesOnWhatLiesThereUnlessThatSpoilsAnOrder) {
    const struct {
        const char *level, *ordered, *alsoOrdered, *made;
    } cases[] = {{"land001_lvl0008", "p_soda", "p_soda", "p_deluxe_burger"},
                 {"land001_lvl0008", "p_soda", "p_cheeseburger", "p_cheeseburger"},
                 {"land001_lvl0008", "p_deluxe_burger", "p_cheeseburger", "p_deluxe_burger"},
                 {"land001_lvl0005", "p_soda", "p_soda", "p_cheeseburger"}};  // nobody orders a deluxe burger there
    for (const auto& [level, ordered, alsoOrdered, made] : cases) {
        openWithGuests(level);
        AvatarController& chef = *kitchen().avatar;
        const auto& board = machineOf("app_toppings");
        for (int seat = 0; seat < 4; ++seat) kitchen().customers->changeCustomerOrder(seat, dish(seat < 2 ? ordered : alsoOrdered));
        chef.giveAvatarProduct(dish("p_burger"));
        for (const char* const topping : {"btn_topping_1", "btn_topping_2"}) {
            tap(middleOf(topping));
            letTheChefFinish();
            platform->step(stage::doubleTap);
        }
        EXPECT_TRUE(chef.getAvatarProducts().empty());
        EXPECT_EQ(board.finalProducts()[0]->productUID(), made) << level << ": " << ordered << " and " << alsoOrdered;
    }
}

TEST_F(TapsTest, ToppingsComeInAnyOrderUnlessThatSpoilsAnOrder) {
    using Dishes = std::vector<std::string>;
    const struct {
        const char *level, *machine, *button;
        Dishes carried;
        const char *ordered, *made;
        Dishes left;
    } cases[] = {{"land001_lvl0008", "app_toppings", "btn_topping_1", {"p_garden_burger"}, "p_soda", "p_deluxe_burger", {}},
                 {"land003_lvl0022", "app_spreads", "btn_spread_1", {"p_berry_pancakes"}, "p_eggs", "p_summit_stack", {}},
                 {"land001_lvl0008",
                  "app_toppings",
                  "btn_topping_1",
                  {"p_burger", "p_garden_burger"},
                  "p_deluxe_burger",
                  "p_deluxe_burger",
                  {"p_burger"}},
                 {"land001_lvl0008", "app_toppings", "btn_topping_1", {"p_garden_burger"}, "p_garden_burger", "", {"p_garden_burger"}},
                 {"land001_lvl0005", "app_toppings", "btn_topping_1", {"p_garden_burger"}, "p_soda", "", {"p_garden_burger"}},
                 {"land001_lvl0008",
                  "app_toppings",
                  "btn_topping_1",
                  {"p_garden_burger", "p_burger"},
                  "p_soda",
                  "p_cheeseburger",
                  {"p_garden_burger"}}};
    for (const auto& [level, uid, button, carried, ordered, made, left] : cases) {
        SCOPED_TRACE(std::string(level) + ", " + ordered);
        openWithGuests(level);
        AvatarController& chef = *kitchen().avatar;
        const auto& board = machineOf(uid);
        for (int seat = 0; seat < 4; ++seat) kitchen().customers->changeCustomerOrder(seat, dish(ordered));
        for (const std::string& each : carried) chef.giveAvatarProduct(dish(each));
        tap(middleOf(button));
        letTheChefFinish();
        Dishes now;
        for (const auto& dish : chef.getAvatarProducts()) now.push_back(dish->productUID());
        EXPECT_EQ(now, left);
        ASSERT_EQ(board.finalProducts().size(), *made ? 1 : 0);
        EXPECT_TRUE(!*made || board.finalProducts()[0]->equals(*dish(made)));
    }
}

TEST_F(TapsTest, TwoQuickTapsOnADishTakeTwoPortionsAlsoIfItIsDoneBetweenThem) {
    for (const bool early : {false, true}) {
        openWithGuests();
        const auto& fryer = machineOf("app_fryer");
        fryer.modifierList->addModifier("mod_bonus_serving", 2);
        tap(middleOf("btn_fryer_1"));
        letTheChefFinish();
        while (early ? fryer.cooking().timeLeft() > 100 : fryer.state() == AbstractMachine::STATE_WORKING) platform->step(17);
        tapTwice(middleOf("typ_fryer"));
        letTheChefFinish();
        EXPECT_EQ(kitchen().avatar->getAvatarProducts().size(), 2) << early;
    }
}

TEST_F(TapsTest, TwoQuickTapsOnABurgerServeTwoGuestsWithWhatTheChefBrings) {
    openWithGuests();
    for (int seat = 0; seat < 4; ++seat) kitchen().customers->changeCustomerOrder(seat, dish("p_burger"));
    AvatarController& chef = *kitchen().avatar;
    const auto& buns = machineOf("app_buns");
    chef.giveAvatarProduct(dish("p_patty"));
    tap(middleOf("btn_buns"));
    letTheChefFinish();
    chef.giveAvatarProduct(dish("p_patty"));
    platform->step(stage::doubleTap);
    const stage::Point burger = middleOf("p_burger_final_product_bubble");
    tapTwice(burger);
    letTheChefFinish();
    EXPECT_EQ(chef.getAvatarProducts().size(), 2);
    EXPECT_EQ(buns.state(), AbstractMachine::STATE_WAITING);
}

TEST_F(TapsTest, HeWaitsForTheDoughnutThoughHeHasWhatComesWithIt) {
    openWithGuests("land003_lvl0021");
    AvatarController& chef = *kitchen().avatar;
    chef.giveAvatarProduct(dish("p_doughnut_hole"));
    tap(middleOf("btn_ring"));
    letTheChefFinish();
    platform->step(1000);
    tap(kitchen().machines->getMachineViewByVO(machineOf("app_doughnuts").machineVO)->getCheckmarkFinalProductPos(1));
    letTheChefFinish();
    ASSERT_EQ(chef.getAvatarProducts().size(), 2);
    EXPECT_EQ(chef.getAvatarProducts().back()->productUID(), "p_doughnut");
}

TEST_F(TapsTest, TwoTapsOnAMachineFetchTwoPortionsWhereverTheyMeetIt) {
    for (const char* const place : {"btn_fryer_1", "typ_fryer"}) {
        openWithGuests("land001_lvl0003");
        tap(middleOf("btn_fryer_1"));
        platform->step(7000);
        tapTwice(middleOf(place), 200);
        letTheChefFinish();
        EXPECT_EQ(kitchen().avatar->getAvatarProducts().size(), 2) << place;
    }
}

TEST_F(TapsTest, HePutsDownWhatNobodyNeedsAndThrowsAwayAPattyRatherThanABurger) {
    openWithGuests();
    AvatarController& chef = *kitchen().avatar;
    const struct {
        const char *ordered, *first, *last, *leftByBin, *leftByPlate;
    } cases[] = {{"p_burger", "p_burger", "p_soda", "p_burger", "p_burger"},   {"p_burger", "p_soda", "p_burger", "p_burger", "p_burger"},
                 {"p_burger", "p_cookie", "p_burger", "p_burger", "p_burger"}, {"p_fries", "p_burger", "p_patty", "p_burger", "p_patty"},
                 {"p_fries", "p_patty", "p_burger", "p_burger", "p_burger"},   {"p_fries", "p_burger", "p_soda", "p_soda", "p_soda"}};
    for (const auto& [ordered, first, last, leftByBin, leftByPlate] : cases)
        for (const auto& [place, left] : {std::pair{"app_trash", leftByBin}, {"app_plate", leftByPlate}}) {
            SCOPED_TRACE(std::string(place) + ": " + first + " and " + last);
            for (int seat = 0; seat < 4; ++seat) kitchen().customers->changeCustomerOrder(seat, dish(ordered));
            for (const char* const uid : {first, last}) chef.giveAvatarProduct(dish(uid));
            tap(middleOf(place));
            letTheChefFinish();
            ASSERT_EQ(chef.getAvatarProducts().size(), 1);
            EXPECT_EQ(chef.getAvatarProducts().front()->productUID(), left);
            chef.removeAvatarProduct(*chef.getAvatarProducts().front());
            machineOf("app_plate").reset();
            platform->step(1000);
        }
}

TEST_F(TapsTest, TwoTapsOnTheBinThrowAwayTwoOfTheSameThatNobodyNeeds) {
    openWithGuests();
    for (int seat = 0; seat < 4; ++seat) kitchen().customers->changeCustomerOrder(seat, dish("p_burger"));
    AvatarController& chef = *kitchen().avatar;
    const stage::Point bin = middleOf("app_trash");
    for (const auto& [first, second, left] :
         {std::tuple{"p_soda", "p_soda", 0}, {"p_soda", "p_patty", 1}, {"p_soda", "p_burger", 1}, {"p_burger", "p_burger", 1}})
        for (const double beside : {0, 60}) {
            for (const char* const uid : {first, second}) chef.giveAvatarProduct(dish(uid));
            for (const double x : {bin.x, bin.x + beside}) {
                tap({x, bin.y});
                platform->step(200);
            }
            letTheChefFinish();
            EXPECT_EQ(chef.getAvatarProducts().size(), left) << first << " " << second << " " << beside;
            while (!chef.getAvatarProducts().empty()) chef.removeAvatarProduct(*chef.getAvatarProducts().front());
            platform->step(1000);
        }
}

// When the fingers come down decides, and not how long they stay.
TEST_F(TapsTest, WhereTheChefStandsAlreadyASecondTapIsAlwaysOneOrTheOther) {
    openWithGuests();
    for (int seat = 0; seat < 4; ++seat) kitchen().customers->changeCustomerOrder(seat, dish("p_burger"));
    AvatarController& chef = *kitchen().avatar;
    const stage::Point bin = middleOf("app_trash");
    tap(bin);
    letTheChefFinish();
    const struct {
        int between;  // the presses
        const char* second;
        int left;
    } cases[] = {{280, "p_soda", 0}, {280, "p_cookie", 1}, {400, "p_cookie", 0}};
    for (const auto& [between, second, left] : cases) {
        platform->step(1000);
        for (const char* const uid : {"p_soda", second}) chef.giveAvatarProduct(dish(uid));
        for (const int stays : {20, 100}) {
            stage().pointerPressed(bin);
            platform->step(stays);
            stage().pointerReleased(bin);
            platform->step(between - stays);
        }
        EXPECT_EQ(chef.getAvatarProducts().size(), left) << between << " " << second;
        while (!chef.getAvatarProducts().empty()) chef.removeAvatarProduct(*chef.getAvatarProducts().front());
    }
}

TEST_F(TapsTest, WhoTapsTwiceAtTheDishThatFillsHisHandsHearsNoRefusal) {
    openWithGuests();
    AvatarController& chef = *kitchen().avatar;
    chef.giveAvatarProduct(dish("p_patty"));
    tap(middleOf("btn_buns"));
    letTheChefFinish();
    chef.giveAvatarProduct(dish("p_soda"));
    platform->step(stage::doubleTap);
    tapTwice(middleOf("p_burger_final_product_bubble"), 100);
    EXPECT_TRUE(chef.areAvatarHandsFull());
    EXPECT_EQ(crosses(), 0);
}

TEST_F(TapsTest, WhoTapsAMachineAgainAfterSomethingElseStartsItAnewAndWhoIsImpatientDoesNot) {
    for (const int timeLeft : {1200, 300})  // the second tap finds it at work, or the dish
        for (const bool isImpatient : {false, true}) {
            SCOPED_TRACE(std::to_string(timeLeft) + (isImpatient ? ", impatient" : ""));
            enterAlone("land002_lvl0012");
            const auto& waffles = machineOf("app_waffles");
            const stage::Point place = middleOf("typ_waffles");
            tap(place);
            letTheChefFinish();
            while (waffles.cooking().timeLeft() > timeLeft) platform->step(17);
            tap(middleOf("app_lemonade"));
            tap(place);
            platform->step(stage::doubleTap);
            if (!isImpatient) tap(middleOf("app_trash"));
            tap(place);
            ASSERT_NE(waffles.state(), AbstractMachine::STATE_WAITING) << "the first one is still there";
            letTheChefFinish();
            EXPECT_EQ(waffles.state(), isImpatient ? AbstractMachine::STATE_WAITING : AbstractMachine::STATE_WORKING);
        }
}

TEST_F(TapsTest, WhatIsMadeAnewMeanwhileCostsNothingElseThatWasPlanned) {
    enterAlone("land001_lvl0008");
    platform->step(4000);
    for (const char* const place : {"app_soda", "btn_cookies", "app_soda", "app_plate"}) {
        tap(middleOf(place));
        platform->step(150);
    }
    letTheChefFinish();
    EXPECT_EQ(kitchen().avatar->getAvatarProducts().size(), 1);
    EXPECT_EQ(machineOf("app_plate").state(), AbstractMachine::STATE_READY);
}

TEST_F(TapsTest, TheSecondTapOnADishStartsNothing) {
    const struct {
        const char *level, *machine, *button;
    } cases[] = {{"land001_lvl0008", "app_grill", "btn_grill_1"},
                 {"land001_lvl0008", "app_fryer", "btn_fryer_1"},
                 {"land002_lvl0016", "app_waffles", "btn_waffles"}};
    for (const auto& [level, uid, button] : cases)
        for (const int wait : {0, 5000}) {  // he stands there still, or has gone home
            SCOPED_TRACE(std::string(uid) + ", after " + std::to_string(wait));
            enterAlone(level);
            AbstractMachine& machine = machineOf(uid);
            tap(middleOf(button));
            letTheChefFinish();
            machine.modifierList->addModifier("instant_burn", 1);
            platform->step(wait);
            const stage::Point dish = middleOf("p_BURNED_final_product_bubble");
            tapTwice(dish, 200);
            letTheChefFinish();
            EXPECT_EQ(kitchen().avatar->getAvatarProducts().size(), 1);
            EXPECT_EQ(machine.state(), AbstractMachine::STATE_WAITING);
        }
}

TEST_F(TapsTest, WhoBringsAScoopAddsItWhereverHeTapsAndWhoBringsNoneTakesOutWhatLiesThere) {
    for (const stage::Point beside : {stage::Point{0, -40}, {0, 30}, {75, 0}}) {
        SCOPED_TRACE(std::to_string(beside.x) + " " + std::to_string(beside.y));
        enterAlone("land002_lvl0016");
        const AbstractMachine& bowl = machineOf("app_glasses");
        const stage::Point there = middleOf("btn_glass_1");
        const auto tapIt = [&] {
            platform->step(stage::toLookUp);
            tap({there.x + beside.x, there.y + beside.y});
            letTheChefFinish();
        };
        const auto tapWithAScoop = [&] {
            kitchen().avatar->giveAvatarProduct(
                kitchen().products->createProduct("p_scoop", {{*world().metaData, "c_scoop", "i_vanilla"}}));
            tapIt();
        };
        tapWithAScoop();
        ASSERT_TRUE(bowl.pendingProducts()[0]);
        tapIt();
        EXPECT_EQ(kitchen().avatar->getAvatarProducts().size(), 1);
        tapIt();
        tapWithAScoop();
        EXPECT_EQ(bowl.state(), AbstractMachine::STATE_READY);
    }
}

TEST_F(TapsTest, TheFirstScoopLiesBelowWhereverInTheBowlItIsTapped) {
    for (const int beside : {-8, 8, 80})
        for (const int between : {65, 450}) {
            SCOPED_TRACE(std::to_string(beside) + " " + std::to_string(between));
            enterAlone("land002_lvl0016");
            const auto& hands = kitchen().avatar->getAvatarProducts();
            const stage::Point vanilla = middleOf("btn_scoop_1"), chocolate = middleOf("btn_scoop_2");
            const stage::Point bowl{clips::FindChild::byName("btn_glass_2", &stage())->bounds(stage()).x + beside,
                                    middleOf("btn_glass_2").y};
            const stage::Point sundae =
                kitchen().machines->getMachineViewByVO(machineOf("app_glasses").machineVO)->getCheckmarkFinalProductPos(0);
            for (int sundaes = 0; sundaes < 2; ++sundaes)
                for (const stage::Point place : {chocolate, bowl, vanilla, bowl, sundae}) {
                    tap(place);
                    platform->step(between);
                }
            letTheChefFinish();
            ASSERT_EQ(hands.size(), 2);
            for (const auto& dish : hands) EXPECT_EQ(dish->components()[0].ingredientUID(), "i_vanilla") << "on top";
        }
}

// Where few pictures a second are drawn it may have come between two quick taps.
TEST_F(TapsTest, AScoopThatHasJustComeIntoTheBowlIsNotTakenOutByTheTapThatBringsTheNextOne) {
    for (const int frame : {17, 120}) {
        enterAlone("land002_lvl0016");
        const AbstractMachine& bowl = machineOf("app_glasses");
        const auto place = [&](const char* machine, int button) {
            const stage::Rect box =
                kitchen().machines->getMachineViewByVO(machineOf(machine).machineVO)->buttonObj(button)->bounds(stage());
            return stage::Point{box.x + box.width / 2, box.y + box.height / 2};
        };
        tap(kitchen().machines->getMachineViewByVO(machineOf("app_trash").machineVO)->getCheckmarkGlobalPos());
        letTheChefFinish();
        int time = frame * 3 / 4;
        for (int taps = 0; taps < 4; ++taps) {
            tap(taps % 2 == 0 ? place("app_icecream", 0) : place("app_glasses", 0));
            for (time += 100; time >= frame; time -= frame) platform->step(frame);
        }
        letTheChefFinish();
        EXPECT_EQ(bowl.state(), AbstractMachine::STATE_READY) << frame;
    }
}

TEST_F(TapsTest, ADoubleTapOnTheMiddleOfTheBowlIsNoTapOnBothHalves) {
    enterAlone("land002_lvl0012");
    AvatarController& chef = *kitchen().avatar;
    const auto& bowl = machineOf("app_glasses");
    const stage::Point middle{clips::FindChild::byName("btn_glass_2", &stage())->bounds(stage()).x, middleOf("btn_glass_2").y};
    chef.giveAvatarProduct(dish("p_scoop"));
    for (const int beside : {-8, 8}) {
        tap({middle.x + beside, middle.y});
        platform->step(100);
    }
    letTheChefFinish();
    EXPECT_TRUE(bowl.pendingProducts()[0]);
    EXPECT_FALSE(clips::FindChild::byName("img_check_dropped", &stage())) << "all went well";
}

struct QuickTapsTest : TapsTest {
    struct Place {
        const char* name;
        stage::Point beside{};  // its middle
    };
    void enterKitchen(const char* level, const char* uid) {
        enterAlone(level);
        machine = &machineOf(uid);
        machine->modifierList->addModifier("cook_time", 0);
        platform->step(4000);
    }
    // One after the other. Without a time between them each waits until the chef has done the one before.
    void tapAll(const std::vector<Place>& places, int between = 0) const {
        std::vector<stage::Point> points;
        for (const auto& [name, beside] : places) points.push_back({middleOf(name).x + beside.x, middleOf(name).y + beside.y});
        for (const stage::Point point : points) {
            tap(point);
            platform->step(between > 0 ? between : stage::doubleTap);
            if (between == 0) letTheChefFinish();
        }
        letTheChefFinish();
    }
    std::vector<std::string> outcome() const {
        std::vector<std::string> dishes;
        for (const auto* const place : {&kitchen().avatar->getAvatarProducts(), &machine->pendingProducts(), &machine->finalProducts()}) {
            for (const auto& dish : *place) dishes.push_back(dish ? dish->productUID() : "");
            dishes.emplace_back("|");
        }
        return dishes;
    }
    AbstractMachine* machine = nullptr;
};

TEST_F(QuickTapsTest, TapsAheadOfTheChefDoWhatTheyDoWhenTheyWaitForHim) {
    platform->stage->fingers = true;
    const Place bowl{"typ_glasses", {-28, -42}}, left{"typ_glasses", {-128, 8}}, waffle{"p_waffle_final_product_bubble", {-33, -10}};
    const Place sundae{"typ_glasses", {0, -77}}, middle{"typ_glasses", {0, -16}}, foot{"typ_glasses", {0, 50}};
    const struct {
        const char *level, *machine;
        std::vector<Place> before, taps;
    } cases[] = {
        {"land002_lvl0012", "app_glasses", {}, {{"app_lemonade"}, {"btn_scoop_2"}, bowl, {"btn_scoop_2"}, bowl}},
        {"land002_lvl0012",
         "app_glasses",
         {{"btn_scoop_2"}, bowl, {"btn_scoop_2"}, {"app_lemonade"}},
         {{"typ_glasses", {1, -52}}, {"typ_glasses", {-21, -121}}}},
        {"land002_lvl0012",
         "app_glasses",
         {{"btn_scoop_2"}, bowl, {"btn_scoop_2"}, bowl, {"btn_waffles"}},
         {left, {"btn_scoop_2"}, left, {"btn_scoop_2"}, {"typ_glasses", {132, 8}}}},
        {"land002_lvl0012",
         "app_glasses",
         {{"btn_scoop_1"}, bowl, {"btn_scoop_2"}, bowl},
         {{"app_lemonade"}, {"app_trash"}, sundae, {"app_trash"}, {"btn_scoop_1"}, middle, {"btn_scoop_2"}, middle}},
        {"land002_lvl0012",
         "app_glasses",
         {{"btn_scoop_1"}, bowl, {"btn_scoop_2"}, bowl},
         {{"app_lemonade"}, {"app_trash"}, sundae, {"app_trash"}, {"btn_scoop_1"}, foot, {"btn_scoop_2"}, foot}},
        {"land001_lvl0003", "app_grill", {{"btn_grill_1"}, {"app_soda"}}, {{"p_patty_final_product_bubble"}, {"typ_grill", {100, 100}}}},
        {"land001_lvl0003", "app_grill", {}, {{"btn_grill_1"}, {"app_soda"}, {"typ_grill"}}},
        {"land001_lvl0008", "app_grill", {}, {{"btn_grill_1"}, {"app_soda"}, {"typ_grill"}}},
        {"land002_lvl0012",
         "app_waffles",
         {{"btn_waffles"}, {"btn_scoop_1"}, {"app_trash"}},
         {waffle, {"app_lemonade"}, {"p_waffle_final_product_bubble", {7, 3}}}},
        {"land002_lvl0009", "app_cones", {{"app_lemonade"}}, {{"btn_scoop_1"}, {"btn_cones"}, {"btn_cones", {7, -128}}}},
        {"land002_lvl0012",
         "app_waffles",
         {{"btn_waffles"}, {"app_lemonade"}},
         {{"btn_scoop_1"}, waffle, left, {"p_waffle_final_product_bubble", {7, 3}}}},
        {"land002_lvl0009", "app_cones", {}, {{"app_lemonade"}, {"btn_cones"}, {"btn_scoop_1"}, {"typ_cones", {0, 90}}}},
        {"land002_lvl0012", "app_glasses", {{"btn_scoop_2"}, bowl, {"btn_scoop_2"}, {"btn_waffles"}}, {{"btn_scoop_2"}, left}},
        {"lanterns_lvl1001",
         "app_tea_cat",
         {{"btn_tea_1"}, {"btn_wok_1"}},
         {{"p_bubble_tea_final_product_bubble"}, {"btn_tea_2", {0, -25}}}},
    };
    for (const auto& [level, uid, before, taps] : cases) {
        std::vector<std::string> slowly;
        for (const int between : {0, 70, 150, 200, 300, 425}) {
            SCOPED_TRACE(std::string(uid) + ": " + taps.front().name + ", " + std::to_string(between));
            enterKitchen(level, uid);
            tapAll(before);
            tapAll(taps, between);
            if (between == 0) slowly = outcome();
            EXPECT_EQ(outcome(), slowly);
        }
    }
}

TEST_F(QuickTapsTest, TheNextShakeCanBeBegunWhereverOnTheLastOneOneTaps) {
    platform->stage->fingers = true;
    for (const double y : {840, 980, 1040})
        for (const int between : {80, 270}) {
            enterKitchen("land002_lvl0013", "app_blender");
            const stage::Point scoop = middleOf("btn_scoop_1"), fruit = middleOf("btn_fruit_1"), blender = middleOf("typ_blender");
            tapAll({{"btn_scoop_1"}, {"typ_blender"}, {"btn_fruit_1"}, {"typ_blender"}});
            kitchen().avatar->actionQueue().addGoToAction(std::make_shared<CustomerTouchData>(3), {1900, 766}, {});
            const stage::Point shake{blender.x - 38, y};
            for (const stage::Point place : {shake, scoop, shake, fruit, shake}) {
                tap(place);
                platform->step(between);
            }
            letTheChefFinish();
            EXPECT_EQ(outcome(), (std::vector<std::string>{"p_shake", "|", "|", "p_shake", "|"})) << y << " " << between;
        }
}

TEST_F(QuickTapsTest, WhoTapsTheBoardTwiceEachTimeHoldsEachBurgerAlsoAheadOfTheChef) {
    for (const int between : {60, 150}) {
        enterKitchen("land001_lvl0003", "app_grill");
        tapAll({{"btn_grill_1"}});
        kitchen().avatar->giveAvatarProduct(dish("p_patty"));
        const Place board{"typ_buns", {0, 60}};
        tapAll({board, board, {"p_patty_final_product_bubble"}, board, board}, between);
        EXPECT_EQ(outcome(), (std::vector<std::string>{"p_burger", "p_burger", "|", "|", "|"})) << between;
    }
}

struct ToppingsTest : QuickTapsTest {
    void openWithOrders(const char* level, const std::vector<std::string>& ordered) {
        openWithGuests(level);
        machine = &machineOf("app_toppings");
        for (std::size_t seat = 0; seat < 4; ++seat)
            kitchen().customers->changeCustomerOrder(static_cast<int>(seat), dish(seat < ordered.size() ? ordered[seat] : "p_soda"));
        for (int hand = 0; hand < 2; ++hand) kitchen().avatar->giveAvatarProduct(dish("p_burger"));
    }
    // In his hands and on the board
    std::vector<std::string> burgers() const {
        std::vector<std::string> all = outcome();
        std::erase(all, "|");
        return all;
    }
    static constexpr Place cheese{"btn_topping_1"}, lettuce{"btn_topping_2"};
};

TEST_F(ToppingsTest, TheBurgerThatAGuestWantsAsItIsStaysSoWhileTheOtherOneCanTakeThem) {
    using Dishes = std::vector<std::string>;
    const Dishes one{"p_burger", "p_deluxe_burger"}, both{"p_cheeseburger", "p_garden_burger"};
    const struct {
        const char* level;
        Dishes ordered;
        std::vector<Place> taps;
        Dishes left;
    } cases[] = {{"land001_lvl0008", {"p_burger", "p_deluxe_burger"}, {cheese, lettuce}, one},
                 {"land001_lvl0008", {"p_burger", "p_deluxe_burger"}, {lettuce, cheese}, one},
                 {"land001_lvl0008", {"p_burger", "p_deluxe_burger", "p_cheeseburger"}, {cheese, lettuce}, one},
                 {"land001_lvl0008", {"p_burger"}, {cheese, lettuce}, one},
                 {"land001_lvl0008", {"p_deluxe_burger"}, {cheese, lettuce}, one},
                 {"land001_lvl0008", {"p_deluxe_burger"}, {lettuce, cheese}, one},
                 {"land001_lvl0008", {"p_deluxe_burger", "p_garden_burger"}, {cheese, lettuce}, both},
                 {"land001_lvl0005", {"p_burger"}, {cheese, lettuce}, both},  // nobody orders a deluxe burger there
                 {"land001_lvl0005", {"p_burger", "p_garden_burger"}, {cheese, lettuce}, both}};
    for (const auto& [level, ordered, taps, left] : cases)
        for (const auto& [times, between] : {std::pair{1, 0}, {1, 150}, {2, 150}}) {
            SCOPED_TRACE(std::string(level) + ", " + ordered.back() + ", " + std::to_string(times) + " " + std::to_string(between));
            openWithOrders(level, ordered);
            std::vector<Place> all;
            for (const Place& place : taps) all.insert(all.end(), times, place);
            tapAll(all, between);
            EXPECT_EQ(burgers(), left);
        }
}

TEST_F(ToppingsTest, WhatCountsIsWhoWaitsForAPlainOneWhenTheChefIsThere) {
    using Dishes = std::vector<std::string>;
    const std::pair<std::function<void()>, Dishes> cases[] = {
        {[&] { kitchen().avatar->giveAvatarProduct(dish("p_burger")); }, {"p_burger", "p_burger", "p_deluxe_burger"}},
        {[&] { kitchen().customers->destroyCustomer(0); }, {"p_cheeseburger", "p_garden_burger"}},
        {[&] { kitchen().customers->getCustomer(0)->currOrder().handleOrder(*dish("p_burger")); }, {"p_cheeseburger", "p_garden_burger"}}};
    for (const auto& [happens, left] : cases) {
        openWithOrders("land001_lvl0008", {"p_burger"});
        kitchen().customers->changeCustomerOrder(0, dish("p_burger"), dish("p_soda"));
        tapAll({cheese});
        kitchen().avatar->performAvatarAction(std::make_shared<ActionData>(ActionData{.loc = {1900, 766}}));
        tap(middleOf(lettuce.name));
        happens();
        letTheChefFinish();
        EXPECT_EQ(burgers(), left);
    }
}

TEST_F(QuickTapsTest, WhoComesBackToTheOvenWithTheNextCroissantBakesItAlsoAheadOfTheChef) {
    enterKitchen("land003_lvl0024", "app_oven");
    tapAll({{"btn_dough"}, {"btn_filling_1"}});
    for (const double x : {1900, 100, 1900})
        kitchen().avatar->actionQueue().addGoToAction(std::make_shared<CustomerTouchData>(3), {x, 766}, {});
    const stage::Point croissant = middleOf("p_croissant_final_product_bubble");
    tap(croissant);
    tap(middleOf("btn_dough"));
    platform->step(1200);
    ASSERT_EQ(machine->state(), AbstractMachine::STATE_READY) << "he hasn't come yet";
    tap(croissant);
    letTheChefFinish();
    EXPECT_EQ(outcome(), (std::vector<std::string>{"p_croissant", "|", "|", "p_croissant", "|"}));
}

TEST_F(QuickTapsTest, WhoTapsACheeseburgerAgainWhileTheChefIsOnHisWayKeepsThePlainOneThatHeCarries) {
    enterKitchen("land001_lvl0004", "app_toppings");
    AvatarController& chef = *kitchen().avatar;
    chef.giveAvatarProduct(dish("p_burger"));
    tapAll({{"btn_topping_1"}});
    chef.giveAvatarProduct(dish("p_burger"));
    chef.actionQueue().addGoToAction(std::make_shared<CustomerTouchData>(3), {1900, 766}, {});
    const Place cheeseburger{"p_cheeseburger_final_product_bubble"};
    tapAll({cheeseburger, cheeseburger}, 450);
    EXPECT_EQ(outcome(), (std::vector<std::string>{"p_burger", "p_cheeseburger", "|", "|", "|"}));
}

TEST_F(QuickTapsTest, WhoTapsADishAgainWhileTheChefIsOnHisWayStartsNothing) {
    const char* const dish = "p_patty_final_product_bubble";
    const auto makeAPatty = [&] {
        enterKitchen("land001_lvl0003", "app_grill");
        tapAll({{"btn_grill_1"}, {"app_soda"}});
        ASSERT_EQ(machine->state(), AbstractMachine::STATE_READY);
    };
    for (const Place& place : {Place{dish}, {"typ_grill", {100, 100}}}) {
        SCOPED_TRACE(place.name);
        makeAPatty();
        tapAll({place, place, place}, 450);
        EXPECT_EQ(machine->state(), AbstractMachine::STATE_WAITING);
    }
}

TEST_F(TapsTest, ATapBesideTheBoardOfPowerUpsClosesItAndOneOnItDoesNot) {
    openWithGuests();
    tap(middleOf("btn_powerup"));
    ASSERT_TRUE(kitchen().hud->powerupMenuOpened());
    tap(middleOf("s_powerups"));
    EXPECT_TRUE(kitchen().hud->powerupMenuOpened());
    tap({900, 1400});
    EXPECT_FALSE(kitchen().hud->powerupMenuOpened());
    tap(middleOf("btn_powerup"));
    const auto& menu = *clips::FindChild::byName<stage::Container>("powerup_menu", &stage());
    const stage::Rect cross = menu.childByName("btn_close")->bounds(stage());
    tap({cross.x + cross.width / 2, cross.y + cross.height / 2});
    EXPECT_FALSE(kitchen().hud->powerupMenuOpened());
    tap(middleOf("btn_powerup"));
    world().nativeShell->backKey.handleBackButton();
    EXPECT_FALSE(kitchen().hud->powerupMenuOpened());
    EXPECT_FALSE(world().kitchenController->gamePaused()) << "the back key closes the board and does nothing else";

    world().scalarUtil->setScalar("pu_magic_wand", 1);
    kitchen().powerUps->usePowerup(world().metaData->get<content::PowerUpsVO>("pu_magic_wand"));
    ASSERT_TRUE(world().kitchenController->gamePaused());
    const auto* const question = clips::FindChild::byName("speech_text", &stage())->parent();
    platform->step(500);
    EXPECT_EQ(question->alpha, 1);
    tap(middleOf("btn_cookies"));
    EXPECT_LT(question->alpha, 1) << "it is asked again, since nothing else can be done";
    world().nativeShell->backKey.handleBackButton();
    EXPECT_FALSE(kitchen().powerUps->powerupClicked) << "it takes back the question who is meant, too";
    EXPECT_FALSE(world().kitchenController->gamePaused());
}

TEST_F(TapsTest, AStrokeThatEndsOnAButtonOfTheDisplayDoesntPressItAndATapThatSlipsDoes) {
    openWithGuests();
    const stage::Rect button = clips::FindChild::byName("btn_powerup", &stage())->bounds(stage());
    const stage::Point middle = middleOf("btn_powerup");
    for (const auto& [slip, opens] : {std::pair{60, false}, {30, true}}) {
        stage().pointerPressed({button.x - slip, middle.y});
        stage().pointerReleased(middle);
        EXPECT_EQ(kitchen().hud->powerupMenuOpened(), opens) << slip;
    }
}

TEST_F(TapsTest, AFingerMeansWhatItNearlyMeetsUnlessSomethingElseLiesThere) {
    stage().fingers = true;
    openWithGuests();
    const auto boxOf = [&](const char* name) { return clips::FindChild::byName(name, &stage())->bounds(stage()); };
    const auto paused = [&] { return levels::PopupPause::getInstance(world()).isOpen(); };
    AvatarController& chef = *kitchen().avatar;

    // Of two ingredients the nearer one, while there is no dish.
    const AbstractMachine& fryer = machineOf("app_fryer");
    const stage::Rect fries = boxOf("btn_fryer_1"), rings = boxOf("btn_fryer_2");
    const stage::Point above{rings.x + rings.width / 2, rings.y - 20};
    stage().fingers = false;
    tap(above);
    letTheChefFinish();
    EXPECT_EQ(fryer.state(), AbstractMachine::STATE_WAITING) << "a mouse has to meet it";
    platform->step(1000);
    stage().fingers = true;
    tapTwice(above);
    EXPECT_EQ(waitingActions(), 0) << "a double tap is one, also beside it";
    letTheChefFinish();
    ASSERT_EQ(fryer.state(), AbstractMachine::STATE_WORKING);
    while (fryer.state() == AbstractMachine::STATE_WORKING) platform->step(17);
    tap({fries.x + fries.width / 2, fries.y - 20});
    letTheChefFinish();
    EXPECT_EQ(chef.getAvatarProducts().size(), 1) << "the machine means its dish";

    const stage::Rect pause = boxOf("btn_pause");
    const stage::Point below{pause.x + pause.width / 2, pause.bottom() + 10};
    stage().pointerPressed({below.x + 300, below.y + 300});
    stage().pointerMoved(below);
    stage().pointerReleased(below);
    EXPECT_FALSE(paused()) << "a stroke";
    tap(below);
    EXPECT_TRUE(paused());
}

TEST_F(TapsTest, AStrokeCollectsEachDropOnceAndSoDoesTheMouse) {
    openWithGuests();
    dropHearts({0, 1, 2});
    platform->step(50);
    stage().pointerMoved({0, dropAt(0).y});
    stage().pointerPressed({0, dropAt(0).y});
    for (double x = 0; x < dropAt(2).x + 100; x += 60) {
        stage().pointerMoved({x, dropAt(0).y});
        platform->step(17);
    }
    stage().pointerReleased({dropAt(2).x + 100, dropAt(0).y});
    EXPECT_EQ(collected(), 6);
    EXPECT_FALSE(kitchen().lootDrops->isDropInSlot(0));

    stage().pointerMoved({1000, 1400});
    dropHearts({3});
    platform->step(700);
    stage().pointerMoved(middleOf("d_heart_doober"));
    platform->step(2000);
    EXPECT_EQ(collected(), 8);
}

TEST_F(TapsTest, AStrokeThatIsBrokenOffCollectsNothingOnTheWayToTheNextTap) {
    openWithGuests();
    dropHearts({0, 1, 2});
    platform->step(50);
    const double y = dropAt(0).y;
    stage().pointerPressed({0, y});
    for (const double x : {10, 20, 30}) {
        stage().pointerMoved({x, y});
        platform->step(17);
    }
    stage().pointerReleased({-1000, -1000});
    stage().pointerMoved({2000, y});
    stage().pointerPressed({2000, y});
    platform->step(50);
    EXPECT_EQ(collected(), 0);
}

TEST_F(TapsTest, AFortuneCookieShowsWhateverPrizeItGives) {
    openWithGuests();
    content::PrizesVO gems;
    gems.scalar = "ps_hardCash";
    gems.quantity = 3;
    world().kitchenController->addToFortuneCookie(gems, 0);
    kitchen().lootDrops->dropRewards({"1*pu_fortune_cookie"}, 0);
    platform->step(700);
    tap(middleOf("doober_cloud_0"));
    const auto* const amount = clips::FindChild::byName<stage::TextField>("txt_scalar", &stage());
    ASSERT_TRUE(amount);
    EXPECT_EQ(amount->text(), "3");
}

TEST_F(TapsTest, InAPauseOnlyTheDisplayHearsTapsOrAGuestWhomAPowerUpWaitsFor) {
    openWithGuests();
    dropHearts({0});
    platform->step(700);
    const stage::Point drop = middleOf("d_heart_doober");
    {
        const base::Hold pause = world().kitchenController->pause();
        tap(middleOf("btn_grill_1"));
        tap(bubbleOf(1));
        tap(drop);
        EXPECT_FALSE(kitchen().avatar->isAvatarBusy());
        EXPECT_EQ(collected(), 0);
    }
    world().scalarUtil->setScalar("pu_magic_wand", 1);
    kitchen().powerUps->usePowerup(world().metaData->get<content::PowerUpsVO>("pu_magic_wand"));
    tap(middleOf("btn_grill_1"));
    EXPECT_FALSE(kitchen().avatar->isAvatarBusy());
    tap(bubbleOf(1));
    platform->step(3000);
    EXPECT_TRUE(kitchen().customers->getCustomer(1)->isServed());
    tap(middleOf("btn_pause"));
    EXPECT_TRUE(levels::PopupPause::getInstance(world()).isOpen());
}

// Whoever leaves at a moment when much is on its way finds the next level as if nothing had been.
struct LeavingTest : TapsTest {
    void expectACleanLevel() {
        enter("land001_lvl0003");
        EXPECT_TRUE(world().kitchenController->playing());
        EXPECT_FALSE(world().kitchenController->gamePaused());
        EXPECT_EQ(kitchen().lootDrops->getAmount("ps_softCash"), 0);
        EXPECT_EQ(kitchen().customers->customersServed(), 0);
        for (int frame = 0; frame < 300; ++frame) platform->step(17);
        EXPECT_GE(kitchen().customers->customersAppearTotal(), 1) << "it goes on";
        EXPECT_EQ(count("avatar_anim_finish"), 0);
    }
};

TEST_F(LeavingTest, AtEachMomentTheNextLevelStartsCleanAndNothingIsSettledTwice) {
    start();
    const auto playABit = [&] {
        enter("land001_lvl0008");
        for (int frame = 0; frame < 300; ++frame) platform->step(17);
        tap(middleOf("btn_grill_1"));
    };
    const auto end = [&] {
        playABit();
        kitchen().lootDrops->setLootDropAmount("ps_softCash", 1000);
        kitchen().end();  // the chef is still on his way
        platform->step(200);
    };
    const std::pair<const char*, std::function<void()>> moments[] = {
        {"while it loads", [&] { debug::jumpToLevel(world(), "land001_lvl0008"); }},
        {"while the goals show",
         [&] {
             debug::jumpToLevel(world(), "land001_lvl0008");
             ASSERT_TRUE(wait("kitchen_init_complete"));
             platform->step(17);
         }},
        {"in the middle", playABit},
        {"while a last chance is offered",
         [&] {
             playABit();
             kitchen().end();
             platform->step(1000);
             EXPECT_TRUE(world().viewMaster->popupShowing());
         }},
        {"while the chef cheers", end},
        {"at the result",
         [&] {
             end();
             ASSERT_TRUE(wait("avatar_anim_finish"));
             platform->step(1000);
             EXPECT_TRUE(world().viewMaster->popupShowing());
         }},
    };
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"to the map", [&] { world().kitchenController->quitToMap(); }},
        {"by the back key",
         [&] {
             stage().keyPressed(stage::keys::back, 0);
             stage().keyReleased(stage::keys::back, 0);
             platform->step(500);
             world().kitchenController->quitToMap();
         }},
        {"because the session was lost", [&] { world().kitchenController->destroy(); }},
        {"with the program", [&] { startAgain(); }},
    };
    for (const auto& [moment, reach] : moments)
        for (const auto& [way, leave] : ways) {
            SCOPED_TRACE(std::string(moment) + " " + way);
            reach();
            leave();
            platform->step(3000);
            EXPECT_FALSE(queue().delayBatching()) << "what was done goes to the server";
            if (!world().mapView->isShowing()) world().mapView->showMap();
            platform->step(1000);
            keys.clear();
            expectACleanLevel();
            world().kitchenController->quitToMap();
            platform->step(3000);
        }
}

TEST_F(LeavingTest, TheWorktopIsntClearedBeforeTheMapShows) {
    enter("land001_lvl0003");
    const auto worktop = kitchen().view->layerKitchenFront;
    world().kitchenController->quitToMap();
    EXPECT_TRUE(worktop->childByName("app_buns"));
    platform->step(3000);
    EXPECT_FALSE(worktop->childByName("app_buns"));
}

TEST_F(LeavingTest, ThePicturesOfAKitchenGoWhenThePlayerMovesToAnotherLand) {
    start();
    world().assetGroups->loadAssets({"img_food_fries"});  // somebody else shows it
    platform->step(1000);
    const auto isThere = [&](const char* picture) { return static_cast<bool>(world().assetHash->getBitmapData(picture)); };
    const auto playIn = [&](const char* level) {
        enter(level);
        platform->step(1000);
        world().kitchenController->quitToMap();
        platform->step(3000);
    };
    playIn("land001_lvl0003");
    EXPECT_TRUE(isThere("img_app_fryer"));
    world().mapPanels->panToLocation("land002");
    platform->step(3000);
    EXPECT_FALSE(isThere("img_app_fryer"));
    EXPECT_TRUE(isThere("img_pu_patience")) << "popups of the map show it, too";
    EXPECT_TRUE(isThere("img_food_fries")) << "it was there before the kitchen";
    const std::size_t before = problems().size();
    playIn("land002_lvl0010");
    playIn("land001_lvl0003");
    playIn("land002_lvl0010");
    EXPECT_EQ(problems().size(), before) << "nobody misses a picture";
    EXPECT_FALSE(isThere("img_app_fryer"));
}

TEST_F(QuickTapsTest, ADoubleTapOnABurgerToComeHearsNoRefusal) {
    enterKitchen("land001_lvl0003", "app_grill");
    tapAll({{"btn_grill_1"}});
    tapAll({{"p_patty_final_product_bubble"}});
    tap(middleOf("btn_buns"));
    for (int i = 0; i < 2; ++i) {
        platform->step(150);
        tap(kitchen().machines->getMachineViewByVO(machineOf("app_buns").machineVO)->getCheckmarkFinalProductPos(0));
    }
    EXPECT_EQ(crosses(), 0);
}

TEST_F(QuickTapsTest, AShakeWhosePartsComeTogetherCanBeTappedAheadOfTheChef) {
    enterKitchen("land002_lvl0013", "app_blender");
    const stage::Point shake = kitchen().machines->getMachineViewByVO(machine->machineVO)->getCheckmarkFinalProductPos(0);
    for (const stage::Point place : {middleOf("btn_scoop_1"), middleOf("btn_fruit_1"), middleOf("btn_milk"), shake}) {
        tap(place);
        platform->step(150);
    }
    letTheChefFinish();
    EXPECT_EQ(outcome(), (std::vector<std::string>{"p_shake", "|", "|", "|"}));
}

TEST_F(QuickTapsTest, WhoTapsACheeseburgerAgainDoesntGetTheBurgerBesideIt) {
    enterKitchen("land001_lvl0005", "app_toppings");
    kitchen().avatar->giveAvatarProduct(dish("p_burger"));
    tapAll({{"btn_topping_1"}});
    kitchen().avatar->giveAvatarProduct(dish("p_patty"));
    const stage::Point cheeseburger = middleOf("p_cheeseburger_final_product_bubble");
    kitchen().avatar->actionQueue().addGoToAction(std::make_shared<CustomerTouchData>(3), {1900, 766}, {});
    for (const stage::Point place : {cheeseburger, middleOf("btn_buns"), cheeseburger}) {
        tap(place);
        platform->step(450);
    }
    letTheChefFinish();
    EXPECT_EQ(outcome()[1], "|") << "the burger stays on the board";
}

TEST_F(TapsTest, WhoTapsADishKeepsWhatHeCarriesUnlessAnotherOneOfTheseIsOrdered) {
    using Dishes = std::vector<std::string>;
    struct Machine {
        const char *level, *uid, *button;
        Dishes parts;
        const char *made, *alsoOrdered;
    };
    const Machine sauce{"land002_lvl0012", "app_sauce", "btn_sauce", {"p_waffle"}, "p_fudge_waffle", "p_lemonade"};
    const Machine tray{"land003_lvl0024",  "app_breakfast", "btn_honey", {"p_eggs", "p_croissant", "p_coffee"},
                       "p_peak_breakfast", "p_coffee"};
    const struct {
        const Machine& machine;
        Dishes carried, ordered, left;
    } cases[] = {{sauce, {"p_sundae"}, {"p_fudge_waffle"}, {"p_sundae", "p_fudge_waffle"}},
                 {sauce, {"p_waffle"}, {"p_fudge_waffle", "p_fudge_waffle", "p_waffle"}, {"p_waffle", "p_fudge_waffle"}},
                 {sauce, {"p_waffle"}, {"p_fudge_waffle"}, {"p_waffle", "p_fudge_waffle"}},
                 {sauce, {"p_waffle"}, {"p_fudge_waffle", "p_fudge_waffle"}, {"p_fudge_waffle"}},
                 {sauce, {"p_lemonade", "p_waffle"}, {"p_fudge_waffle"}, {"p_lemonade", "p_fudge_waffle"}},
                 {sauce, {"p_lemonade", "p_waffle"}, {"p_waffle"}, {"p_lemonade", "p_waffle"}},
                 {tray, {"p_eggs"}, {"p_peak_breakfast", "p_eggs"}, {"p_eggs", "p_peak_breakfast"}},
                 {tray, {"p_eggs"}, {"p_peak_breakfast"}, {"p_peak_breakfast"}}};
    for (const auto& [machine, carried, ordered, left] : cases) {
        SCOPED_TRACE(std::string(machine.made) + " and " + carried.back() + " for " + std::to_string(ordered.size()));
        openWithGuests(machine.level);
        AvatarController& chef = *kitchen().avatar;
        for (std::size_t seat = 0; seat < 4; ++seat)
            kitchen().customers->changeCustomerOrder(static_cast<int>(seat),
                                                     dish(seat < ordered.size() ? ordered[seat] : machine.alsoOrdered));
        for (const std::string& part : machine.parts) {
            chef.giveAvatarProduct(dish(part));
            tap(middleOf(machine.button));
            letTheChefFinish();
            platform->step(stage::toLookUp);
        }
        for (const std::string& each : carried) chef.giveAvatarProduct(dish(each));
        platform->step(stage::toLookUp);
        tap(middleOf(std::string(machine.made) + "_final_product_bubble"));
        letTheChefFinish();
        Dishes now;
        for (const auto& each : chef.getAvatarProducts()) now.push_back(each->productUID());
        EXPECT_EQ(now, left);
    }
}

TEST_F(TapsTest, AWandThatSwingsOverTheNeighbourTakesNoTapsFromHim) {
    openWithGuests();
    CustomerController& guests = *kitchen().customers;
    guests.destroyCustomer(2);
    guests.makeCustomer(true);  // of two things that lie on each other the one that came last hears the tap
    for (int frame = 0; frame < 300; ++frame) platform->step(17);
    const auto* const neighbour = clips::FindChild::byName("character", guests.getCustomerView(3)->displayObj().get());
    const stage::Rect area = neighbour->bounds(stage());
    const stage::Point face{area.x + area.width / 3, area.y + area.height / 3};
    world().scalarUtil->setScalar("pu_magic_wand", 1);
    kitchen().powerUps->usePowerup(world().metaData->get<content::PowerUpsVO>("pu_magic_wand"));
    tap(bubbleOf(2));
    for (; !guests.getCustomer(2)->isServed(); platform->step(50)) ASSERT_EQ(kitchen().userControl->objectAt(face), neighbour);
}

TEST_F(TapsTest, ATapThatSlipsFetchesADishToCome) {
    enterAlone("land001_lvl0008");
    tap(middleOf("btn_grill_1"));
    const stage::Point patty = middleOf("typ_grill");
    stage().pointerPressed(patty);
    stage().pointerReleased({patty.x + 45, patty.y});
    EXPECT_EQ(waitingActions(), 1);
}

TEST_F(TapsTest, WhoTapsTheWaffleIronAgainHearsNoRefusal) {
    enterAlone("land002_lvl0012");
    kitchen().avatar->actionQueue().addGoToAction(std::make_shared<CustomerTouchData>(3), {100, 766}, {});
    tapTwice(middleOf("typ_waffles"), 450);
    letTheChefFinish();
    EXPECT_EQ(crosses(), 0);
}

}  // namespace
}  // namespace kitchen
