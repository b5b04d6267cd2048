#include "map/map_view.h"

#include "assets/asset_groups.h"
#include "assets/simple_assets.h"
#include "base/encoding.h"
#include "clips/control_harness.h"
#include "clips/find_child.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "debug/tree.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "levels/popup_level_start.h"
#include "map/hud_view.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "map/map_level_dots.h"
#include "map/map_panels.h"
#include "map/popup_map_navigation.h"
#include "map/worlds.h"
#include "newspaper/popup_news_paper.h"
#include "platform/fingers.h"
#include "screens/view_master.h"
#include "services/inotifications.h"
#include "shell/inative_shell.h"
#include "tests/game/game_test.h"

namespace map {
namespace {

struct MapViewTest : game::GameTest {
    void SetUp() override { start(); }

    stage::Point placeOf(std::string_view uid) const {
        const stage::Clip* const dot = world().levelDots->getLevelDot(uid);
        return dot ? dot->toGlobal({0, 14}) : stage::Point{-1, -1};
    }
    void drag(stage::Point from, stage::Point to) const {
        constexpr int steps = 4;
        platform->stage->pointerMoved(from);
        platform->stage->pointerPressed(from);
        for (int i = 1; i <= steps; ++i) {
            platform->step(17);
            platform->stage->pointerMoved({from.x + (to.x - from.x) * i / steps, from.y + (to.y - from.y) * i / steps});
        }
        platform->stage->pointerReleased(to);
    }
    void tap(stage::Point place) const { drag(place, place); }
    void tapButton(const char* name, std::int64_t wait = 3000) const {
        const auto* const button = clips::FindChild::byName(name, platform->stage.get());
        ASSERT_TRUE(button && button->visible) << name;
        const stage::Rect area = button->bounds(*platform->stage);
        tap({area.x + area.width / 2, area.y + area.height / 2});
        platform->step(wait);
    }
    void page(int panels) const {
        const double y = 700, way = panels > 0 ? -600 : 600;
        drag({1000, y}, {1000 + way, y});
        platform->step(1200);
    }
    void open(int levels) const {
        for (int i = 1; i <= levels; ++i)
            values().setPlayerScalar(world().mapLocations->findLevelBySeq(i)->uid, Locations::STATUS_UNLOCKED);
    }
    std::string title() const {
        return clips::FindChild::byName<stage::TextField>(
                   "header_txt", clips::FindChild::byName<stage::Container>("popup_lvl_start", platform->stage.get()))
            ->text();
    }
    std::string asked() const { return levels::PopupLevelStart::getInstance(world()).isVisible() ? world().currLevel : ""; }
};

TEST_F(MapViewTest, ATapStartsTheLevelWhoseDotIsSeenThereAndNothingElseDoes) {
    open(8);
    for (const int way : {1, 1, 1, -1, -1}) page(way);
    ASSERT_EQ(world().mapPanels->getCurrPanelIndex(), 1);
    const stage::Point dot = placeOf("land001_lvl0007");
    const struct {
        const char* what;
        stage::Point from, to;
    } nothing[] = {
        {"below it", {dot.x, dot.y + 120}, {dot.x, dot.y + 120}},
        {"slightly across", dot, {dot.x + 40, dot.y}},
    };
    for (const auto& [what, from, to] : nothing) {
        drag(from, to);
        platform->step(2000);
        EXPECT_FALSE(world().mapView->isTruckMoving()) << what;
        EXPECT_EQ(asked(), "") << what;
    }
    drag({dot.x - 65, dot.y}, {dot.x - 65, dot.y - 90});  // just beside its round plate, by a finger that slips
    EXPECT_TRUE(world().mapView->isTruckMoving());
    bool came = false;
    world().mapEvents->addMapShownCallback([&] { came = true; });
    platform->step(3000);
    EXPECT_EQ(asked(), "land001_lvl0007");
    EXPECT_FALSE(came) << "whoever waits for the map waits for the truck and the popup";
    levels::PopupLevelStart::getInstance(world()).close();
    platform->step(200);
    EXPECT_TRUE(came);
}

TEST_F(MapViewTest, AFingerThatSwipesBesideAButtonTurnsThePageAndATapThereMeansTheButton) {
    platform->stage->fingers = true;
    open(8);
    const stage::Rect button = clips::FindChild::byName("btn_market", platform->stage.get())->bounds(*platform->stage);
    const stage::Point above{button.x + button.width / 2, button.y - 20};
    int panel = world().mapPanels->getCurrPanelIndex();
    for (const double way : {-300, -80, 80, 300}) {
        drag(above, {above.x + way, above.y});
        platform->step(1200);
        EXPECT_EQ(world().mapPanels->getCurrPanelIndex(), panel += way < 0 ? 1 : -1) << way;
        EXPECT_FALSE(world().viewMaster->popupShowing()) << way;
    }
    tap(above);
    platform->step(3000);
    EXPECT_TRUE(world().viewMaster->popupShowing());
}

TEST_F(MapViewTest, WhoIsQuickerThanTheMapOpensTheNextLevelHimself) {
    open(3);
    const std::string next = "land001_lvl0004";
    levels::PopupLevelStart::show(world());
    platform->step(1000);
    values().setPlayerScalar(next, Locations::STATUS_JUST_UNLOCKED);
    world().mapEvents->addMapShownCallback(base::on<&Locations::lookForUnlocks>(world().mapLocations));
    levels::PopupLevelStart::getInstance(world()).close();
    platform->step(34);
    platform->stage->tap(placeOf(next));
    EXPECT_EQ(world().mapLocations->statusOf(next), Locations::STATUS_UNLOCKED);
    EXPECT_NE(world().levelDots->getLevelDot(next)->currentLabel(), "lock");
    platform->step(4000);
    EXPECT_EQ(asked(), next);
    levels::PopupLevelStart::getInstance(world()).close();
    platform->step(4000);
    EXPECT_EQ(asked(), "") << "once is enough";
}

TEST_F(MapViewTest, ASwipeTurnsThePageHoweverOftenTheGameHearsOfIt) {
    open(8);
    int way = 1;
    for (const int moves : {1, 2, 3, 60}) {
        const int panel = world().mapPanels->getCurrPanelIndex();
        platform->stage->pointerPressed({1000, 700});
        for (int i = 1; i <= moves; ++i) {
            platform->step(480 / moves);
            platform->stage->pointerMoved({1000.0 - way * 400.0 * i / moves, 700});
        }
        platform->stage->pointerReleased({1000.0 - way * 400, 700});
        platform->step(1200);
        EXPECT_EQ(world().mapPanels->getCurrPanelIndex(), panel + way) << moves;
        way = -way;
    }
}

// To a page the panels come while somebody plays.
struct SlowLine : platform::Files {
    using Files::Files;
    bool here(std::string_view name, bool) const override { return late.empty() || !base::contains(name, late); }
    std::string late;
};

struct SlowLineTest : MapViewTest, testing::WithParamInterface<const char*> {
    void SetUp() override {
        platform->device = *platform::DeviceProfile::named(GetParam());
        platform->files = std::make_unique<SlowLine>(platform::packageFolder(), *own->path(platform::Folder::storage, "own"));
        start();
    }
    ~SlowLineTest() override { program.reset(); }
    void turn(int way) const {
        if (GetParam() == std::string_view("web"))
            tapButton(way > 0 ? "btn_arrow_right" : "btn_arrow_left", 1200);
        else
            page(way);
    }
    const std::unique_ptr<platform::Files> own = std::move(platform->files);
};

TEST_P(SlowLineTest, WhoTurnsBackWhileTheNextPanelLoadsStaysWhereHeIs) {
    std::string& late = static_cast<SlowLine&>(*platform->files).late;
    for (const char* const land : {"land002", "land001"}) {  // the first map has both panels of its land
        world().mapPanels->panToLocation(land);
        platform->step(2000);
    }
    const auto pictureOf = [this](const char* land, int panel) { return world().metaData->get<content::LandVO>(land).panels[panel]; };
    for (const auto& [panel, next] : {std::pair{0, pictureOf("land001", 1)}, {1, pictureOf("land002", 0)}}) {
        late = next;
        turn(1);
        turn(1);  // nothing seems to happen
        EXPECT_TRUE(world().assetGroups->isShowSpinner()) << panel;
        turn(-1);
        EXPECT_FALSE(world().assetGroups->isShowSpinner()) << panel;
        EXPECT_FALSE(world().mapPanels->isPanning()) << panel;
        late.clear();
        platform->step(2000);
        EXPECT_EQ(world().mapPanels->getCurrPanelIndex(), panel) << "it has come meanwhile";
        turn(1);
        EXPECT_EQ(world().mapPanels->getCurrPanelIndex(), panel + 1);
    }
}

TEST_P(SlowLineTest, WhoOpensAWindowCanGoOnWithoutItAsLongAsItIsntThere) {
    std::string& late = static_cast<SlowLine&>(*platform->files).late;
    late = "img_newspaper_";
    for (const bool byKey : {false, true}) {
        newspaper::PopupNewsPaper::show(world());
        platform->step(1000);
        EXPECT_TRUE(world().assetGroups->isShowSpinner());
        EXPECT_FALSE(debug::findVisible(*platform->stage, "btn_close")) << "it may come at any moment";
        platform->step(1000);
        const auto cross = debug::findVisible(*platform->stage, "btn_close");
        ASSERT_TRUE(cross);
        if (byKey)
            platform->stage->keyPressed(stage::keys::back, 0);
        else
            tap(cross->toGlobal({}));
        platform->step(300);
        EXPECT_FALSE(world().assetGroups->isShowSpinner());
        EXPECT_FALSE(world().viewMaster->popupShowing());
        tap(placeOf("land001_lvl0001"));
        platform->step(3000);
        EXPECT_EQ(asked(), "land001_lvl0001");
        levels::PopupLevelStart::getInstance(world()).close();
    }
    late.clear();
    platform->step(3000);
    EXPECT_FALSE(world().viewMaster->popupShowing()) << "nobody wants it any more";
    newspaper::PopupNewsPaper::show(world());
    platform->step(3000);
    EXPECT_TRUE(newspaper::PopupNewsPaper::getInstance(world()).isVisible());
}

INSTANTIATE_TEST_SUITE_P(, SlowLineTest, testing::Values("desktop", "web"));

struct Asking : services::INotifications {
    bool canShowFakeNotificationPromptFromMap() const override { return !std::exchange(asked, true); }
    mutable bool asked = false;
};

TEST_F(MapViewTest, TheLevelFollowsTheQuestionWhetherToNotify) {
    Asking asking;
    services::INotifications* const before = std::exchange(world().nativeShell->notifications, &asking);
    tap(placeOf("land001_lvl0001"));
    platform->step(2000);
    world().nativeShell->notifications = before;
    EXPECT_EQ(asked(), "");
    EXPECT_TRUE(asking.asked);
    platform->stage->keyPressed(stage::keys::back, 0);
    platform->stage->keyReleased(stage::keys::back, 0);
    platform->step(1000);
    EXPECT_EQ(asked(), "land001_lvl0001");
}

TEST_F(MapViewTest, ADoubleTapOnAnAnswerDoesntMeanTheButtonBehindIt) {
    program.reset();
    platform = platform::Platform::headless();
    platform->device = *platform::DeviceProfile::named("android");
    platform->stage = stage::Stage::make(stage::Stage::standardWidth, 1152);
    start();
    Asking asking;
    services::INotifications* const before = std::exchange(world().nativeShell->notifications, &asking);
    tap(placeOf("land001_lvl0001"));
    platform->step(2000);
    world().nativeShell->notifications = before;
    const stage::Rect yes = clips::FindChild::byName("s_fakeUA_button_yes", platform->stage.get())->bounds(*platform->stage);
    for (int i = 0; i < 2; ++i) {
        tap({yes.x + yes.width / 2, yes.y + yes.height / 2});
        platform->step(150);
    }
    platform->step(1000);
    EXPECT_EQ(asked(), "land001_lvl0001") << world().viewMaster->getCurrentPopupName();
}

TEST_F(MapViewTest, TheLevelWhereTheTruckStandsOpensAtOnce) {
    tap(placeOf("land001_lvl0001"));
    platform->step(150);
    EXPECT_EQ(asked(), "land001_lvl0001");
}

TEST_F(MapViewTest, TheStripOfLandsLeadsToOthersOnly) {
    const auto choose = [this](const char* land) {
        PopupMapNavigation::show(world());
        platform->step(500);
        PopupMapNavigation::getInstance(world()).selectItem(land);
        platform->step(1000);
        EXPECT_FALSE(PopupMapNavigation::getInstance(world()).isOpen());
        return world().mapPanels->getCurrPanelIndex();
    };
    page(1);
    EXPECT_EQ(choose("land001"), 1) << "he is there already";
    EXPECT_EQ(choose("land002"), 2);

    PopupMapNavigation::show(world());
    platform->step(500);
    tap({1500, platform->stage->stageHeight() - 280});
    platform->step(500);
    EXPECT_TRUE(PopupMapNavigation::getInstance(world()).isOpen()) << "nothing was chosen";
    tap({1000, 300});
    platform->step(500);
    EXPECT_FALSE(PopupMapNavigation::getInstance(world()).isOpen());
}

TEST_F(MapViewTest, ADoubleTapOnTheStripOfLandsMeansNothingBelowIt) {
    open(6);
    world().mapLocations->setHighestLevel(6);
    platform->step(1100);
    const stage::Rect door = clips::FindChild::byName("ui_btn_special_location", platform->stage.get())->bounds(*platform->stage);
    const stage::Point place{door.x + door.width / 2, door.y + door.height / 2};
    PopupMapNavigation::show(world());
    platform->step(500);
    for (int i = 0; i < 2; ++i, platform->step(150)) tap(place);
    platform->step(3000);
    EXPECT_FALSE(PopupMapNavigation::getInstance(world()).isOpen());
    EXPECT_TRUE(world().worlds->isNormalWorld());
    for (const double y : {door.y - 5, place.y}) tap({place.x, y});  // just beside it, and then
    platform->step(3000);
    EXPECT_FALSE(world().worlds->isNormalWorld());
}

TEST_F(MapViewTest, ButtonsCountWhileTheMapSlides) {
    open(6);
    world().mapLocations->setHighestLevel(6);
    platform->step(1100);
    const auto tapInTheSlide = [this](const char* name) {
        const auto* const button = clips::FindChild::byName(name, platform->stage.get());
        ASSERT_TRUE(button) << name;
        const stage::Rect area = button->bounds(*platform->stage);
        world().mapEvents->leadTo(world().mapPanels->getCurrPanelIndex() == 0 ? "land001_lvl0006" : "land001_lvl0001");
        platform->step(100);
        ASSERT_TRUE(world().mapPanels->isPanning());
        tap({area.x + area.width / 2, area.y + area.height / 2});
        platform->step(3000);
    };
    tapInTheSlide("btn_market");
    EXPECT_TRUE(world().viewMaster->isViewShowing("popupStore", true)) << "and not the card of the level";

    world().viewMaster->closePopup({}, false);
    platform->step(2000);
    world().mapPanels->panDirection(world().mapPanels->getCurrPanelIndex() == 0 ? 1 : -1);
    platform->step(100);
    ASSERT_TRUE(world().mapPanels->isPanning());
    tapButton("ui_btn_special_location", 3000);
    EXPECT_FALSE(world().worlds->isNormalWorld());
}

TEST_F(MapViewTest, WhoPressesAButtonJustBeforeTheCardOfALevelComesGetsWhatHeWanted) {
    open(2);
    const stage::Rect store = clips::FindChild::byName("btn_market", platform->stage.get())->bounds(*platform->stage);
    const stage::Point place{store.x + store.width / 2, store.y + store.height / 2};
    tap(placeOf("land001_lvl0002"));
    while (asked().empty()) {
        platform->stage->pointerPressed(place);
        platform->step(20);
        if (asked().empty()) platform->stage->pointerReleased(platform::nowhere);
    }
    platform->stage->pointerReleased(place);
    platform->step(3000);
    EXPECT_TRUE(world().viewMaster->isViewShowing("popupStore", true)) << world().viewMaster->getCurrentPopupName();
}

TEST_F(MapViewTest, WhatIsTappedWhileTheTruckDrivesCountsAtOnce) {
    open(8);
    for (const int after : {100, 500, 900}) {
        const auto drive = [&](const char* level) {
            world().viewMaster->clearStackUntil("mapView");
            platform->step(1000);
            tap(placeOf(level));
            platform->step(after);
        };
        drive("land001_lvl0003");
        tap(placeOf("land001_lvl0002"));
        platform->step(2000);
        EXPECT_EQ(asked(), "land001_lvl0002") << after;
        drive("land001_lvl0003");
        tapButton("btn_market");
        EXPECT_TRUE(world().viewMaster->isViewShowing("popupStore", true)) << after;
        drive("land001_lvl0002");
        page(1);
        EXPECT_EQ(world().mapPanels->getCurrPanelIndex(), 1) << after;
        page(-1);
        EXPECT_EQ(asked(), "") << after;
    }
}

TEST_F(MapViewTest, ATruckThatIsCalledOffDrivesOnFromWhereItIs) {
    open(8);
    tap(placeOf("land001_lvl0001"));
    platform->step(2000);
    world().viewMaster->clearStackUntil("mapView");
    platform->step(1000);
    const auto placeOfTruck = [&] { return clips::FindChild::byName("truck", platform->stage.get())->toGlobal({}); };
    stage::Point last = placeOfTruck();
    double longest = 0;
    for (const auto& [level, wait] : {std::pair{"land001_lvl0005", 350}, {"land001_lvl0005", 100}, {"land001_lvl0003", 2000}}) {
        platform->stage->tap(placeOf(level));
        for (int passed = 0; passed < wait; passed += 10) {
            platform->step(10);
            const stage::Point now = placeOfTruck();
            longest = std::max(longest, std::hypot(now.x - last.x, now.y - last.y));
            last = now;
        }
    }
    EXPECT_LT(longest, 60) << "in a hundredth of a second";
    EXPECT_EQ(asked(), "land001_lvl0003");
}

TEST_F(MapViewTest, ALandWithoutAnOpenLevelHasNoGoals) {
    const auto* const goals = clips::FindChild::byName("btn_goals", platform->stage.get());
    ASSERT_TRUE(goals);
    EXPECT_TRUE(goals->visible);
    page(1);
    page(1);
    EXPECT_FALSE(goals->visible) << world().locationRow()->uid;
    values().setPlayerScalar("land002_lvl0009", Locations::STATUS_UNLOCKED);
    platform->step(1100);
    EXPECT_TRUE(goals->visible);
}

TEST_F(MapViewTest, ALockedLevelCantBeEnteredAndSaysWhy) {
    const auto hint = [this] { return clips::FindChild::byName<stage::Container>("map_hint", platform->stage.get()); };
    const auto winFirst = [this](const char* level) {
        return base::replaceFirst(world().metaData->getStringValue("s_map_level_first"), "{*level_num*}", level);
    };
    tap(placeOf("land001_lvl0002"));
    platform->step(500);
    ASSERT_TRUE(hint());
    EXPECT_EQ(hint()->child<stage::TextField>("txt_label")->text(), winFirst("1"));
    platform->step(2500);
    EXPECT_FALSE(hint());
    page(1);
    const stage::Rect gate = world().levelDots->getLevelDot("starGate_fuel_1")->bounds(*platform->stage);
    tap({gate.x + 1, gate.y + 1});  // just beside it
    platform->step(500);
    ASSERT_TRUE(hint());
    EXPECT_EQ(hint()->child<stage::TextField>("txt_label")->text(), winFirst("5")) << "what opens this gate";
    EXPECT_EQ(asked(), "");
}

TEST_F(MapViewTest, WhoSwipesWhileALevelOpensSeesTheNextPage) {
    open(8);
    for (const int after : {0, 1200, 2500}) {
        world().mapPanels->panToLocation("land001");
        platform->step(2000);
        values().setPlayerScalar("land001_lvl0003", Locations::STATUS_JUST_UNLOCKED);
        world().mapLocations->lookForUnlocks();
        platform->step(after);
        ASSERT_TRUE(world().mapView->isTruckMoving());
        page(1);
        platform->step(4000);
        EXPECT_EQ(world().mapPanels->getCurrPanelIndex(), 1) << after;
        EXPECT_EQ(asked(), "") << after;
        EXPECT_EQ(world().mapLocations->statusOf("land001_lvl0003"), Locations::STATUS_UNLOCKED);
    }
}

TEST_F(MapViewTest, ADoubleTapOnALevelWhoseSecondHalfSlipsTurnsNoPage) {
    open(8);
    const stage::Point dot = placeOf("land001_lvl0003");
    tap(dot);
    platform->step(130);
    drag(dot, {dot.x - 75, dot.y});
    platform->step(4000);
    EXPECT_EQ(asked(), "land001_lvl0003");
}

TEST_F(MapViewTest, ALevelThatOpensOutOfSightIsShown) {
    open(6);
    page(1);
    page(1);
    world().mapLocations->setLevel("land001_lvl0006");
    world().mapLocations->unlockNextLevel();
    world().mapLocations->lookForUnlocks();
    EXPECT_TRUE(world().mapView->isTruckMoving());
    platform->step(2500);
    EXPECT_EQ(world().mapPanels->getCurrPanelIndex(), 1);
    EXPECT_NE(world().levelDots->getLevelDot("land001_lvl0007")->currentLabel(), "lock");
    platform->step(4000);
    EXPECT_EQ(asked(), "land001_lvl0007");
}

// It takes 3.2 seconds until the card comes.
TEST_F(MapViewTest, WhoTapsAButtonWhileALevelOpensGetsThatInsteadOfItsCard) {
    std::string level = "land001_lvl0002", next = "land001_lvl0003";
    for (const int after : {0, 1500, 2300, 2700, 3100})
        for (const auto& [button, popup] : {std::pair{"btn_goals", "goals"}, {"btn_market", "popupStore"}}) {
            std::swap(level, next);
            values().setPlayerScalar(level, Locations::STATUS_JUST_UNLOCKED);
            world().mapLocations->setLevel("land001_lvl0001");
            world().mapLocations->lookForUnlocks();
            platform->step(after);
            for (int i = 0; i < 2; ++i) tapButton(button, 150);  // many people tap twice
            platform->step(3000);
            EXPECT_TRUE(world().viewMaster->isViewShowing(popup, true)) << after << " " << world().viewMaster->getCurrentPopupName();
            EXPECT_EQ(world().currLevel, "land001_lvl0001");
            EXPECT_EQ(world().mapLocations->statusOf(level), Locations::STATUS_UNLOCKED) << after;
            world().viewMaster->clearStackUntil("mapView");
            platform->step(1000);
            EXPECT_EQ(asked(), "") << after;
            tap(placeOf(level));
            platform->step(1500);
            EXPECT_EQ(asked(), level);
            levels::PopupLevelStart::getInstance(world()).close();
        }
}

TEST_F(MapViewTest, TheNextCardIsInNobodysWayUntilItCanBeSeen) {
    open(3);
    auto& card = levels::PopupLevelStart::getInstance(world());
    for (const int seen : {0, 150, 300}) {
        SCOPED_TRACE(seen);
        const auto next = [&] {
            values().setPlayerScalar("land001_lvl0004", Locations::STATUS_JUST_UNLOCKED);
            world().mapLocations->setLevel("land001_lvl0001");
            world().mapLocations->lookForUnlocks();
            for (int frame = 0; frame < 300 && !card.isOpen(); ++frame) platform->step(17);
            ASSERT_TRUE(card.isOpen());
            platform->step(seen);
        };
        next();
        tapButton("btn_market");
        EXPECT_EQ(world().viewMaster->isViewShowing("popupStore", true), seen < 200) << world().viewMaster->getCurrentPopupName();
        world().viewMaster->clearStackUntil("mapView");
        platform->step(1000);
        EXPECT_EQ(asked(), "");

        next();
        tap(placeOf("land001_lvl0002"));
        platform->step(4000);
        EXPECT_EQ(asked(), seen < 200 ? "land001_lvl0002" : "land001_lvl0004");
        card.close();
        platform->step(1000);

        next();
        platform->stage->pointerPressed(placeOf("land001_lvl0002"));
        platform->step(300);
        platform->stage->pointerReleased(placeOf("land001_lvl0002"));
        platform->step(4000);
        EXPECT_EQ(title(), "Level " + std::to_string(world().levelRow()->levelSeq)) << "which its button begins";
        card.close();
        platform->step(1000);
    }
}

TEST_F(MapViewTest, TheCardTellsWhichLevelItBeginsAlsoWhenAFingerWasDownBeforeItCame) {
    open(3);
    tap(placeOf("land001_lvl0002"));
    platform->step(300);
    platform->stage->pointerPressed(placeOf("land001_lvl0003"));
    while (asked().empty()) platform->step(17);
    platform->stage->pointerReleased(placeOf("land001_lvl0003"));
    platform->step(4000);
    EXPECT_EQ(title(), "Level " + std::to_string(world().levelRow()->levelSeq));
}

TEST_F(MapViewTest, WhoWantsSomethingElseOnTheWayToAGateIsntCalledBackButSeesItsWindowOnceHeReturns) {
    open(5);
    values().setPlayerScalar("land001_lvl0005_stars", 3);
    world().mapLocations->setHighestLevel(5);
    world().mapLocations->setLevel("land001_lvl0005");
    world().mapView->showMap();
    ASSERT_TRUE(wait("map_shown"));
    platform->step(800);
    ASSERT_TRUE(world().mapView->isTruckMoving());
    tapButton("btn_market");
    EXPECT_TRUE(world().viewMaster->isViewShowing("popupStore", true));
    world().viewMaster->clearStackUntil("mapView");
    platform->step(4000);
    EXPECT_FALSE(world().viewMaster->popupShowing()) << world().viewMaster->getCurrentPopupName();
    for (const bool comes : {true, false}) {
        world().mapView->showMap();
        ASSERT_TRUE(wait("map_shown"));
        platform->step(4000);
        EXPECT_EQ(world().viewMaster->isViewShowing("tollGatePopup", true), comes);
        world().viewMaster->clearStackUntil("mapView");
    }
    world().mapView->panToLevel("land001_lvl0006");
    platform->step(2000);
    const stage::Rect gate = world().levelDots->getLevelDot("starGate_fuel_1")->bounds(*platform->stage);
    tap({gate.x + gate.width / 2, gate.y + gate.height / 2});
    platform->step(2000);
    EXPECT_TRUE(world().viewMaster->isViewShowing("tollGatePopup", true));
}

TEST_F(MapViewTest, WhoTapsALevelWhileAnotherOneOpensByItselfGetsTheCardOfHis) {
    open(3);
    for (const int after : {0, 900, 2300}) {
        values().setPlayerScalar("land001_lvl0004", Locations::STATUS_JUST_UNLOCKED);
        world().mapLocations->lookForUnlocks();
        platform->step(after);
        ASSERT_TRUE(world().mapView->isTruckMoving());
        platform->stage->tap(placeOf("land001_lvl0002"));
        platform->step(4000);
        EXPECT_EQ(asked(), "land001_lvl0002") << after;
        levels::PopupLevelStart::getInstance(world()).close();
        platform->step(4000);
        EXPECT_EQ(asked(), "") << after;
    }
}

TEST_F(MapViewTest, WhatTheLastLevelSuggestedDoesntFollowWhoeverGoesOnAndWhatIsHisStillComes) {
    open(8);
    const std::pair<const char*, std::function<void()>> deeds[] = {
        {"opens the store", [this] { tapButton("btn_market"); }},
        {"chooses a level", [this] { tap(placeOf("land001_lvl0002")), platform->step(3000); }},
        {"looks at another panel", [this] { page(1), page(-1); }},
        {"cooks",
         [this] {
             levels::PopupLevelStart::show(world());  // it came by itself
             platform->step(1500);
             levels::PopupLevelStart::getInstance(world()).selectItem("s_levelstart_play");
             ASSERT_TRUE(waitForKitchen());
             world().kitchenController->quitToMap();
             ASSERT_TRUE(wait("map_shown"));
         }},
    };
    for (const auto& [what, deed] : deeds) {
        bool offered = false, rewarded = false;
        base::Hold another = world().mapEvents->holdMapShownCallbacks();  // whose popup he has just closed
        world().mapEvents->suggest([&] { offered = true; });
        world().mapEvents->addMapShownCallback([&] { rewarded = true; });
        deed();
        another = nullptr;
        world().viewMaster->clearStackUntil("mapView");
        platform->step(2000);
        EXPECT_FALSE(offered) << what;
        EXPECT_TRUE(rewarded) << what;
    }
}

TEST_F(MapViewTest, ATapThatComesWhileAPopupLeavesIsNoHalfOfADoubleTap) {
    tap(placeOf("land001_lvl0001"));
    platform->step(2000);
    levels::PopupLevelStart::getInstance(world()).selectItem("btn_close");
    platform->step(400);
    for (int i = 0; i < 2; ++i) tapButton("btn_market", 250);
    platform->step(1000);
    EXPECT_TRUE(world().viewMaster->isViewShowing("popupStore", true));
}

// The map goes at every moment of a pan, a drive and an opening, or the game begins a new session, and it comes back whole.
TEST_F(MapViewTest, LeavingAtAnyMomentHarmsNothing) {
    open(8);
    const auto& gate = world().metaData->get<content::StarGatesVO>("starGate_fuel_1");
    const std::pair<const char*, std::function<void()>> journeys[] = {
        {"pan", [this] { world().mapPanels->panDirection(1); }},
        {"drive", [this] { world().mapView->moveTruck("land001_lvl0003"); }},
        {"drive to a gate", [&] { world().mapView->moveTruckToTollGate(gate); }},
        {"opening", [this] { world().mapView->showUnlocked("land001_lvl0007"); }},
        {"opening behind a gate", [this] { world().mapView->showUnlocked("land001_lvl0006"); }},
    };
    for (const auto& [what, begin] : journeys)
        for (const int after : {0, 250, 700, 1300, 2200}) {
            begin();
            platform->step(after);
            levels::PopupLevelStart::getInstance(world()).close();
            if (after == 700)
                program->context.refreshApp();
            else
                world().mapView->showMap();
            ASSERT_TRUE(wait("map_shown")) << what;
            platform->step(3000);
            ASSERT_EQ(asked(), "") << what << " " << after;
            EXPECT_FALSE(world().mapView->isTruckMoving()) << what << " " << after;
            EXPECT_FALSE(world().mapPanels->isPanning()) << what << " " << after;
            EXPECT_TRUE(world().mapPanels->panel()) << what << " " << after;
        }
}

TEST_F(MapViewTest, WhatPassesOverTheMapEndsWithIt) {
    const auto* const layer = clips::FindChild::byName<stage::Container>("reelLayer", platform->stage.get());
    ASSERT_TRUE(layer);
    const stage::Container& map = *layer->parent()->parent();
    EXPECT_LT(map.childIndex(*layer->parent()), map.childIndex(*world().mapPanels->page()->parent())) << "numbers stay readable";
    EXPECT_GT(layer->childCount(), 1u) << "balloons";
    world().mapView->hide();
    platform->step(100);
    const std::size_t left = game::countObjects(*platform->stage);
    platform->step(9000);
    EXPECT_EQ(game::countObjects(*platform->stage), left);
}

TEST_F(MapViewTest, ButtonsLeadToTheSpecialLandAndHome) {
    EXPECT_FALSE(clips::FindChild::byName("ui_btn_special_location", platform->stage.get()));
    open(6);
    world().mapLocations->setHighestLevel(6);
    platform->step(1100);
    const auto* const door = clips::FindChild::byName<stage::Clip>("ui_btn_special_location", platform->stage.get());
    ASSERT_TRUE(door);
    const stage::Rect area = door->bounds(*platform->stage);
    for (const auto& [place, look] : {std::pair{area.x + area.width / 2, "over"}, {area.right() + 500, "out"}}) {
        platform->stage->pointerMoved({place, area.y + area.height / 2});
        EXPECT_EQ(door->currentLabel(), look);
    }
    tapButton("ui_btn_special_location");
    EXPECT_EQ(world().mapPanels->panel()->picture, "img_map_lanterns");
    EXPECT_TRUE(world().levelDots->getLevelDot("lanterns_lvl1000"));
    tapButton("ui_btn_home", 1500);
    EXPECT_EQ(world().mapPanels->panel()->picture, "img_map_2");
    tap(placeOf("land001_lvl0006"));
    platform->step(2000);
    EXPECT_EQ(asked(), "land001_lvl0006") << "as soon as it can be seen";
    EXPECT_EQ(door->currentLabel(), "out") << "the pointer is elsewhere by now";
    EXPECT_NE(world().levelDots->getLevelDot("land001_lvl0006")->currentLabel(), "lock");
}

TEST_F(MapViewTest, TheLevelThatWasChosenOpensWhateverIsTappedMeanwhile) {
    open(6);
    world().mapLocations->setHighestLevel(6);
    platform->step(1100);
    world().mapView->moveTruck("land001_lvl0002");
    platform->step(3000);
    ASSERT_EQ(asked(), "land001_lvl0002");
    const stage::Rect door = clips::FindChild::byName("ui_btn_special_location", platform->stage.get())->bounds(*platform->stage);
    const stage::Point place{door.x + door.width / 2, door.y + door.height / 2};
    levels::PopupLevelStart::getInstance(world()).selectItem("s_levelstart_play");
    for (int frame = 0; count("kitchen_init_complete") == 0 && frame < 600; ++frame) {
        platform->stage->pointerPressed(place);
        platform->stage->pointerReleased(place);
        platform->step(17);
    }
    ASSERT_TRUE(world().kitchenController->inKitchen());
    EXPECT_EQ(world().kitchenController->kitchen()->levelRow.uid, "land001_lvl0002");
}

TEST_F(MapViewTest, InsideAPageArrowsAndAFoldingMenuLeadOn) {
    program.reset();
    platform = platform::Platform::headless();
    platform->device = *platform::DeviceProfile::named("web");
    start();
    EXPECT_FALSE(clips::FindChild::byName("btn_arrow_left", platform->stage.get())->visible);
    const auto* const notes = clips::FindChild::byName("ui_btn_newsletter", platform->stage.get());
    EXPECT_FALSE(notes->visible) << "they come later";
    tapButton("btn_arrow_right");
    EXPECT_EQ(world().mapPanels->getCurrPanelIndex(), 1);
    tapButton("btn_arrow_left");
    EXPECT_EQ(world().mapPanels->getCurrPanelIndex(), 0);
    const auto* const gear = clips::FindChild::byName<stage::Container>("btn_web_settings", platform->stage.get());
    const stage::Rect place = gear->bounds(*platform->stage);
    for (const bool over : {true, false}) {
        platform->stage->pointerMoved({place.x + place.width / 2, over ? place.y + place.height / 2 : 700});
        EXPECT_EQ(gear->childByName("tooltip") != nullptr, over);
    }
    tapButton("btn_web_settings", 150);
    tapButton("btn_web_settings");  // many people tap twice
    tapButton("button_music_on");
    EXPECT_TRUE(program->context.musicMuted);
    tapButton("button_music_off");
    EXPECT_FALSE(program->context.musicMuted);
    const auto* const menu = clips::FindChild::byName("hud_settings_panel", platform->stage.get());
    EXPECT_TRUE(menu->visible);
    platform->stage->keyPressed(stage::keys::back, 0);
    EXPECT_FALSE(menu->visible);
    tapButton("btn_web_settings");
    EXPECT_TRUE(menu->visible);
    for (int i = 0; i < 3; ++i) tapButton("btn_web_settings", 150);
    EXPECT_TRUE(menu->visible) << "of quick taps only the second one belongs to the first";
    tap({500, 120});
    EXPECT_FALSE(menu->visible) << "somebody does something else";

    world().viewMaster->clearStackUntil("mapView");
    platform->step(1000);
    world().mapLocations->unlockNextLevel();
    world().mapLocations->lookForUnlocks();
    tapButton("btn_arrow_right");
    platform->step(3000);
    EXPECT_EQ(world().mapPanels->getCurrPanelIndex(), 1) << "he stays there";
    EXPECT_EQ(asked(), "");
}

TEST_F(MapViewTest, AMenuOfOneThingLeadsStraightThereAndAnyOtherFoldsWithWhateverIsDoneNext) {
    tapButton("ui_btn_tasks");
    EXPECT_TRUE(world().viewMaster->isViewShowing("PopupCollections", true));
    world().viewMaster->clearStackUntil("mapView");

    int letters = 0;
    world().hudView->lead("btn_mail", {.tap = [&letters] { ++letters; }});
    tapButton("btn_mail_box");
    EXPECT_EQ(letters, 1);
    world().hudView->lead("gamecenter_login", {});
    const auto* const menu = clips::FindChild::byName<stage::Container>("mail_menu", platform->stage.get());
    for (const bool opens : {true, false, true}) {
        tapButton("btn_mail_box", 500);
        EXPECT_EQ(menu->visible, opens);
    }
    EXPECT_GE(menu->childByName("plate")->bounds(*platform->stage).x, 0);
    tap({1000, 300});
    EXPECT_FALSE(menu->visible);
    tapButton("btn_mail_box", 500);
    tapButton("btn_mail");
    EXPECT_EQ(letters, 2);
    EXPECT_FALSE(menu->visible);
}

TEST_F(MapViewTest, ScenesHearThatTheKitchenIsClearedWhileTheMapShows) {
    bus().dispatchKeyEvent("clear_kitchen");
    EXPECT_EQ(count("clear.kitchen"), 1);
}

TEST_F(MapViewTest, APanelWithoutItsPictureCanBePlayed) {
    world().metaData->read(
        {{"lands", base::parseJson(R"({"content": {"objects": {"Land": [{"uid": "land001", "panels": ["img_map_1", "img_lost"],
        "levels": ["land001_lvl0001", "land001_lvl0002", "land001_lvl0003", "land001_lvl0004", "land001_lvl0005", "land001_lvl0006"],
        "dot_location_framelabel": "land001"}]}}})")}});
    open(6);
    world().mapView->showMap();
    ASSERT_TRUE(wait("map_shown"));
    page(1);
    platform->step(2000);
    ASSERT_EQ(world().mapPanels->getCurrPanelIndex(), 1);
    tap(placeOf("land001_lvl0006"));
    platform->step(3000);
    EXPECT_EQ(asked(), "land001_lvl0006");
}

TEST_F(MapViewTest, TwoPanelsStayInMemory) {
    for (const int way : {1, 1, 1, -1, -1, -1}) {
        page(way);
        int pictures = 0;
        for (const auto* land : world().metaData->all<content::LandVO>())
            for (const std::string& panel : land->panels) pictures += world().assetHash->has(panel);
        EXPECT_LE(pictures, 2);
    }
}

TEST_F(MapViewTest, CountersRunToTheTrueValue) {
    const auto* const coins = clips::FindChild::byName<stage::TextField>("hud_tf_soft_currency", platform->stage.get());
    ASSERT_TRUE(coins);
    const auto shown = [coins] { return std::stod(base::replaceAll(coins->text(), ",", "")); };
    double last = shown();
    for (const double amount : {last + 500, last + 12345678}) {
        values().setPlayerScalar("ps_softCash", amount);
        for (int frame = 0; frame < 8; ++frame, last = shown()) {
            platform->step(17);
            EXPECT_GE(shown(), last);
            EXPECT_LE(shown(), amount);
        }
    }
    platform->step(500);
    EXPECT_EQ(shown(), values().getPlayerScalar("ps_softCash"));
}

}  // namespace
}  // namespace map
