#include "screens/view_master.h"

#include <algorithm>

#include "base/text.h"
#include "clips/control_harness.h"
#include "screens_fixture.h"

namespace screens {
namespace {

struct ViewMasterTest : ScreensTest {
    std::vector<std::string> closed;

    void SetUp() override {
        game.dispatcher->addKeyListener("popup_closed",
                                        [this](const std::string&, const base::Value& name) { closed.push_back(name.text()); });
        views.switchView("mapView");
    }
    void open(const char* id) { views.showPopup(id, {}); }
};

TEST_F(ViewMasterTest, ASwitchOfTheBaseViewClosesEverythingFromTheTop) {
    for (const char* id : {"one", "two", "three"}) open(id);
    EXPECT_EQ(views.scrimStack().size(), 3u);
    views.switchView("kitchenView");
    EXPECT_EQ(base::join(closed, " "), "view-top-three view-top-two view-top-one view-top-mapView");
    EXPECT_TRUE(views.scrimStack().empty());
    EXPECT_EQ(game.popupLayer->childCount(), 0u);
    EXPECT_EQ(game.playfieldLayer->childCount(), 1u);
    EXPECT_EQ(views.getCurrentPopupName(), "view-top-kitchenView");
    EXPECT_EQ(std::count(sounds.played.begin(), sounds.played.end(), "snd_popup_dismissed"), 4);
}

TEST_F(ViewMasterTest, FindsViewsByAnyPartOfTheirName) {
    open("popupStore");
    open("mapView");  // is open as the base view
    EXPECT_EQ(views.numHarness(), 2u);
    EXPECT_EQ(values.getPlayerScalar("tut_popup_shown_popupStore"), 1);
    EXPECT_EQ(values.getPlayerScalar("tut_popup_shown_mapView"), 0);
    EXPECT_TRUE(views.isViewShowing("map"));
    EXPECT_FALSE(views.isViewShowing("map", true));
    open("bank");
    views.closePopup("popupStore");
    EXPECT_EQ(views.numHarness(), 3u) << "it is not on top";
    views.clearStackUntil("mapView");
    EXPECT_EQ(views.numHarness(), 1u);
    views.closePopup("", false);
    EXPECT_EQ(views.numHarness(), 1u);
    views.closePopup();
    EXPECT_EQ(views.numHarness(), 0u);
    EXPECT_EQ(game.systemContext.viewHarness, nullptr);
    views.closePopup();
}

TEST_F(ViewMasterTest, PutsImportantPopupsAboveAllElse) {
    views.showPopup("update", {}, {}, 0.6, true);
    EXPECT_EQ(game.importantPopupLayer->childCount(), 2u);
    EXPECT_EQ(game.popupLayer->childCount(), 0u);
    views.showSpinnerScrim();
    views.showSpinnerScrim();
    EXPECT_EQ(game.spinnerLayer->childCount(), 1u);
    views.hideSpinnerScrim();
    EXPECT_EQ(game.spinnerLayer->childCount(), 0u);
}

TEST_F(ViewMasterTest, AListenerOfAClosingViewMayOpenTheNext) {
    bool opened = false;
    game.dispatcher->addKeyListener("popup_closed", [&] {
        if (!std::exchange(opened, true)) open("next");
    });
    open("first");
    views.closePopup();
    EXPECT_EQ(views.getCurrentPopupName(), "view-top-next");
    EXPECT_EQ(game.systemContext.viewHarness->topLayer->name, "view-top-next");
    EXPECT_EQ(views.scrimStack().size(), 1u);
}

TEST_F(ViewMasterTest, TheMapOffersTheFullScreenOrTheWayBack) {
    const auto on = stage::Container::make("button_fullscreen_on"), off = stage::Container::make("button_fullscreen_off");
    views.topHud = stage::Container::make();
    views.bottomHud = stage::Container::make();
    for (const auto& button : {on, off}) views.topHud->addChild(button);
    for (const bool fullScreen : {true, false}) {
        game.stage->setFullScreen(fullScreen);
        views.showTopHud(true, false, true);
        EXPECT_EQ(on->visible, !fullScreen);
        EXPECT_EQ(off->visible, fullScreen);
    }
    views.showTopHud(true);
    EXPECT_FALSE(on->visible || off->visible) << "a bar without controls";
}

TEST_F(ViewMasterTest, PracticeHasABarOfItsOwn) {
    EXPECT_EQ(views.showPracticeHud(true), nullptr) << "there is no art for it";
    draw("popup_kitchen_practiceOverlay", {{"s_practice_mode_button_quit", 10, 10}});
    for (const bool mobile : {true, false}) {
        game.mobileVersion = mobile;
        const auto bar = views.showPracticeHud(true, 40);
        ASSERT_TRUE(bar);
        EXPECT_EQ(bar->parent(), game.hudLayer.get());
        EXPECT_EQ(bar->y, 40);
        EXPECT_EQ(bar->childByName("s_practice_mode_button_quit")->visible, !mobile);
        views.showPracticeHud(false);
        EXPECT_EQ(game.hudLayer->childCount(), 0u);
    }
}

}  // namespace
}  // namespace screens
