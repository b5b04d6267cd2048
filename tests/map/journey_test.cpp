// From the first level to the second land, by taps on what the player sees.
#include <functional>

#include "content/rows/level_rows.h"
#include "debug/kitchen_bot.h"
#include "debug/script_driver.h"
#include "kitchen/kitchen_controller.h"
#include "levels/popup_level_start.h"
#include "levels/popup_level_success.h"
#include "map/locations.h"
#include "map/map_panels.h"
#include "map/popup_toll_gate.h"
#include "screens/view_master.h"
#include "tests/game/game_test.h"

namespace map {
namespace {

struct JourneyTest : game::GameTest {
    void SetUp() override { start(); }

    void tap(const char* name) const {
        debug::ScriptDriver driver(*platform, std::string("tap ") + name, "journey");
        while (!driver.done() && !platform->application->ended()) {
            platform->step(17);
            driver.frame();
        }
        ASSERT_TRUE(driver.done()) << name;
    }
    // Reads whatever else comes on the way there, and closes it.
    void goOnUntil(const std::function<bool()>& there, const std::string& what) const {
        constexpr int patience = 600, look = 100, toRead = 20;
        for (int i = 1; i <= patience && !there(); ++i) {
            platform->step(look);
            if (i % toRead > 0 || there() || !world().viewMaster->popupShowing()) continue;
            platform->stage->keyPressed(stage::keys::back, 0);
            platform->stage->keyReleased(stage::keys::back, 0);
        }
        ASSERT_TRUE(there()) << what;
        platform->step(1000);
    }
    template <class Popup>
    void meet(const std::string& what) const {
        goOnUntil([this] { return Popup::getInstance(world()).isVisible(); }, what);
    }
    void win() {
        tap("s_levelstart_play");
        goOnUntil([this] { return world().kitchenController->playing(); }, "the kitchen opens");
        debug::KitchenBot cook(world());
        while (!cook.result()) {
            platform->step(17);
            cook.frame();
        }
        meet<levels::PopupLevelSuccess>("the level is won");
        tap("s_levelsuccess_next");
        ASSERT_TRUE(wait("map_shown"));
    }
    void payGate() const {
        meet<PopupTollGate>("the gate");
        tap("s_tollgate_button_open");
        platform->step(500);
    }
};

TEST_F(JourneyTest, ANewPlayerWinsTheFirstLandAndEntersTheSecond) {
    tap("land001_lvl0001");
    for (int level = 1; level <= 9; ++level) {
        if (level == 6 || level == 9) payGate();
        meet<levels::PopupLevelStart>("level " + std::to_string(level) + " opens by itself");
        ASSERT_EQ(world().levelRow()->levelSeq, level);
        if (level < 9) win();
    }
    EXPECT_EQ(world().locationRow()->uid, "land002");
    EXPECT_EQ(world().mapPanels->panel()->land->uid, "land002");
}

}  // namespace
}  // namespace map
