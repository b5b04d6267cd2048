#include "debug/kitchen_bot.h"

#include "debug/level_jump.h"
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

}  // namespace
}  // namespace debug
