#include "levels/popup_pause.h"
#include "screens/popup_mobile_settings.h"
#include "store/popup_store.h"
#include "tests/kitchen/open_level.h"

namespace screens {
namespace {

struct TapsBehindTest : kitchen::OpenLevelTest {
    void tapAndWait(const char* button, int milliseconds) const {
        tap(middleOf(button));
        platform->step(milliseconds);
    }
};

TEST_F(TapsBehindTest, WhoGoesOnCookingWhileThePausePopupLeavesCooks) {
    enterAlone("land001_lvl0003");
    world().kitchenController->pauseGame();
    platform->step(1500);
    tapAndWait("s_pause_resume", 100);
    tapAndWait("btn_grill_1", 3000);
    platform->step(3000);
    EXPECT_TRUE(clips::FindChild::byName("p_patty_final_product_bubble", &stage()));
}

TEST_F(TapsBehindTest, NothingIsBoughtBehindAPopupThatLeaves) {
    start();
    values().setPlayerScalar("ps_softCash", 100000);
    store::PopupStore::show(world());
    platform->step(2000);
    PopupMobileSettings::show(world());
    platform->step(2000);
    stage::Container& settings = *clips::FindChild::byName<stage::Container>("popup_settings", &stage());
    const stage::Rect close = clips::FindChild::byName("btn_close", &settings)->bounds(stage());
    tap({close.x + close.width / 2, close.y + close.height / 2});
    platform->step(100);
    tapAndWait("btn_upgrade", 3000);
    EXPECT_EQ(values().getPlayerScalar("ps_softCash"), 100000);
    tapAndWait("btn_upgrade", 3000);
    EXPECT_LT(values().getPlayerScalar("ps_softCash"), 100000);
}

}  // namespace
}  // namespace screens
