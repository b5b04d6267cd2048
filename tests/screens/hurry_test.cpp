// Who knows the game doesn't wait until popups have come and gone. He taps what a calm player taps, only quicker.
#include "content/rows/rule_rows.h"
#include "kitchen/avatar_controller.h"
#include "map/locations.h"
#include "map/map_panels.h"
#include "screens/view_master.h"
#include "tests/kitchen/open_level.h"

namespace screens {
namespace {

struct HurriedPlayerTest : kitchen::OpenLevelTest {
    struct Tap {
        const char *in, *button;
    };
    // Opens and closes one popup after the other.
    static constexpr Tap onMap[] = {
        {"", "btn_market"},
        {"popup_store", "btn_close"},
        {"", "btn_goals"},
        {"popup_land_grindable_goals", "btn_close"},
        {"", "hud_btn_settings"},
        {"popup_settings", "btn_close"},
        {"", "land001_lvl0001"},
        {"popup_lvl_start", "btn_close"},
        {"", "hud_btn_soft_currency"},
        {"popup_bank", "btn_close"},
        {"", "btn_market"},
        {"popup_store", "btn_close"},
    };
    stage::Point placeOf(const Tap& tap) const {
        stage::Container* where = &stage();
        if (*tap.in) where = clips::FindChild::byName<stage::Container>(tap.in, where);
        const auto* const button = where ? clips::FindChild::byName(tap.button, where) : nullptr;
        if (!button) return {-1, -1};
        const stage::Rect box = button->bounds(stage());
        return {box.x + box.width / 2, box.y + box.height / 2};
    }
};

TEST_F(HurriedPlayerTest, GetsNearlyAllThatHeTaps) {
    start();
    std::vector<stage::Point> places;
    for (const Tap& one : onMap) {
        places.push_back(placeOf(one));
        ASSERT_GT(places.back().x, 0) << one.button;
        tap(places.back());
        platform->step(3000);
    }
    const int all = count("popup_closed");
    ASSERT_EQ(all, std::size(onMap) / 2);
    int got = 0, tried = 0;
    for (int between = 150; between <= 900; between += 50) {
        world().viewMaster->clearStackUntil("mapView");
        platform->step(2000);
        const int before = count("popup_closed");
        for (const stage::Point place : places) {
            tap(place);
            platform->step(between);
        }
        platform->step(2000);
        const int closed = count("popup_closed") - before;
        got += std::min(closed, all);
        tried += all;
    }
    EXPECT_GE(got, 84) << "of " << tried;
}

// Many people tap everything twice.
TEST_F(HurriedPlayerTest, GetsTheSameWithDoubleTaps) {
    start();
    std::vector<stage::Point> places;
    std::vector<std::string> seen;
    for (const Tap& one : onMap) {
        places.push_back(placeOf(one));
        tap(places.back());
        platform->step(3000);
        seen.push_back(world().viewMaster->getCurrentPopupName());
    }
    for (const int between : {60, 120, 200, 280, 360}) {
        for (std::size_t i = 0; i < places.size(); ++i) {
            tap(places[i]);
            platform->step(between);
            tap(places[i]);
            platform->step(2000);
            EXPECT_EQ(world().viewMaster->getCurrentPopupName(), seen[i]) << between << " ms, " << onMap[i].button;
        }
        world().viewMaster->clearStackUntil("mapView");
        platform->step(1000);
    }
}

// On some cards a power-up lies where the stop was.
TEST_F(HurriedPlayerTest, TakesNoPowerUpAlongWhenHeGoesOnTappingTheLevel) {
    start();
    world().mapLocations->setHighestLevel(8);
    for (const auto* const row : world().metaData->all<content::PowerUpsVO>())
        if (row->type == "boost") values().setPlayerScalar(row->uid, 3);
    for (const char* const level : {"land001_lvl0004", "land001_lvl0006", "land001_lvl0007", "land001_lvl0008"}) {
        world().mapLocations->unlockLevel(level, map::Locations::STATUS_UNLOCKED);
        world().mapPanels->panToLevel(level);
        platform->step(3000);
        const stage::Point stop = middleOf(level);
        for (int i = 0; i < 8; ++i) {
            tap(stop);
            platform->step(450);
        }
        EXPECT_TRUE(world().viewMaster->popupShowing()) << level;
        EXPECT_TRUE(world().kitchenController->activeBoosts.empty()) << level;
        world().viewMaster->clearStackUntil("mapView");
    }
}

TEST_F(HurriedPlayerTest, CooksOnAsSoonAsHeHasResumed) {
    enterAlone("land001_lvl0003");
    int got = 0, tried = 0;
    for (int between = 50; between <= 900; between += 50) {
        world().kitchenController->pauseGame();
        platform->step(1500);
        tap(middleOf("s_pause_resume"));
        platform->step(between);
        tap(middleOf("app_trash"));
        got += kitchen().avatar->isAvatarBusy();
        ++tried;
        platform->step(3000);
    }
    EXPECT_EQ(got, tried);
}

}  // namespace
}  // namespace screens
