#include "debug/kitchen_bot.h"

#include <fmt/format.h>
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

using KitchenBotTest = game::GameTest;

// Those of all lands, and the first rounds of the feasts, which lead to the others.
std::vector<std::string> allLevels() {
    std::vector<std::string> levels{"lanterns_lvl1000", "lanterns_lvl1003", "lanterns_lvl1006"};
    for (int level = 1; level <= 26; ++level)
        levels.push_back(fmt::format("land{:03}_lvl{:04}", level <= 8 ? 1 : level <= 16 ? 2 : 3, level));
    return levels;
}

struct LevelsAreWon : KitchenBotTest, testing::WithParamInterface<std::string> {};

TEST_P(LevelsAreWon, ByTapsAlone) {
    start();
    const KitchenBot::Result result = playLevel(world(), GetParam());
    EXPECT_TRUE(result.won) << result.coins << " coins";
    EXPECT_THAT(problems(), testing::IsEmpty());
}

INSTANTIATE_TEST_SUITE_P(InAllLands, LevelsAreWon, testing::ValuesIn(allLevels()), [](const auto& level) { return level.param; });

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

INSTANTIATE_TEST_SUITE_P(WithMostIngredients, EveryOrder,
                         testing::Values("land001_lvl0007", "land001_lvl0008", "land002_lvl0016", "land003_lvl0026", "lanterns_lvl1008"));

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
        while (world().viewMaster->popupShowing()) {  // goals that were reached meanwhile
            world().viewMaster->closePopup();
            platform->step(5000);
        }
        platform->step(25000);  // the balloons over the map have passed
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
