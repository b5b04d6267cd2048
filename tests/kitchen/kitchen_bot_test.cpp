#include "debug/kitchen_bot.h"

#include <malloc.h>

#include "assets/display_object_factory.h"
#include "content/rows/level_rows.h"
#include "debug/level_jump.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/customer_model.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/kitchen_state_machine.h"
#include "kitchen/machines/product_factory.h"
#include "reel/anim_control.h"
#include "screens/view_master.h"
#include "tests/game/game_test.h"

namespace debug {
namespace {

// Whole levels, cooked by taps alone.
struct KitchenBotTest : game::GameTest {
    KitchenBot::Result play(const char* level) {
        jumpToLevel(world(), level);
        KitchenBot bot(world());
        constexpr int longest = 10 * 60 * 60;  // frames
        for (int frame = 0; frame < longest && !bot.result(); ++frame) {
            platform->step(17);
            bot.frame();
        }
        return bot.result().value_or(KitchenBot::Result{});
    }
};

struct LevelsAreWon : KitchenBotTest, testing::WithParamInterface<const char*> {};

TEST_P(LevelsAreWon, ByTapsAlone) {
    start();
    const KitchenBot::Result result = play(GetParam());
    EXPECT_TRUE(result.won);
    EXPECT_GE(result.stars, 1);
}

INSTANTIATE_TEST_SUITE_P(InBothLands, LevelsAreWon,
                         testing::Values("land001_lvl0001", "land001_lvl0008", "land002_lvl0012", "land002_lvl0016"));

struct EveryOrder : KitchenBotTest, testing::WithParamInterface<const char*> {};

TEST_P(EveryOrder, CanBeCookedByTapsAlone) {
    start();
    jumpToLevel(world(), GetParam());
    ASSERT_TRUE(wait("kitchen_init_complete"));
    const kitchen::Kitchen& kitchen = *world().kitchenController->kitchen();
    kitchen.stateMachine->destroy();  // guests come only when they are called

    std::map<std::string, std::unique_ptr<kitchen::CustomerOrder>> orders;
    constexpr int draws = 300;
    for (const content::WeightedUid& guest : kitchen.levelRow.customers)
        for (int draw = 0; draw < draws; ++draw) {
            auto order = kitchen.products->createCustomerOrders(guest.uid);
            const std::string text = order->mainOrder()->productLog() + (order->addOnOrder() ? order->addOnOrder()->productLog() : "");
            orders.emplace(text, std::move(order));
        }

    KitchenBot bot(world());
    const auto playUntil = [&](const std::function<bool()>& reached) {
        constexpr int twoMinutes = 7200;
        for (int frame = 0; frame < twoMinutes && !reached(); ++frame) {
            platform->step(17);
            bot.frame();
        }
        return reached();
    };
    for (const auto& [text, order] : orders) {
        kitchen::CustomerController& guests = *kitchen.customers;
        ASSERT_TRUE(playUntil([&] { return guests.customerSlotsUsed() == 0; }));
        const auto guest = guests.getCustomer(guests.makeCustomer(true));
        guests.changeCustomerOrder(guest->slot, order->mainOrder()->clone(), order->addOnOrder() ? order->addOnOrder()->clone() : nullptr);
        EXPECT_TRUE(playUntil([&] { return guest->isServed(); })) << text;
    }
}

INSTANTIATE_TEST_SUITE_P(WithMostIngredients, EveryOrder, testing::Values("land001_lvl0007", "land001_lvl0008", "land002_lvl0016"));

// What a level has brought along goes with it.
TEST_F(KitchenBotTest, AfterTwentyLevelsAsMuchLivesAsAfterOne) {
    start();
    struct Living {
        std::size_t displayed, listening, moving, bytes;
    };
    std::vector<std::weak_ptr<base::Object>> kitchens;
    const auto playABit = [&]() -> Living {
        jumpToLevel(world(), "land001_lvl0008");
        EXPECT_TRUE(wait("kitchen_init_complete"));
        kitchens.push_back(world().kitchenController->kitchen()->weak_from_this());
        KitchenBot bot(world());
        constexpr int halfAMinute = 1800;
        for (int frame = 0; frame < halfAMinute; ++frame) {
            platform->step(17);
            bot.frame();
        }
        world().kitchenController->quitToMap();
        platform->step(5000);
        while (world().viewMaster->popupShowing()) world().viewMaster->closePopup();  // goals that were reached meanwhile
        keys = {};
        for (const auto& library : world().systemContext.dobFactory->libraries())
            for (const auto& atlas : library->atlases()) atlas->giveBack();  // some are there because somebody has tapped on them
        return {game::countObjects(*platform->stage), bus().listenerCount(), world().animControl->count(), mallinfo2().uordblks};
    };
    const auto playOften = [&](int times) {
        while (--times > 0) playABit();
        return playABit();
    };
    const Living once = playOften(5);  // by then all pictures are loaded that stay
    const Living often = playOften(15);
    EXPECT_TRUE(std::all_of(kitchens.begin(), kitchens.end(), [](const auto& each) { return each.expired(); }));
    EXPECT_EQ(often.displayed, once.displayed);
    EXPECT_EQ(often.listening, once.listening);
    EXPECT_EQ(often.moving, once.moving);
    constexpr std::size_t logged = 500000;
    EXPECT_LT(often.bytes, once.bytes + logged);
}

}  // namespace
}  // namespace debug
