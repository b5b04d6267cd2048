#include "content/rows/level_rows.h"
#include "frame/gtimer_manager.h"
#include "kitchen/kitchen_controller.h"
#include "levels/popup_level_start.h"
#include "map/locations.h"
#include "map/map_view.h"
#include "reel/anim_control.h"
#include "screens/popup_refresh_game.h"
#include "tests/game/game_test.h"

namespace game {
namespace {

struct RestartTest : GameTest {
    RestartTest() { start(); }
    // The game loses step with its server, and the player presses the one button that there is.
    void restart() {
        queue().desync(924, "something went wrong");
        values().setPlayerScalar("ps_softCash", ++earned_);  // nobody can send it now
        platform->step(1000);
        auto& popup = screens::PopupRefreshGame::getInstance(world());
        ASSERT_TRUE(popup.isVisible());
        ASSERT_TRUE(popup.selectItem("s_refresh_game_button"));
        ASSERT_TRUE(wait("game_refresh_complete"));
        platform->step(3000);
        EXPECT_EQ(values().getPlayerScalar("ps_softCash"), earned_);
    }

private:
    int earned_ = 100;
};

TEST_F(RestartTest, TheRefreshPopupComesEachTimeAndNothingIsLeftOver) {
    restart();  // the popup's own timer stays from now on
    const auto counts = [this] {
        platform->step(10000);  // what waits for its moment after a restart has had it
        return std::vector{countObjects(*platform->stage),    bus().listenerCount(),
                           world().gtimerManager->count(),    world().animControl->count(),
                           world().pauseAnimControl->count(), platform->timers->count()};
    };
    const auto before = counts();
    for (int i = 0; i < 10; ++i) restart();
    EXPECT_EQ(counts(), before);
    EXPECT_EQ(world().spinnerLayer->childCount(), 0);
    EXPECT_FALSE(world().animControl->isPaused());
    EXPECT_FALSE(world().resetting);
    EXPECT_EQ(count("map.init"), 1);
    EXPECT_THAT(problems(), testing::Not(testing::Contains(testing::HasSubstr("Timing")))) << "each record that begins ends, too";
}

TEST_F(RestartTest, APopupThatIsNeededDuringTheStartWaitsForTheMap) {
    program.reset();
    platform = platform::Platform::headlessAgain(std::move(platform));
    launch();
    ASSERT_TRUE(wait("meta.data.ready"));
    queue().desync(924, "something went wrong");
    ASSERT_TRUE(wait("startup_finished"));
    platform->step(1000);
    EXPECT_TRUE(screens::PopupRefreshGame::getInstance(world()).isVisible());
}

TEST_F(RestartTest, NoLevelOpensDuringIt) {
    levels::PopupLevelStart::show(world());
    platform->step(1000);
    levels::PopupLevelStart::getInstance(world()).selectItem("s_levelstart_play");
    platform->step(600);
    program->context.refreshApp();
    ASSERT_TRUE(wait("game_refresh_complete"));
    platform->step(3000);
    EXPECT_FALSE(world().kitchenController->inKitchen());
    EXPECT_TRUE(world().viewMaster->isViewShowing("mapView"));
}

TEST_F(RestartTest, SomebodyElsePlaysWithTheSameContent) {
    const auto* const level = world().mapLocations->findLevelBySeq(2);
    values().setPlayerScalar(level->uid, map::Locations::STATUS_UNLOCKED);
    values().setPlayerScalar("highest_level", 2);  // this one is further
    world().mapView->switchWorld("lanterns");
    platform->step(3000);
    bool finished = false;
    program->context.refreshApp(true, [&] { finished = true; });
    ASSERT_TRUE(wait("game_refresh_complete"));
    EXPECT_TRUE(finished);
    EXPECT_EQ(world().levelRow(), level) << "every session begins in the normal world";
    EXPECT_EQ(values().getPlayerString("max_lev"), level->uid);
    platform->step(1000);
    world().mapView->moveTruck(level->uid);
    platform->step(200);
    EXPECT_FALSE(world().mapView->isTruckMoving()) << "it stands there";
    EXPECT_TRUE(world().gtimerManager->systemIsRunning());
}

}  // namespace
}  // namespace game
