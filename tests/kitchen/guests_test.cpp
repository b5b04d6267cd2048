#include <set>

#include "content/meta_data.h"
#include "content/rows/customer_rows.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/level_rows.h"
#include "kitchen/avatar_controller.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/customer_model.h"
#include "kitchen/customers/customer_view.h"
#include "kitchen/machines/machine_controller.h"
#include "kitchen/machines/machine_touch.h"
#include "kitchen/machines/machine_view.h"
#include "kitchen/machines/product_factory.h"
#include "reel/anim_list.h"
#include "tests/kitchen/open_level.h"

namespace kitchen {
namespace {

using testing::ElementsAre;

struct GuestsTest : OpenLevelTest {
    CustomerController& guests() const { return *kitchen().customers; }
    // Sits there and has ordered.
    std::shared_ptr<CustomerModel> waitingGuest(const std::string& uid = "cust_anna") {
        const int slot = guests().makeCustomer(true, {}, uid);
        stepUntil([&] { return guests().getCustomer(slot) && guests().getCustomer(slot)->isWaiting(); });
        return guests().getCustomer(slot);
    }
    void stepUntil(const std::function<bool()>& reached) {
        constexpr int twoMinutes = 7200;
        for (int frame = 0; frame < twoMinutes; ++frame) {
            if (reached()) return;
            platform->step(17);
        }
        FAIL() << "it never happens";
    }
    std::shared_ptr<CustomerModel> guestWithTwoOrders() {
        enterAlone("land002_lvl0015");  // many of its guests order twice
        auto guest = waitingGuest();
        for (int others = 0; others < 50 && guest->getCustomerOrders().size() < 2; ++others) {
            guest->serveOrder();
            stepUntil([&] { return !guests().getCustomer(guest->slot); });
            guest = waitingGuest();
        }
        return guest;
    }
    std::vector<std::unique_ptr<Product>> dishes(const char* order) const {
        return kitchen().products->createProductFromIngredients(order, {});
    }
    void order(const CustomerModel& guest, const char* dishAndDrink) const {
        auto wanted = dishes(dishAndDrink);
        guests().changeCustomerOrder(guest.slot, std::move(wanted[0]), std::move(wanted[1]));
    }
    void bring(const CustomerModel& guest) const { guests().doAction({std::make_shared<CustomerTouchData>(guest.slot), {}, {}}); }
};

TEST_F(GuestsTest, HeartsGoOneHalfAfterTheOtherUntilTheGuestLeavesAndFreesTheSeat) {
    enterAlone("land001_lvl0003");
    const auto guest = waitingGuest();
    std::vector<double> hearts, angryHearts;
    stepUntil([&] {
        if (hearts.empty() || hearts.back() != guest->numberHearts()) hearts.push_back(guest->numberHearts());
        if (guest->customerOrderState() == STATE_ANGRY && angryHearts.empty()) angryHearts.push_back(guest->numberHearts());
        return !guests().getCustomer(guest->slot);
    });
    EXPECT_THAT(hearts, ElementsAre(3, 2.5, 2, 1.5, 1, 0.5, 0));
    EXPECT_THAT(angryHearts, ElementsAre(0.5));
    EXPECT_EQ(guests().customersFailed(), 1);
    EXPECT_EQ(guests().customerSlotsUsed(), 0);
}

TEST_F(GuestsTest, WhoeverIsServedWhileLeavingInAngerCountsAsServed) {
    enterAlone("land001_lvl0003");
    const auto guest = waitingGuest();
    stepUntil([&] { return guest->customerOrderState() == STATE_LEAVING_FAILURE; });
    EXPECT_TRUE(guest->serveOrder());
    EXPECT_FALSE(guest->serveOrder()) << "there is nothing more to serve";
    stepUntil([&] { return guests().customersServed() > 0; });
    EXPECT_EQ(guests().customersFailed(), 0);
}

TEST_F(GuestsTest, WhoeverIsSavedWhenAllOthersWaitForEverStillHasHisOwnPatience) {
    enterAlone("land001_lvl0003");
    const auto guest = waitingGuest();
    stepUntil([&] { return guest->customerOrderState() == STATE_LEAVING_FAILURE; });
    guest->multiplyPatience(CustomerController::endlessPatience);
    guest->modifierList->addModifier("customer_heart", 1);
    EXPECT_TRUE(guest->isWaiting());
    stepUntil([&] { return !guests().getCustomer(guest->slot); });
}

TEST_F(GuestsTest, TheChefHandsOverWhatWasOrderedAndKeepsTheRest) {
    enterAlone("land001_lvl0003");
    const auto guest = waitingGuest();
    const auto& hands = kitchen().avatar->getAvatarProducts();
    order(*guest, "p_burger+p_soda");

    for (const char* const dish : {"p_fries", "p_soda"}) kitchen().avatar->giveAvatarProduct(std::move(dishes(dish)[0]));
    bring(*guest);
    bring(*guest);  // fries are still not what he wants
    ASSERT_EQ(hands.size(), 1);
    EXPECT_EQ(hands[0]->productUID(), "p_fries");
    EXPECT_TRUE(guest->isWaiting());

    kitchen().avatar->giveAvatarProduct(std::move(dishes("p_burger")[0]));
    bring(*guest);
    EXPECT_EQ(hands.size(), 1);
    EXPECT_EQ(guest->customerOrderState(), STATE_CELEBRATE);
    EXPECT_EQ(guests().totalCustomersOrder(), 2);
}

TEST_F(GuestsTest, WhoeverTheWandHasServedTakesNothingMoreFromTheChef) {
    enterAlone("land001_lvl0003");
    const auto guest = waitingGuest();
    order(*guest, "p_burger+p_soda");
    kitchen().avatar->giveAvatarProduct(std::move(dishes("p_soda")[0]));
    EXPECT_TRUE(guest->serveOrder());
    bring(*guest);
    EXPECT_EQ(kitchen().avatar->getAvatarProducts().size(), 1);
    EXPECT_EQ(guests().totalCustomersOrder(), 2);
}

TEST_F(GuestsTest, ALessonHearsOfEachDishThatAGuestOrders) {
    const auto guest = guestWithTwoOrders();
    ASSERT_GE(guest->getCustomerOrders().size(), 2);
    const std::string lesson = "tut_customer_order_" + guest->getCustomerOrders()[1]->orderUID();
    values().setPlayerScalar(lesson, 0);
    guest->serveOrder();
    EXPECT_EQ(values().getPlayerScalar(lesson), 1);
}

TEST_F(GuestsTest, TwoTapsOnAGuestServeBothOfHisOrdersWhenTheChefBringsThem) {
    const auto guest = guestWithTwoOrders();
    ASSERT_EQ(guest->getCustomerOrders().size(), 2);
    for (const auto& order : guest->getCustomerOrders()) {
        order->changeMainOrder(dish("p_lemonade"));
        order->changeAddOnOrder(nullptr);
        kitchen().avatar->giveAvatarProduct(dish("p_lemonade"));
    }
    for (int taps = 0; taps < 2; ++taps) {
        tap(guests().getCustomerView(guest->slot)->orderBubble->middle());
        platform->step(200);
    }
    stepUntil([&] { return !kitchen().avatar->isAvatarBusy(); });
    EXPECT_TRUE(kitchen().avatar->getAvatarProducts().empty());
}

TEST_F(GuestsTest, AHappyGuestPaysTheDishAndATipAndMayLeaveAGem) {
    enterAlone("land001_lvl0003");
    const auto guest = waitingGuest();
    guest->setCustomerPatience(2, true);
    ASSERT_TRUE(guest->serveOrder());
    const int price = guest->currOrder().totalOrderPrice();
    guest->cheatHeartGem();
    const std::string coins = std::to_string(price + price * 20 / 100) + "*ps_softCash";  // Anna gives 20 percent for all hearts
    EXPECT_THAT(guest->rewards(), testing::IsSupersetOf({std::string("3*ps_customerHearts"), coins, std::string("1*pu_heart_gem")}));
}

TEST_F(GuestsTest, NobodyWaitsForTheCoinsOfTheLastGuest) {
    enter("land001_lvl0002");
    int emptyFrames = 0;
    stepUntil([&] {
        guests().serveCustomersFirstOrder();
        emptyFrames = guests().allHaveLeft() ? emptyFrames + 1 : 0;
        return !kitchen().playing();
    });
    EXPECT_EQ(guests().customersServed(), kitchen().levelRow.limit);
    EXPECT_LT(emptyFrames, 10);
}

TEST_F(GuestsTest, TheFirstGuestSitsDownAtOnceAndTheOthersComeOneByOne) {
    enterAlone("land001_lvl0003");
    std::vector<int> came;
    for (int i = 0; i < 4; ++i) guests().makeCustomer(false, [&came](int slot) { came.push_back(slot); });
    EXPECT_THAT(came, ElementsAre(0));
    EXPECT_EQ(guests().customerSlotsUsed(), 4);
    EXPECT_EQ(guests().customersAppearTotal(), 1);

    guests().spawnWaitingCustomers(1);  // the other two stay away
    platform->step(50);
    EXPECT_EQ(guests().customersAppearTotal(), 2);
    EXPECT_EQ(guests().customerSlotsUsed(), 2);
    EXPECT_EQ(guests().customerCreatedTotal(), 4);
}

TEST_F(GuestsTest, AGuestOfWhomThereIsOnlyOneNeverSitsBesideHimself) {
    enterAlone("land001_lvl0007");
    for (int i = 0; i < 4; ++i) guests().makeCustomer(true, {}, "cust_olaf");
    platform->step(50);
    std::set<std::string> different;
    for (const auto& guest : guests().getCustomerModels())
        if (guest) different.insert(guest->customerVO.uid);
    EXPECT_EQ(different.size(), 4);
}

TEST_F(GuestsTest, WhoeverHasNoWeightNeverComesEvenWhenHeIsPreferred) {
    enterAlone("land001_lvl0003");
    const_cast<content::LevelsVO&>(kitchen().levelRow).customers = {{"cust_anna", 0}, {"cust_ben", 1}};
    EXPECT_EQ(waitingGuest("cust_anna")->customerVO.uid, "cust_ben");
}

TEST_F(GuestsTest, WhereHisCoinsFallStaysThereWhenAGuestHasGoneDownBehindTheCounter) {
    enterAlone("land001_lvl0003");
    const auto guest = waitingGuest();
    const double before = guests().getCustomerDooberCoordinate(guest->slot).y;
    guest->serveOrder();
    stepUntil([&] { return guest->customerOrderState() == STATE_LEAVING; });
    ASSERT_TRUE(guests().getCustomerView(guest->slot)) << "his coins are still there";
    EXPECT_NEAR(guests().getCustomerDooberCoordinate(guest->slot).y, before, 1);
}

// As when it has failed twice.
TEST_F(GuestsTest, AGuestWhoseStepEndsLeavesAndFreesTheSeat) {
    enterAlone("land001_lvl0003");
    waitingGuest("cust_anna")->destroy();
    EXPECT_EQ(guests().customerSlotsUsed(), 0);
    EXPECT_EQ(guests().customersServed() + guests().customersFailed(), 0);
}

TEST_F(GuestsTest, AModifierReachesThoseWhomItsTargetMeans) {
    enterAlone("land001_lvl0003");
    const auto anna = waitingGuest("cust_anna"), ben = waitingGuest("cust_ben"), rosa = waitingGuest("cust_rosa");
    struct {
        const char* target;
        std::vector<std::shared_ptr<CustomerModel>> reached;
    } const cases[] = {{"any", {anna, ben, rosa}}, {"self", {anna}},      {"other", {ben, rosa}},
                       {"adjacent", {ben}},        {"cust_rosa", {rosa}}, {"cust_olaf", {}}};
    for (const auto& [target, reached] : cases) {
        const auto all = {anna, ben, rosa};
        std::vector<std::shared_ptr<CustomerModel>> changed;
        for (const auto& guest : all) guest->setCustomerPatience(50, true);
        kitchen().modifiers->modifyObject({"-0.5*customer_heart"}, 0, {target}, "", anna);
        for (const auto& guest : all)
            if (guest->numberHearts() == 2.5) changed.push_back(guest);
        EXPECT_EQ(changed, reached) << target;
    }
}

// Cocoa that comes by once a second.
TEST_F(GuestsTest, WhatGivesPatienceStretchesTheHalfHeartThatIsLeftAndDoesntBeginItAnew) {
    enterAlone("land001_lvl0003");
    const auto guest = waitingGuest();
    const double own = guest->getCustomerPatience();
    const auto timeForHalfAHeart = [&](bool isWithCocoa) {
        guest->setCustomerPatience(own, true);
        int passed = 0;
        for (; guest->numberHearts() == 3 && passed < 60000; passed += 10) {
            if (isWithCocoa && passed % 1000 == 0) kitchen().modifiers->modifyObject({"1.5*patience"}, 0.5, {"any"});
            platform->step(10);
        }
        return passed;
    };
    const int alone = timeForHalfAHeart(false), withCocoa = timeForHalfAHeart(true);
    EXPECT_GT(withCocoa, alone * 1.1);
    EXPECT_LT(withCocoa, alone * 1.5);
    platform->step(1000);
    EXPECT_EQ(guest->getCustomerPatience(), own);
}

TEST_F(GuestsTest, WhoeverSmellsAFreshCookieOrSeesIceCreamWaitsLongerForAWhile) {
    struct {
        const char *level, *machine, *better;
        double factor;
    } const cases[] = {{"land001_lvl0008", "app_cookies", "app_cookies_3", 1.2}, {"land002_lvl0009", "app_icecream", "app_icecream_2", 1.1}};
    start();
    for (const auto& [level, machine, better, factor] : cases) {
        debug::openLevelsBefore(world(), level);
        values().setPlayerScalar(machine, 0);
        values().setPlayerScalar(better, 1);
        enterAlone(level);
        const auto guest = waitingGuest();
        const double own = guest->getCustomerPatience();
        const auto& row = world().metaData->get<content::MachineVO>(better);
        kitchen().machines->doAction({kitchen().machines->getMachineViewByVO(row)->buttonTouchData(0)});
        platform->step(100);
        EXPECT_DOUBLE_EQ(guest->getCustomerPatience(), own * factor) << better;
        platform->step(5000);
        EXPECT_EQ(guest->getCustomerPatience(), own) << better;
    }
}

TEST_F(GuestsTest, FrozenHeartsStayAndMeltAgain) {
    enterAlone("land001_lvl0003");
    const auto guest = waitingGuest();
    guest->freezeHearts(30);
    EXPECT_FALSE(guests().isHeartFreezePowerUpApplicable());
    guest->modifierList->addModifier("customer_heart", 0.5);  // that doesn't melt them
    platform->step(29000);
    EXPECT_EQ(guest->numberHearts(), 3);
    EXPECT_EQ(guest->heartStatus(), "freeze");
    platform->step(2000);
    EXPECT_EQ(guest->heartStatus(), "");
    stepUntil([&] { return guest->numberHearts() < 3; });

    // Endless patience that ends meanwhile has ended for him, too.
    guest->multiplyPatience(CustomerController::endlessPatience);
    guest->freezeHearts(5);
    guest->multiplyPatience(1);
    platform->step(6000);
    stepUntil([&] { return guest->numberHearts() < 3; });
}

}  // namespace
}  // namespace kitchen
