#include "guide/popup_collections.h"
#include "levels/popup_pause.h"
#include "map/map_event_handler.h"
#include "map/map_panels.h"
#include "screens/popup_mobile_settings.h"
#include "screens/scroll_container.h"
#include "store/popup_store.h"
#include "tests/kitchen/open_level.h"

namespace screens {
namespace {

ScrollContainer* findList(stage::Container& from) {
    if (auto* const list = dynamic_cast<ScrollContainer*>(&from); list && list->scrollRange() > 0) return list;
    for (std::size_t i = 0; i < from.childCount(); ++i)
        if (auto* const inner = dynamic_cast<stage::Container*>(from.childAt(i)))
            if (auto* const list = findList(*inner)) return list;
    return nullptr;
}

struct TapsBehindTest : kitchen::OpenLevelTest {
    void tapAndWait(const char* button, int milliseconds) const {
        tap(middleOf(button));
        platform->step(milliseconds);
    }
    void closePopup(const char* name) const {
        const auto& popup = *clips::FindChild::byName<stage::Container>(name, &stage());
        const stage::Rect close = clips::FindChild::byName("btn_close", &popup)->bounds(stage());
        tap({close.x + close.width / 2, close.y + close.height / 2});
    }
    void leaveSettings() const {
        PopupMobileSettings::show(world());
        platform->step(2000);
        closePopup("popup_settings");
        platform->step(100);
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

TEST_F(TapsBehindTest, AFingerThatOutlastsAPopupCanStillScrollTheListBelow) {
    start();
    guide::PopupCollections::show(world());
    platform->step(2000);
    ScrollContainer* const list = findList(stage());
    ASSERT_TRUE(list);
    PopupMobileSettings::show(world());
    platform->step(2000);
    const stage::Rect window = list->bounds(stage());
    closePopup("popup_settings");
    platform->step(150);
    stage::Point finger{window.x + window.width / 2, window.bottom() - 100};
    stage().pointerPressed(finger);
    platform->step(1000);
    for (int i = 0; i < 10; ++i) {
        finger.y -= 20;
        stage().pointerMoved(finger);
    }
    EXPECT_GT(list->scrollPosOnAxis(), 0);
    stage().pointerReleased(finger);
}

TEST_F(TapsBehindTest, WhoClosesTheStoreGetsWhatHeTapsOnTheMap) {
    start();
    for (const int after : {100, 300, 450}) {
        store::PopupStore::show(world());
        platform->step(2000);
        closePopup("popup_store");
        platform->step(after);
        tapAndWait("btn_goals", 3000);
        EXPECT_TRUE(world().viewMaster->isViewShowing("goals", true)) << after;
        world().viewMaster->clearStackUntil("mapView");
        platform->step(1000);
    }
}

TEST_F(TapsBehindTest, WhoWantsAnotherPageOfAPopupWhileItLeavesGetsIt) {
    start();
    store::PopupStore::show(world());
    platform->step(2000);
    closePopup("popup_store");
    platform->step(100);
    tapAndWait("hud_btn_energy", 3000);
    EXPECT_TRUE(world().viewMaster->isViewShowing("popupStore", true));
}

TEST_F(TapsBehindTest, OfThreeQuickTapsInAPopupOnItsCrossAndBehindItAllCount) {
    start();
    PopupMobileSettings::show(world());
    platform->step(2000);
    const auto* const music = clips::FindChild::byName("btn_music_on", &stage());
    ASSERT_TRUE(music->visible);
    tapAndWait("btn_music_on", 100);
    closePopup("popup_settings");
    platform->step(100);
    tapAndWait("btn_goals", 3000);
    EXPECT_FALSE(music->visible);
    EXPECT_TRUE(world().viewMaster->isViewShowing("goals", true));
}

TEST_F(TapsBehindTest, WhereTwoPopupsLeaveTogetherTapsMeanWhatLiesBehindBoth) {
    start();
    PopupMobileSettings::show(world());
    platform->step(2000);
    tapAndWait("s_settings_info_button", 2000);
    closePopup("popup_system_credits");
    platform->step(100);
    tapAndWait("btn_goals", 3000);
    EXPECT_TRUE(world().viewMaster->isViewShowing("goals", true));
}

TEST_F(TapsBehindTest, AButtonThatHasMadeRoomForAnotherOneStillHearsItsTap) {
    start();
    leaveSettings();
    tap(middleOf("btn_goals"));
    clips::FindChild::byName("btn_goals", &stage())->x += 200;
    platform->step(3000);
    EXPECT_TRUE(world().viewMaster->isViewShowing("goals", true));
}

TEST_F(TapsBehindTest, ASwipeOverTheMapThatBeginsWhileAPopupLeavesTurnsThePage) {
    start();
    PopupMobileSettings::show(world());
    platform->step(2000);
    const int panel = world().mapPanels->getCurrPanelIndex();
    closePopup("popup_settings");
    platform->step(100);
    stage().pointerPressed({1500, 700});
    for (double x = 1400; x >= 900; x -= 100) {
        platform->step(20);
        stage().pointerMoved({x, 700});
    }
    stage().pointerReleased({900, 700});
    platform->step(3000);
    EXPECT_EQ(world().mapPanels->getCurrPanelIndex(), panel + 1);
}

TEST_F(TapsBehindTest, WhatTheMapHasToSayWaitsForWhatIsTappedOnItsBars) {
    start();
    leaveSettings();
    world().mapEvents->addMapShownCallback([this] { guide::PopupCollections::show(world()); });
    tapAndWait("btn_market", 3000);
    EXPECT_TRUE(world().viewMaster->isViewShowing("popupStore", true));
    world().viewMaster->closePopup();
    platform->step(1000);
    EXPECT_TRUE(world().viewMaster->isViewShowing("Collections", true));
}

TEST_F(TapsBehindTest, WhatCanWaitComesAfterTheLevelThatIsTappedBehindAPopup) {
    start();
    leaveSettings();
    world().mapEvents->addMapShownCallback([this] { guide::PopupCollections::show(world()); });
    tapAndWait("land001_lvl0001", 5000);
    EXPECT_TRUE(world().viewMaster->isViewShowing("popupLevelStart", true));
    world().viewMaster->closePopup();
    platform->step(1000);
    EXPECT_TRUE(world().viewMaster->isViewShowing("Collections", true));
}

TEST_F(TapsBehindTest, NothingIsBoughtBehindAPopupThatLeaves) {
    start();
    values().setPlayerScalar("ps_softCash", 100000);
    store::PopupStore::show(world());
    platform->step(2000);
    const stage::Rect price = clips::FindChild::byName("btn_upgrade", &stage())->bounds(stage());
    for (const double below : {-price.height / 2, 10.0}) {  // the mouse means the nearest button
        leaveSettings();
        tap({price.x + price.width / 2, price.bottom() + below});
        platform->step(3000);
        EXPECT_EQ(values().getPlayerScalar("ps_softCash"), 100000) << below;
    }
    tapAndWait("btn_upgrade", 3000);
    EXPECT_LT(values().getPlayerScalar("ps_softCash"), 100000);
}

TEST_F(TapsBehindTest, WhoPressesEnterTwiceHasOnlyClosedThePopup) {
    enterAlone("land001_lvl0003");
    int heard = 0;
    stage().addEventListener(stage::events::click, [&heard] { ++heard; });
    for (const int between : {300, 400, 450, 500}) {
        heard = 0;
        world().kitchenController->pauseGame();
        platform->step(1500);
        for (int press = 0; press < 2; ++press) {
            stage().keyPressed(stage::keys::enter, 0);
            stage().keyReleased(stage::keys::enter, 0);
            platform->step(between);
        }
        platform->step(1500);
        EXPECT_EQ(heard, 1) << between;
    }
}

}  // namespace
}  // namespace screens
