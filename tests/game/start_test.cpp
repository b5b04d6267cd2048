#include "map/map_view.h"
#include "tests/game/game_test.h"

namespace game {
namespace {

TEST_F(GameTest, StartsOnTheMap) {
    start();
    ASSERT_TRUE(wait("startup_finished"));
    EXPECT_TRUE(world().mapView->isShowing());
    EXPECT_EQ(world().currLevel, "land001_lvl0001");
    EXPECT_FALSE(program->context.logo);
    EXPECT_FALSE(program->context.loaderMc);
    platform->step(5000);
    for (const char* once : {"map.init", "map_shown", "show_initial_popups", "startup_finished"}) EXPECT_EQ(count(once), 1) << once;
    EXPECT_EQ(platform->dialogs->current(), nullptr);
}

}  // namespace
}  // namespace game
